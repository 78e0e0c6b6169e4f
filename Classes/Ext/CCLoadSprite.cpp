/*
 * Loads sheets of pictures into SpriteFrameCache, frees them again, and turns picture names into
 * frames and sprites. Counted loads take shares in ResourceUsedController: the first share loads a
 * sheet, and giving back the last one frees it. bind() leaves the giving back to the end of a
 * node, while scenes load and free by one shared function that must get the same arguments both
 * times. Background loads decode on worker threads and add the frames on the main thread.
 * FrameSpriteLoader works off a list of sheets, one in each update.
 */
#include "CCLoadSprite.h"
#include "CCSafeNotificationCenter.h"
#include "Ext/sceneIds.h"
#include "Ext/utils/deviceUtils.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/plist.h"
#include "engine/host/threads.h"
#include "records/GlobalData.h"
#include "records/core/PlayerInfo.h"
#include "records/data.h"
#include "sceneSheets.h"

ResourceUsedController* ResourceUsedController::getInstance() {
    static ResourceUsedController* instance = new ResourceUsedController;
    return instance;
}

int ResourceUsedController::addRetainCount(const std::string& path) {
    std::lock_guard lock(m_mutex);
    // A new path starts at 0, so a result of 1 tells the caller that it is the first holder and
    // has to load.
    return ++m_counts[path];
}

int ResourceUsedController::releaseCount(const std::string& path) {
    std::lock_guard lock(m_mutex);
    auto entry = m_counts.find(path);
    // An unknown path gives 0 like the last share does, so the caller can't tell the two apart and
    // removes the frames in both cases.
    if (entry == m_counts.end()) return 0;
    if (--entry->second > 0) return entry->second;
    // Paths without holders leave the map, so each entry that stays has a count above 0.
    m_counts.erase(entry);
    return 0;
}

int ResourceUsedController::countOf(const std::string& path) {
    std::lock_guard lock(m_mutex);
    return valueIn(m_counts, path);
}

size_t ResourceUsedController::shareCount() {
    std::lock_guard lock(m_mutex);
    size_t sum = 0;
    // Shares are summed, not paths: two sheets with 2 and 3 holders give 5.
    for (auto& [path, count] : m_counts) sum += count;
    return sum;
}

void ResourceUsedController::releasePool() {
    std::lock_guard lock(m_mutex);
    // Only the counts are forgotten; the frames stay in the cache. The next counted load of a path
    // is taken for the first one again.
    m_counts.clear();
}

// --- sheets

std::string CCLoadSprite::sheetPath(std::string_view format, int index) {
    // "World/World_%d.plist" with index 4 becomes "World/World_4.plist".
    return replaceAll(std::string(format), "%d", std::to_string(index));
}

// They have a holder already, but no frames yet: who needs them now can't wait.
static std::multiset<std::string>& onTheirWay() {
    // A multiset, because the same path may be asked for again before its first load has arrived;
    // each arrival takes out one entry. It has no lock, so it belongs to the main thread.
    static std::multiset<std::string> paths;
    return paths;
}

void CCLoadSprite::doLoadResource(const std::string& path, bool counted) {
    // A counted load does its work only for the first holder. The exception is a path on its way:
    // autoDoLoadResourceAsync() has already raised its count to 1, so a second holder gets 2
    // though there are no frames yet, and loads them at once. An uncounted load leaves the counts
    // alone and goes straight to the cache.
    if (path.empty() || (counted && ResourceUsedController::getInstance()->addRetainCount(path) > 1 && !onTheirWay().contains(path)))
        return;
    SpriteFrameCache::getInstance().addSpriteFramesWithFile(path);
}

void CCLoadSprite::doReleaseResource(const std::string& path, bool counted) {
    // An uncounted release removes the frames whatever the count is, so it is for sheets that
    // nobody holds a share of.
    if (path.empty() || (counted && ResourceUsedController::getInstance()->releaseCount(path) > 0)) return;
    // The textures stay for a moment: it may be opened again.
    SpriteFrameCache::getInstance().removeSpriteFramesFromFile(path);
}

void CCLoadSprite::autoDoResource(const std::string& path, bool load) {
    if (load) doLoadResource(path, true);
    else doReleaseResource(path, true);
}

// The base sheet is always listed, whether its file exists or not, so the result is never empty.
// The numbered ones follow from 1 up to the first gap: if 1 and 3 exist but 2 doesn't, the list
// ends with 1.
std::vector<std::string> CCLoadSprite::series(const std::string& base) {
    std::vector<std::string> paths{base + ".plist"};
    for (int i = 1; FileUtils::getInstance().isFileExist(base + std::to_string(i) + ".plist"); ++i)
        paths.push_back(base + std::to_string(i) + ".plist");
    return paths;
}

void CCLoadSprite::useSeries(const std::string& base, bool load) {
    for (auto& path : series(base)) autoDoResource(path, load);
}

// The same files are freed that were loaded: a download may lengthen a series meanwhile.
static void releaseAtEnd(const std::vector<std::string>& paths, Node* node) {
    // front() needs at least one path, which series() always gives. Without a node nobody gives
    // the shares back.
    if (!node) return logWarn("{} is held by no node, so it stays loaded", paths.front());
    node->addEndCallback([paths] {
        for (auto& path : paths) CCLoadSprite::doReleaseResource(path, true);
    });
}

void CCLoadSprite::bind(const std::vector<std::string>& paths, Node* node) {
    // One share is taken for each path here, and one for each is given back at the node's end.
    for (auto& path : paths) doLoadResource(path, true);
    releaseAtEnd(paths, node);
}

void CCLoadSprite::autoDoResourceItemIcon(Node* node) {
    constexpr const char* kLooksOfCity = "Decorate_Icon/Decorate_Icon.plist";  // of an art pack
    bind(series("Item_Icon/Item_Icon"), node);
    if (FileUtils::getInstance().isFileExist(kLooksOfCity)) bind({kLooksOfCity}, node);
}

// --- pictures

SpriteFrame* CCLoadSprite::getSF(const std::string& name) { return SpriteFrameCache::getInstance().getSpriteFrameByName(name); }

SpriteFrame* CCLoadSprite::getWhiteSpriteFrame() {
    auto white = std::make_shared<Pixels>();
    white->width = white->height = 2;
    // 2 x 2 pixels of 4 bytes each make 16 bytes; a change of the size above has to change this
    // number too.
    white->bytes.assign(16, 0xFF);
    return SpriteFrame::createWithTexture(TextureCache::getInstance().addImage(white, "cc_2x2_white_image"), {0, 0, 2, 2});
}

const char* CCLoadSprite::getDefaultSpName(int type) {
    return type == kSpriteDefault ? "no_iconFlag.png" : type == kSpriteIcon ? "53301.png" : "";
}

static std::vector<Node*>& loadNodes() {
    // The last one counts; each takes itself out at its end.
    static std::vector<Node*> nodes;
    return nodes;
}

void CCLoadSprite::clearLoadResourceNode(Node* node) { std::erase(loadNodes(), node); }

// Works as a stack whose last node holds what is loaded on demand. A node that is set again moves
// to the end and isn't listed twice: after A, B, A the list is B, A. Null takes the last one off,
// so B counts again.
void CCLoadSprite::setLoadResourceNode(Node* node) {
    if (!node) {
        if (!loadNodes().empty()) loadNodes().pop_back();
        return;
    }
    bool known = std::erase(loadNodes(), node) > 0;
    loadNodes().push_back(node);
    // A node that was still in the list has its callback already. Without the callback the list
    // would keep a pointer to a node that is gone.
    if (!known) node->addEndCallback([node] { clearLoadResourceNode(node); });
}

Node* CCLoadSprite::getLoadResourceNode() { return loadNodes().empty() ? nullptr : loadNodes().back(); }

// The start of the name decides which sheets are bound to the current node. True means only that
// sheets were bound, not that the picture is among them, so callers look for the frame again.
bool CCLoadSprite::dynamicLoadResource(const std::string& name) {
    Node* node = getLoadResourceNode();
    if (!node) return false;
    if (name.starts_with("equip") || name.starts_with("material")) autoDoResourceEquipIcon(node);
    else if (name.starts_with("item")) autoDoResourceItemIcon(node);
    else return false;
    return true;
}

// Large pictures are files of their own.
static SpriteFrame* wholePicture(const std::string& name) {
    if (name.empty() || !FileUtils::getInstance().isFileExist(name)) return nullptr;
    Texture* texture = TextureCache::getInstance().addImage(name);
    // The rectangle starts at the origin and covers the whole texture.
    return texture ? SpriteFrame::createWithTexture(texture, {{}, texture->getContentSize()}) : nullptr;
}

static void tellMissing(const std::string& name) {
    // Each missing name is reported once, however often it is asked for.
    static std::set<std::string> told;
    if (!name.empty() && told.insert(name).second) logWarn("no picture {}", name);
}

// Tries the loaded frames, then the sheets that the name points to, then a file of that name, and
// last the default of the type. The white square at the end means that callers get a picture even
// for an unknown name. With kSpriteDefault the white square comes straight away.
SpriteFrame* CCLoadSprite::loadResource(const std::string& name, int type) {
    if (SpriteFrame* frame = getSF(name)) return frame;
    if (dynamicLoadResource(name))
        if (SpriteFrame* frame = getSF(name)) return frame;
    if (SpriteFrame* frame = wholePicture(name)) return frame;
    tellMissing(name);
    if (type != kSpriteDefault)
        if (SpriteFrame* frame = getSF(getDefaultSpName(type))) return frame;
    return getWhiteSpriteFrame();
}

Sprite* CCLoadSprite::createSprite(const std::string& name, bool useFlagDefault, int) {
    // Without useFlagDefault the name counts as found and goes on unchecked. Otherwise the cheap
    // look into the cache comes first, and sheets are loaded only if it fails; the second getSF()
    // is needed because loaded sheets may still lack the picture.
    const bool found = !useFlagDefault || getSF(name) || (dynamicLoadResource(name) && getSF(name)) ||
                       (!name.empty() && FileUtils::getInstance().isFileExist(name));
    if (!found) tellMissing(name);
    return createSprite(found ? name : "no_iconFlag.png");
}

Sprite* CCLoadSprite::createSpriteWithDefault(const std::string& name, const std::string& defaultName) {
    // The default must have a loaded frame itself, otherwise the first name is used after all.
    return createSprite(!getSF(name) && getSF(defaultName) ? defaultName : name);
}

Sprite* CCLoadSprite::onCreateSprite(const std::string& name, int type) {
    // Only loaded frames count here: a picture that is a file of its own gives the default.
    return createSprite(getSF(name) ? name : getDefaultSpName(type));
}

// A file of that name goes before a frame, the other way round than in loadResource(). If there is
// neither, the sprite keeps its picture and the answer is false.
bool CCLoadSprite::setTexture(Sprite* sprite, const std::string& name) {
    if (!sprite) return false;
    if (FileUtils::getInstance().isFileExist(name)) {
        Texture* texture = TextureCache::getInstance().addImage(name);
        return texture && sprite->initWithTexture(texture, {{}, texture->getContentSize()});
    }
    SpriteFrame* frame = getSF(name);
    if (frame) sprite->setSpriteFrame(frame);
    return frame != nullptr;
}

Size CCLoadSprite::getSpriteSize(const char* format, int index, const std::string& frameName) {
    // Reads the sheet's description from its file, so the size is known without taking a share or
    // adding frames. An unknown sheet or frame gives an empty size.
    auto sheet = SpriteFrameCache::readSheet(sheetPath(format, index));
    if (sheet)
        for (auto& frame : sheet->frames)
            if (frame.name == frameName) return frame.originalSize;
    return {};
}

SpriteFrame* CCLoadSprite::loadNationalFlag(const std::string& code, Node* node) {
    // These two are replaced before the cut below, which would leave "Hant" or "Hans" and no
    // country.
    std::string country = code == "zh-Hant" ? "TW" : code == "zh-Hans" ? "CN" : code;
    // Keeps what follows the first '_', or the first '-' if there is no '_': "en-US" gives "US",
    // and "zh-Hant_TW" gives "TW". A code without either, or with it at the very start, stays
    // whole.
    if (size_t line = country.find(country.find('_') != country.npos ? '_' : '-'); line != country.npos && line > 0)
        country.erase(0, line + 1);
    if (country == "TW" && CCCommonUtils::checkTaiWanFlag()) country = "CN";
    // The sheets are bound before the frame is looked up. The result may still be null, as there
    // is no fallback here.
    for (int sheet : {108, 112}) autoDoResourceByCommonIndex(sheet, node);
    return getSF(player().getCountryFlagPicName(country));
}

// --- scenes

namespace {
// One run of numbered sheets, with both ends included. A scene may have several rows.
struct SceneSheets {
    int scene;
    const char* format;
    int from, to;
};
// useScene() and sheetsOfScene() both read this table in its order. The city's four rows make 14 +
// 6 + 1 + 1 = 22 sheets.
constexpr SceneSheets sceneSheets[] = {
    {kLoadingScene, "Loading/Loading_%d.plist", 3, 3},
    {kCityScene, "Dozizedo/Dozizedo_%d.plist", 14, 27},
    {kCityScene, "Dozizedo/Dozizedo_%d.plist", 33, 38},
    {kCityScene, "Dozizedo/Dozizedo_%d.plist", 0, 0},
    {kCityScene, "Dozizedo/Dozizedo_%d.plist", 31, 31},
    {kReplayScene, "Battle/Battle_%d.plist", 1, 1},
    {5, "PVE/PVE_%d.plist", 3, 3},
    {kWorldScene, "World/World_%d.plist", 1, 4},
    {kWorldScene, "World_5/World_%d.plist", 5, 5},
    {kWorldScene, "World_6/World_%d.plist", 6, 6},
    {987, "General/General_%d.plist", 1, 1},
};

// Loading and freeing take the same path through here, so a release needs the scene and details of
// its load; others would give back shares of other sheets. Details replace the table for a replay,
// scene 5 and the world. The world with details touches no sheets at all.
void useScene(int scene, Dictionary* details, bool load) {
    if (scene == kSecondCityScene || scene == kIslandScene) scene = kCityScene;
    if (!details || (scene != kReplayScene && scene != 5 && scene != kWorldScene)) {
        for (const SceneSheets& row : sceneSheets)
            if (row.scene == scene)
                for (int i = row.from; i <= row.to; ++i) CCLoadSprite::doResourceByPathIndex(row.format, i, load);
        return;
    }
    auto battle = [load](int index) { CCLoadSprite::doResourceByPathIndex("Battle/Battle_%d.plist", index, load); };
    if (scene == 5) {
        // A pveSceneId of 100000 gives stage 1 and so the sheets PVE_11 and PVE_12.
        int stage = details->getInt("pveSceneId") - 99999;
        for (int part : {1, 2}) CCLoadSprite::doResourceByPathIndex("PVE/PVE_%d.plist", stage * 10 + part, load);
    }
    if (scene != kReplayScene) return;
    for (auto& [key, value] : *details) {
        if (!key.isText()) continue;
        std::string name(key.view());
        // The key tells how its value becomes a sheet: a skill of 5 gives Battle_1005, a bg of 2
        // gives Battle_21 and Battle_22, and the soldiers' strings are put into the name as they
        // are.
        if (name.starts_with("skill")) battle(details->getInt(name) + 1000);
        else if (name == "bg")
            for (int part : {1, 2}) battle(details->getInt(name) * 10 + part);
        else if (Array* soldiers = name == "soldier" ? details->getArray(name) : nullptr)
            for (size_t i = 0; i < soldiers->count(); ++i)
                CCLoadSprite::autoDoResource("Battle/Battle_" + soldiers->getString(i) + ".plist", load);
    }
}

using Textures = std::vector<CCSafeObject<Texture>>;

// Decoded while the loading screen is up, and kept until the city has taken them.
struct Warmed {
    std::mutex mutex;
    bool wanted = false;
    Textures textures;
    void add(const Textures& more) {
        std::lock_guard lock(mutex);
        // A worker may finish after want(false). Its textures are dropped then, or they would stay
        // in memory with nobody left to clear them.
        if (wanted) textures.insert(textures.end(), more.begin(), more.end());
    }
    void want(bool on) {
        std::lock_guard lock(mutex);
        wanted = on;
        if (!on) textures.clear();
    }
};
Warmed& warmed() {
    // Never deleted, so a worker that finishes late still finds it.
    static Warmed* warmed = new Warmed;
    return *warmed;
}

Textures texturesOf(const std::string& path) {
    Textures textures;
    const auto add = [&](const Sheet& page) {
        textures.emplace_back(TextureCache::getInstance().addImage(SpriteFrameCache::picturePath(path, page)));
    };
    if (auto sheet = SpriteFrameCache::readSheet(path)) {
        add(*sheet);
        // A sheet may be spread over several pictures, and each of them has to be decoded.
        std::ranges::for_each(sheet->furtherPages, add);
    }
    return textures;
}
}

std::vector<std::string> sheetsOfScene(int scene) {
    std::vector<std::string> paths;
    // The scene is compared as it is: unlike useScene(), this turns no other city into kCityScene.
    for (const SceneSheets& row : sceneSheets)
        for (int i = row.from; row.scene == scene && i <= row.to; ++i) paths.push_back(CCLoadSprite::sheetPath(row.format, i));
    return paths;
}

std::vector<std::string> sheetsOfWorldMap() {
    std::vector<std::string> paths{"Common/Common_108.plist",
                                   "Common/Common_111.plist",
                                   "Common/Common_112.plist",
                                   "Battle/Battle_soldier.plist",
                                   "Battle/Battle_zombie.plist",
                                   "Dozizedo/Dozizedo_28.plist"};
    for (const char* base : {"Item_Icon/Item_Icon", "World_res/World_res"})
        std::ranges::copy(CCLoadSprite::series(base), std::back_inserter(paths));
    return paths;
}

// Decodes the sheets that aren't loaded yet and hands their textures to `then`, without adding
// frames or taking shares. The answer holds the textures only during the call, so `then` has to
// keep what it needs. If nothing is left to load, `then` runs before this function returns.
void prepareSheets(const std::vector<std::string>& paths, std::function<void(const Textures&)> then) {
    struct Work {
        // Starts at 1 for this function itself, so the answer can't come while sheets are still
        // being handed out. With three sheets it rises to 4, falls to 3 at the last line and
        // reaches 0 with the third sheet.
        size_t left = 1;
        Textures textures;
        decltype(then) answer;
        void done() {
            if (--left == 0) answer(textures);
        }
    };
    const auto work = std::make_shared<Work>();
    work->answer = std::move(then);
    for (const std::string& path : paths) {
        if (SpriteFrameCache::getInstance().isSpriteFramesWithFileLoaded(path)) continue;
        ++work->left;
        runOnWorker([path, work] {
            // texturesOf() runs here on the worker, as the capture is made before the inner
            // function is passed on. Only the finished textures reach the main thread, where the
            // list and the counter are changed without a lock.
            runOnMainThread([textures = texturesOf(path), work] {
                work->textures.insert(work->textures.end(), textures.begin(), textures.end());
                work->done();
            });
        });
    }
    work->done();
}

int CCLoadSprite::m_currentResourceSceneId = 0;

void CCLoadSprite::loadResourceBySceneId(int sceneId, Dictionary* details) {
    // Loading 987 doesn't change which scene counts as the current one.
    if (sceneId != 987) m_currentResourceSceneId = sceneId;
    useScene(sceneId, details, true);
}

void CCLoadSprite::releaseResourceBySceneId(int sceneId, Dictionary* details) {
    useScene(sceneId, details, false);
    runOnMainThread([] { TextureCache::getInstance().removeUnusedTextures(); });  // the next scene needs the memory
}

void CCLoadSprite::loadCommonResource() {
    for (const char* sheet : {"Common/Common_0.plist",
                              "Common/Common_1.plist",
                              "Common/Common_2.plist",
                              "Common/Common_3.plist",
                              "Common/Common_103.plist",
                              "Common/Common_1000.plist",
                              "General/General_100.plist",
                              "Science_Icon_Main/Science_Icon_Main.plist"})
        autoDoResource(sheet, true);
}

void CCLoadSprite::releaseCommonResourceForWorld() {
    // Of the numbered Common sheets that loadCommonResource() loads, 0, 103 and 1000 stay.
    for (int index : {1, 2, 3}) doResourceByCommonIndex(index, false);
}

void CCLoadSprite::prepareDozizedoResourceCacheWhenLoading() {
    // Has to come first, because add() drops everything while nothing is wanted.
    warmed().want(true);
    for (const char* path : {"Battle/Battle_soldier.plist", "OfficerResource/OfficerResource.plist", "Science_Icon/Science_Icon.plist"})
        doLoadResource(path, false);
    for (const char* name :
         {"resource_show_num.png", "solder_show_num.png", "Arial_Bold.png", "Arial_Bold_Border.png", "Dozizedo/_alpha_feiting.pkm"}) {
        std::string path = FileUtils::getInstance().fullPathForFilename(name);
        if (!path.empty()) warmed().add({TextureCache::getInstance().addImage(path)});
    }
    // Only the decoding happens on the workers; the frames are added when the scene itself is
    // loaded.
    for (const std::string& path : sheetsOfScene(kCityScene)) runOnWorker([path] { warmed().add(texturesOf(path)); });
}

// Lets go of the held textures and makes workers that are still busy drop theirs.
void CCLoadSprite::giveupDozizedoResourceCacheWhenLoading() { warmed().want(false); }

// --- in the background

void CCLoadSprite::doLoadResourceAsync(const char* format, CallFunc* callback, int index) {
    std::string path = sheetPath(format, index);
    // Runs on the main thread. Someone may have loaded the sheet while the worker was busy, so
    // this is checked again before frames are added. The callback comes in any case, with a null
    // object if the sheet was loaded beforehand or couldn't be read.
    auto answer = [path, callback = CCSafeObject<CallFunc>(callback)](const std::shared_ptr<Sheet>& sheet, Texture* texture) {
        if (sheet && texture && !SpriteFrameCache::getInstance().isSpriteFramesWithFileLoaded(path))
            SpriteFrameCache::getInstance().addSpriteFrames(path, *sheet, texture);
        if (!callback) return;
        callback->setObject(texture);
        callback->execute();
    };
    if (SpriteFrameCache::getInstance().isSpriteFramesWithFileLoaded(path)) {
        // Even with nothing to do, the callback goes through runOnMainThread(), as it does after a
        // real load.
        runOnMainThread([answer] { answer(nullptr, nullptr); });
        return;
    }
    runOnWorker([path, answer] {
        auto sheet = SpriteFrameCache::readSheet(path);
        const auto pictureOf = [&path](const Sheet& page) -> CCSafeObject<Texture> {
            return TextureCache::getInstance().addImage(SpriteFrameCache::picturePath(path, page));
        };
        CCSafeObject<Texture> texture;
        if (sheet) texture = pictureOf(*sheet);
        std::vector<CCSafeObject<Texture>> further;  // held until their frames do
        // If the first picture failed, no frames will be added, so the further pages aren't
        // decoded.
        if (texture)
            for (const Sheet& page : sheet->furtherPages) further.push_back(pictureOf(page));
        runOnMainThread([sheet, texture, further, answer] { answer(sheet, texture); });
    });
}

void CCLoadSprite::autoDoLoadResourceAsync(const char* format, CallFunc* callback, int index, Node* node) {
    std::string path = sheetPath(format, index);
    // Without a node the callback's target holds the sheet, provided that it is a node.
    if (!node && callback) node = dynamic_cast<Node*>(const_cast<Ref*>(callback->getTarget()));
    // The share that the node's end gives back.
    ResourceUsedController::getInstance()->addRetainCount(path);
    releaseAtEnd({path}, node);
    // From here until the arrival a counted load by someone else doesn't wait but loads at once.
    onTheirWay().insert(path);
    doLoadResourceAsync(format,
                        CallFunc::createWithObject([path, callback = CCSafeObject<CallFunc>(callback)](Ref* texture) {
                            // Erasing by iterator takes out one entry; erasing by path would also
                            // remove those of other loads that are still on their way.
                            onTheirWay().erase(onTheirWay().find(path));
                            // If the node ended first, its share was given back before the frames
                            // were there. Nobody would free them later, so it is done here.
                            if (ResourceUsedController::getInstance()->countOf(path) == 0)
                                doReleaseResource(path, false);  // the node went meanwhile
                            if (!callback) return;
                            callback->setObject(texture);
                            callback->execute();
                        }),
                        index);
}

FrameSpriteLoader* FrameSpriteLoader::getInstance() {
    static FrameSpriteLoader* instance = new FrameSpriteLoader;
    return instance;
}

void FrameSpriteLoader::start() {
    // A second start() replaces the running update instead of adding another.
    Scheduler::getInstance().unscheduleAllForTarget(this);
    Scheduler::getInstance().scheduleUpdate(this, 0, [this](float time) { update(time); });
}

// Loads one sheet in each update, without a share. The end is noticed in the same update as the
// last sheet: three paths take three updates, and an empty list reports completion at the first.
void FrameSpriteLoader::update(float) {
    if (!m_paths.empty()) {
        std::string path = m_paths.front();
        m_paths.erase(m_paths.begin());
        CCLoadSprite::doLoadResource(path, false);
    }
    if (!m_paths.empty()) return;
    // Comes before the notification, so a listener that calls start() again doesn't have its new
    // update taken away.
    Scheduler::getInstance().unscheduleUpdate(this);
    postNotification("spriteLoadComplete");
}
