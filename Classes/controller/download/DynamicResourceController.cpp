#include "DynamicResourceController.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/ownFiles.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/log.h"
#include "engine/gfx/sprite_frame.h"
#include "engine/gfx/texture.h"
#include "engine/host/download.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/layout/layout_file.h"
#include "engine/scene/scheduler.h"
#include "records/fillRecord.h"

constexpr int kListedSpace = 3072;
constexpr float kPause = 2;  // seconds after each try

static const std::string& writable() { return FileUtils::getInstance().getWritablePath(); }
static bool exist(const std::string& folder, std::initializer_list<std::string> names) {
    return std::ranges::all_of(names, [&](const std::string& name) { return FileUtils::exists(folder + name); });
}
static bool isAmong(const std::string& name, std::initializer_list<std::string_view> names) { return std::ranges::count(names, name) > 0; }
static bool isInstalled(const std::string& name, const std::string& md5) { return UserDefault::getInstance().getStringForKey(name) == md5; }

// --- the list of the login

static bool isComplete(const Dictionary& entry) { return entry.has("Version") && entry.has("Md5Android") && entry.has("Md5Ios"); }

// A name becomes a folder that may be deleted, and the key of a setting: where that holds anything but an MD5, it is the game's own.
static bool isPackName(const std::string& name) {
    const std::string setting = UserDefault::getInstance().getStringForKey(name);
    const bool isMd5 = setting.size() == 32 && setting.find_first_not_of("0123456789abcdef") == setting.npos;
    return isPlainName(name) && mayBeDownloaded(name) && (setting.empty() || isMd5);
}

template <class Take> static void eachListed(const Dictionary& reply, DownLoadType type, Take take) {
    eachDictionary(reply.getArray("update"), [&](const Dictionary& entry) {
        if (entry.getInt("type") != type || (isComplete(entry) && entry.getString("Version") == "0.0.0")) return;
        if (isPackName(entry.getString("Name"))) take(entry);
    });
}

void PackQueue::readList(const Dictionary& reply, DownLoadType type) {
    eachListed(reply, type, [this](const Dictionary& entry) {
        if (!isComplete(entry)) return;
        const DynamicResource pack{entry.getString("Name"), entry.getString("Md5Android"), entry.getBool("remove"), kListedSpace};
        std::erase_if(m_known, [&](const DynamicResource& old) { return old.name == pack.name; });
        m_known.push_back(pack);
    });
    checkRes();
}

void PackQueue::checkRes() {
    for (const DynamicResource& pack : m_known) need(pack, hasListedFiles(pack.name));
}

// --- the queue

bool PackQueue::need(const DynamicResource& pack, bool hasFiles) {
    if (hasFiles && isInstalled(pack.name, pack.md5)) return true;
    if (!isPackName(pack.name) || std::ranges::count(m_queue, pack.name, &DynamicResource::name) > 0) return false;
    m_queue.push_back(pack);
    startDownload();
    return false;
}

static std::string addressOf(const DynamicResource& pack) {
    const std::string base =
        pack.retries == 0 ? service::address("contentHost", "contentPort") : service::address("contentRetryHost", "contentRetryPort");
    const char* platform =
        isAmong(pack.name, {"update_script", "update_hirecamp", "update_ccbi"}) ? "ios" : "android";  // these are the same for all
    return base.empty() ? "" : fmt::format("{}/qj/lua/dr_{}{}_{}.zip", base, pack.name, percentEncoded(pack.md5), platform);
}

void PackQueue::startDownload() {
    if (m_downloading) return;
    while (!m_queue.empty() && (!CCDevice::hasEnoughSpace(m_queue.front().space) || addressOf(m_queue.front()).empty()))
        m_queue.pop_front();
    if (m_queue.empty()) return;
    const DynamicResource& pack = m_queue.front();
    m_downloading = true;
    download({
        .url = addressOf(pack),
        .archive = writable() + pack.name + "tmp.zip",
        .md5 = pack.md5,
        .folder = writable(),
        .replaces = pack.remove ? writable() + pack.name : "",
        .takes = mayBeDownloaded,
        .onProgress =
            [this](size_t got, size_t total) {
                if (onProgress) onProgress(float(percentOf(got, total)), double(total), double(got));
            },
        .onDone =
            [this](Download::Outcome outcome) {
                Scheduler::getInstance().schedule(
                    this, "outcome", [=, this](float) { finish(outcome == Download::Outcome::done); }, 0, 0, kPause);
            },
    });
}

void PackQueue::finish(bool installed) {
    const DynamicResource pack = m_queue.front();
    if (installed) {
        UserDefault::getInstance().setStringForKey(pack.name, pack.md5);
        UserDefault::getInstance().flush();
        LayoutFile::forgetAll();
        TextureCache::getInstance().removeUnusedTextures();  // the pack may bring newer ones
        postNotification(m_notification, String::create(pack.name));
    }
    if (installed || m_queue.front().retries++ > 0) m_queue.pop_front();
    m_downloading = false;
    startDownload();
}

// --- skins and the like

DynamicResourceController* DynamicResourceController::getInstance() {
    static auto* instance = new DynamicResourceController;
    return instance;
}

void DynamicResourceController::initDownLoadData(Dictionary* reply) {
    if (!reply || !reply->has("update")) return;
    supportPacks().setDic(reply);
    readList(*reply, kMainPacks);
}

std::string DynamicResourceController::getDownloadPath() const { return writable() + "dresource/"; }

bool DynamicResourceController::hasNameTypeResource(const std::string& name, int space, const std::string& md5, bool flat, bool remove) {
    return need({name, md5, remove, space}, checkResourceFile(name, flat));
}
bool DynamicResourceController::hasNameTypeResourceNimb(const std::string& name, int space, const std::string& md5) {
    return need({name, md5, false, space}, checkResourceFileNimb(name));
}

bool DynamicResourceController::checkResourceFile(const std::string& name, bool flat) const {
    if (name == "particleImg") return true;
    const std::string own = writable() + name + "/", sheet = name == "Loading" ? "Loading_3" : name;
    if (!flat) return exist(own, {sheet + ".plist", "_alpha_" + sheet + ".pkm", "_alpha_" + sheet + "_alpha.pkm"});
    return exist(name == "Loading" ? own : getDownloadPath(), {sheet + ".plist"}) && exist(getDownloadPath(), {name + ".pvr.ccz"});
}

bool DynamicResourceController::checkResourceFileNimb(const std::string& name) const {
    return exist(getDownloadPath(), {name + ".plist", name + ".pvr.ccz", "ccbi/" + name + ".ccbi"});
}

void DynamicResourceController::loadNameTypeResource(const std::string& name, bool unload) {
    const std::string sheet = getDownloadPath() + name + ".plist";
    if (!isPlainName(name) || !FileUtils::exists(sheet)) return;
    if (!unload) {
        if (m_uses[name]++ == 0) SpriteFrameCache::getInstance().addSpriteFramesWithFile(sheet);
    } else if (m_uses[name]-- <= 1) {
        m_uses.erase(name);
        SpriteFrameCache::getInstance().removeSpriteFramesFromFile(sheet);
        for (const std::string& picture : {"_alpha_" + name + ".pkm", "_alpha_" + name + "_alpha.pkm", name + ".pvr.ccz"})
            TextureCache::getInstance().removeTextureForKey(getDownloadPath() + picture);
    }
}

void DynamicResourceController::initMainCityConfig(const std::string& name, std::map<std::string, std::string>& out) const {
    out.clear();
    if (isPlainName(name)) CCCommonUtils::FileToMap(getDownloadPath() + "skinparticle/" + name + ".config", out);
}

// --- areas

DynamicResourceFuDaoController* DynamicResourceFuDaoController::getInstance() {
    static auto* instance = new DynamicResourceFuDaoController;
    return instance;
}

void DynamicResourceFuDaoController::initDownLoadData(Dictionary* reply, DownLoadType type) {
    if (const Dictionary* list = reply ? reply : m_reply.get()) readList(*list, type);
}

bool DynamicResourceFuDaoController::hasListedFiles(const std::string& name) const {
    constexpr std::string_view prefix = "update_";
    if (isAmong(name, {"update_ccbi", "update_script", "update_anim"})) return FileUtils::exists(writable() + name + "/" + name + ".plist");
    std::string sheet = name;
    if (const size_t at = sheet.find(prefix); at != sheet.npos) sheet.erase(at, prefix.size());
    return FileUtils::exists(fmt::format("{}{}{}/{}.plist", writable(), prefix, sheet, sheet));
}

bool DynamicResourceFuDaoController::hasNameTypeResource(const std::string& name, int space, const std::string& md5, bool remove) {
    return need({name, md5, remove, space}, hasListedFiles(name));
}

int DynamicResourceFuDaoController::getNeedDownLoadFileNume(DownLoadType type) const {
    if (!m_reply || !m_reply->getArray("update")) return kUnknown;
    int needed = 0;
    eachListed(*m_reply, type, [&](const Dictionary& entry) {
        const std::string name = entry.getString("Name");
        needed += !isComplete(entry) || !isInstalled(name, entry.getString("Md5Android")) || !hasListedFiles(name);
    });
    return needed;
}

bool DynamicResourceFuDaoController::onCheckResReady(DownLoadType type, std::function<bool()> onDone) {
    if (getNeedDownLoadFileNume(type) == 0) return true;
    initDownLoadData(nullptr, type);
    openPopup(type, std::move(onDone));
    return false;
}
