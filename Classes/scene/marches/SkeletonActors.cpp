/*
 * Plays skeleton animations for figures on the world map, in windows and in battles. Most share
 * one path: setSpineState picks the animation's name and files, figure() loads the skeleton once,
 * and play() starts the animation, fits its speed and hands on the callback. Figures on the map
 * also know their march, so that a tap shows its troops and an attack can shoot from its crowd.
 * The battle figure differs: it holds a skeleton for each direction it finds, and shows one at a
 * time.
 */
#include "SkeletonActors.h"
#include "Ext/GUI/touchTests.h"
#include "battleEffects.h"
#include "engine/base/find.h"
#include "engine/base/random.h"
#include "engine/host/files.h"
#include "engine/scene/scene.h"
#include "scene/world/MapMarches.h"
#include "scene/world/mapKit.h"

static constexpr int kArrows = 20;  // of a volley

VQSkeletonAnimation* FigureNode::figure(const std::string& skeleton, const std::string& atlas) {
    // The first skeleton stays: later calls get it back whatever files they name.
    if (animation) return animation;
    if (!VQSkeletonDataManager::shared()->isSkeletonExist(skeleton, atlas)) return nullptr;
    VQSkeletonAnimation* made = VQSkeletonAnimation::createWithFile(skeleton, atlas);
    if (!made->getData()) return nullptr;
    // Set only once the data has proved good, so after a failure animation is still null and the
    // next call tries again.
    animation = made;
    addChild(animation);
    return animation;
}

// Needs a loaded animation, so callers test figure() first. The speed is set so that one round
// lasts the given seconds: an animation of 3 seconds asked to take 1.5 runs twice as fast. If the
// skeleton doesn't know the name, neither speed nor callback changes.
VQSkeletonAnimation* FigureNode::play(bool loop, float seconds, CallFunc* callback, int rounds) {
    TrackEntry* entry = animation->setAnimation(0, animationName, loop);
    if (!entry) return animation;
    trackEntry = entry;
    animation->setTimeScale(entry->getEndTime() / seconds);
    callAfter(callback, rounds);
    return animation;
}

// --- on the world map

bool MarchFigure::initFigure(const std::string& march, Node* area) {
    marchId = march;
    touchArea = area;
    if (area) addChild(area);
    setAnchorPoint(kAnchorMiddle);
    // A touch area, if given, decides what counts as a tap; without one this size does.
    setContentSize(getSpinSize());
    setTouchEnabled(true);
    return true;
}

int MarchFigure::getExchangeDir(int direction) {
    // Brings eight directions down to five: 0 and 4 share 1, 1 and 3 share 0, 5 and 7 share 2. A
    // direction outside 0 to 7 gives 0.
    static constexpr int drawn[] = {1, 0, 4, 0, 1, 2, 3, 2};
    return direction >= 0 && direction < 8 ? drawn[direction] : 0;
}

void MarchFigure::onExit() {
    unscheduleAllCallbacks();
    setTouchEnabled(false);
    FigureNode::onExit();
}

// Only a touch that is accepted here gets to onTouchEnded, which shows the troops.
bool MarchFigure::onTouchBegan(Touch* touch, Event*) { return isTouchInside(touchArea ? touchArea.get() : this, touch); }

void MarchFigure::onTouchEnded(Touch*, Event*) { showTroops(); }

void MarchFigure::showTroops() {
    WorldMap* map = WorldMap::shown();
    if (map && !marchId.empty()) map->showTroopInfo(marchId, true);
}

VQHeiqishiNode* VQHeiqishiNode::create(const std::string& marchId) {
    auto* node = autoreleased(new VQHeiqishiNode());
    return node->initFigure(marchId, nullptr) ? node : nullptr;
}

static std::string downloaded(const std::string& name) { return FileUtils::getInstance().getWritablePath() + "dresource/" + name; }
// The atlas alone decides for the skeletons too, so that both come from the same set and not one
// from the download and one from the package.
static bool hasDownloaded() { return FileUtils::exists(downloaded("World_3.atlas")); }

std::string VQHeiqishiNode::getJsonPath(const std::string& name) {
    return hasDownloaded() ? downloaded(name + ".json") : "Spine/World/" + name + ".json";
}
std::string VQHeiqishiNode::getAtlasPath() { return hasDownloaded() ? downloaded("World_3.atlas") : "World/World_3.atlas"; }
bool VQHeiqishiNode::isSkeExit(const std::string& name) { return FileUtils::getInstance().isFileExist(getJsonPath(name)); }
bool VQHeiqishiNode::isSkeTextureExit() { return FileUtils::getInstance().isFileExist(getAtlasPath()); }

VQSkeletonAnimation* VQHeiqishiNode::setSpineState(const std::string& name, int newState, int newDirection, bool loop, CallFunc* callback,
                                                   int rounds) {
    skeName = name;
    state = newState;
    direction = newDirection;
    // Another state than these three keeps the animation name from before.
    if (state == 19) animationName = "sw";
    if (state == 21) animationName = "yd_" + std::to_string(direction);
    if (state == 17) animationName = "gj_" + std::to_string(direction);
    return figure(getJsonPath(name), getAtlasPath()) ? play(loop, 1, callback, rounds) : nullptr;
}

void VQHeiqishiNode::setScale(float scale) {
    // Keeps the sign of x, which may mirror the figure: at an x scale of -1, setScale(2) gives -2.
    setScaleX(getScaleX() < 0 ? -scale : scale);
    setScaleY(scale);
}

void VQHeiqishiNode::onStartCityAttack() { schedule(&VQHeiqishiNode::cityAttack, 1.6f, 2, 0.4f); }

void VQHeiqishiNode::cityAttack(float) {
    // Without a march there is nobody to shoot from, so the timer is ended too.
    if (marchId.empty()) return unscheduleAllCallbacks();
    for (int i = 0; i < kArrows; ++i) playAttackAnimation();
}

// The whole march, of which the knight is a part.
static Node* figureOf(const std::string& marchId) {
    // Null if the march is gone or the map isn't there; both can happen while the attack timer
    // runs.
    const MarchInfo* march = world().getMarchInfo(marchId);
    return march && WorldMapView::instance() ? WorldMapView::instance()->marches().figureOf(*march) : nullptr;
}

void VQHeiqishiNode::playAttackAnimation() {
    Node* figure = figureOf(marchId);
    if (!figure) return;
    // figureOf has just found this march, so its info is there.
    const int index = world().getMarchInfo(marchId)->farIndex();
    const Vec2 city = WorldMap::shown()->getViewPointByTilePoint(WorldController::getPointByIndex(index)) + Vec2(0, kHalfTile.y);
    const Vec2 from(float(randomInt(-19, 20)), float(randomInt(-19, 0))), to(float(randomInt(-99, 100)), float(randomInt(-79, 80)));
    // The arrow belongs to the march's figure, so the city's place is taken from that figure's
    // position; it flies from the city to near the head of the march.
    Arrow::shoot(figure, Arrow::kBolt, city - figure->getPosition() + from, to, index);
}

void VQHeiqishiNode::onStopCityAttack() {
    // The timer goes first, or it could shoot again after the arrows have been cleared.
    unscheduleAllCallbacks();
    if (Node* figure = figureOf(marchId)) Arrow::clearAll(figure);
}

bool VQHeiqishiNode::clickOnHeiQiShi(const Vec2& worldPoint) {
    if (!getParent()) return false;
    // The width may be mirrored, hence the abs; half the size is taken off because the position is
    // the middle.
    Size size = getContentSize() * std::abs(getScaleX());
    Vec2 corner = getPosition() - Vec2(size) / 2;
    Vec2 a = getParent()->convertToWorldSpace(corner), b = getParent()->convertToWorldSpace(corner + Vec2(size));
    // The two corners may change sides on the way to world space, if a parent is mirrored, so the
    // box is built from the smaller values and the absolute differences.
    Rect box{std::min(a.x, b.x), std::min(a.y, b.y), std::abs(b.x - a.x), std::abs(b.y - a.y)};
    if (!box.containsPoint(worldPoint)) return false;
    showTroops();
    return true;
}

QJArmyLeaderNode* QJArmyLeaderNode::create(const std::string& marchId) {
    LayerColor* area = LayerColor::create({125, 125, 125, 0}, 100, 100);
    // Centres the clear square of 100 on the figure's origin.
    area->setPosition(-50, -50);
    auto* node = autoreleased(new QJArmyLeaderNode());
    return node->initFigure(marchId, area) ? node : nullptr;
}

bool QJArmyLeaderNode::isSkeExit(const std::string& name) { return FileUtils::getInstance().isFileExist(getJsonPath(name)); }
bool QJArmyLeaderNode::isSkeTextureExit() { return FileUtils::getInstance().isFileExist(getAtlasPath()); }

VQSkeletonAnimation* QJArmyLeaderNode::setSpineState(const std::string& name, const std::string& skin, int newDirection, bool loop,
                                                     CallFunc* callback, int rounds) {
    struct Row {
        const char* name;
        float mirror;
    };
    // The index is the direction. Only the western views are drawn, and the eastern ones are their
    // mirror images: 4 plays "W_standby" flipped.
    static constexpr Row rows[] = {
        {"W", 1},
        {"SW", 1},
        {"S", 1},
        {"SW", -1},
        {"W", -1},
        {"NW", -1},
        {"N", 1},
        {"NW", 1},
    };
    Row row = newDirection >= 0 && newDirection < 8 ? rows[newDirection] : Row{"", 1};
    // Noted before figure() loads the skeleton, because the skin is put on only then; a later call
    // with another skin keeps the first. An unknown skin gives way to "hero0".
    bool isNew = !animation;
    skeName = name;
    direction = newDirection;
    animationName = std::string(row.name) + "_standby";
    if (!figure(getJsonPath(name), getAtlasPath())) return nullptr;
    if (isNew && !animation->setSkin(skin)) animation->setSkin("hero0");
    // Flips only the skeleton and not the node, so the touch area stays as it is.
    animation->setScaleX(row.mirror);
    return play(loop, 1, callback, rounds);
}

// --- in windows

VQSkeletonAnimation* VQDailyActiveNode::setSpineState(const std::string& name, int newState, bool loop, CallFunc* callback, int rounds) {
    skeName = name;
    state = newState;
    animationName = "animation";
    // The name is only remembered; the files are the same for all. One round takes 1.5 seconds.
    return figure("Spine/Dozizedo/DailyactiveViewCell.json", "Dozizedo/Dozizedo_30.atlas") ? play(loop, 1.5f, callback, rounds) : nullptr;
}

void VQDailyActiveNode::animationStateEvent(int, int rounds) {
    // Works with a copy, as the callback may itself set another. The exact match runs it at the
    // end of the wanted round and not at the ones after it.
    CCSafeObject<CallFunc> callback = completeCallback;
    if (callback && rounds == completeLoopCount) callback->execute();
}

// --- in battles

VQSkNode* VQSkNode::create() {
    auto* node = autoreleased(new VQSkNode());
    node->setAnchorPoint(kAnchorMiddle);
    node->setContentSize(FigureNode::getSpinSize());
    return node;
}

VQSkeletonAnimation* VQSkNode::setSpineState(const std::string& name, const std::string& animationName, const std::string& directionName,
                                             bool loop, CallFunc* callback, int rounds) {
    // Loads again only for another name, or if nothing was found the last time; a mere change of
    // direction uses the skeletons at hand.
    if (name != loadedName || skeletonByDirection.empty()) {
        for (auto& [direction, skeleton] : skeletonByDirection) skeleton->removeFromParent();
        skeletonByDirection.clear();
        // It pointed to one of the skeletons just removed.
        animation = nullptr;
        loadedName = name;
        for (const char* each : {"N", "NW", "S", "SW", "W"}) {
            VQSkeletonAnimation* skeleton = VQSkeletonAnimation::createWithFile(getJson(name, each), getAtlas(name, each));
            // A direction without data is left out, and getSkNode will give null for it.
            if (!skeleton->getData()) continue;
            skeleton->setVisible(false);
            addChild(skeleton);
            skeletonByDirection[each] = skeleton;
        }
    }
    ShowSkByDirection(directionName);
    // If the direction wasn't found, this plays on the skeleton shown before; after a fresh load
    // there is none, and the result is null.
    if (animation) playSkAnimation(animationName, loop, callback, rounds);
    return animation;
}

void VQSkNode::playSkAnimation(const std::string& name, bool loop, CallFunc* callback, int rounds) {
    if (animation && animation->setAnimation(0, name, loop)) callAfter(callback, rounds);
}

void VQSkNode::ShowSkByDirection(const std::string& direction) {
    // Looked up before the others are hidden, so that an unknown direction leaves the figure
    // visible as it was.
    VQSkeletonAnimation* skeleton = getSkNode(direction);
    if (!skeleton) return;
    hideAllNode();
    skeleton->setVisible(true);
    animation = skeleton;
}

VQSkeletonAnimation* VQSkNode::getSkNode(const std::string& direction) const { return objectIn(skeletonByDirection, direction); }

void VQSkNode::setTimeScale(float scale) {
    // Set on all of them, so that a turn to another direction keeps the speed.
    for (auto& [direction, skeleton] : skeletonByDirection) skeleton->setTimeScale(scale);
}

// Leaves animation as it is; ShowSkByDirection sets it to the next one.
void VQSkNode::hideAllNode() {
    for (auto& [direction, skeleton] : skeletonByDirection) skeleton->setVisible(false);
}
