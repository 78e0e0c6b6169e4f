#include "LuaPackage.h"
#include "Ext/ownFiles.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"

constexpr const char *kClientVersion = "lua_client_version", *kDownloadedVersion = "lua_downloaded_version";
constexpr const char* kRandomGift = "10";
constexpr int kPackSpace = 850;

// Offers of these kinds have native views; two more names are the manifest's own.
static bool canHavePack(const std::string& name) {
    constexpr std::string_view never[] = {"1", "2", "new_recharge", "month", "throne", "equip", "files", "noticeFiles"};
    return isPlainName(name) && std::ranges::count(never, name) == 0;
}

static std::vector<std::string> filesOfPack(const std::string& name, const std::string& kind) {
    if (kind == kRandomGift)
        return {"ccbi/GoldExchangeRandLuaView.ccbi",
                "ccbi/GoldExchangeRandLuaIcon.ccbi",
                "resources/randGold.pvr.ccz",
                "resources/randGold.plist"};
    std::vector<std::string> files = {"ccbi/GoldExchange" + name + "LuaView.ccbi",
                                      "ccbi/GoldExchangeAdv" + name + "LuaCell.ccbi",
                                      "ccbi/GoldExchangeLuaCell.ccbi",
                                      "ccbi/GoldExchange" + name + "LuaIcon.ccbi"};
    for (const char* sheet : {"", "adv", "icon"})
        for (const char* suffix : {".pvr.ccz", ".plist"}) files.push_back("resources/" + name + sheet + suffix);
    return files;
}

LuaPackage::LuaPackage(Surroundings around)
    : m_around(std::move(around)), m_clientVersion(UserDefault::getInstance().getStringForKey(kClientVersion)) {}

std::string LuaPackage::getLuaEncryptDownloadUrl() { return service::text("scriptBase") + "/qh/lua/encrypt.luac.zip"; }

// --- the manifest: a version number, then lines of name=value

static std::vector<std::string> linesOf(const std::string& path) {
    const auto bytes = FileUtils::read(path);
    return bytes ? CCCommonUtils::splitString({bytes->begin(), bytes->end()}, "\r\n") : std::vector<std::string>();
}

static int getVersionData(const std::string& path) {
    const std::vector<std::string> lines = linesOf(path);
    return lines.empty() ? 0 : toInt(lines[0]);
}

// What only the map holds stays: so the packs of an older package are still known.
int LuaPackage::readManifest() {
    const std::vector<std::string> lines = linesOf(manifestPath());
    for (size_t i = 1; i < lines.size(); ++i)
        if (const auto parts = splitText(lines[i], "="); parts.size() > 1) m_manifest[std::string(parts[0])] = parts[1];
    return lines.empty() ? 0 : toInt(lines[0]);
}

void LuaPackage::writeManifest(int version) const {
    std::string text = fmt::format("{}\n", version);
    for (auto& [name, value] : m_manifest) text += name + "=" + value + "\n";
    if (!FileUtils::write(manifestPath(), text)) logWarn("can't write {}", manifestPath());
}

bool LuaPackage::initMD5Info() {
    if (m_manifest.empty()) readManifest();
    return !m_manifest.empty();
}

std::vector<std::string> LuaPackage::listed(const char* name) const {
    const auto entry = m_manifest.find(name);
    return entry == m_manifest.end() ? std::vector<std::string>() : CCCommonUtils::splitString(entry->second, ",");
}

// --- what is there

bool LuaPackage::hasAll(const std::vector<std::string>& names) const {
    return std::ranges::all_of(names, [&](const std::string& name) { return FileUtils::getInstance().isFileExist(root() + "/" + name); });
}

bool LuaPackage::checkLuaFiles() const {
    std::vector<std::string> files = listed("files");
    for (std::string& name : files) name += ".lua";
    return m_manifest.contains("files") && hasAll(files);
}

bool LuaPackage::hasPack(const std::string& name, const std::string& md5, const std::string& kind) const {
    const auto entry = m_manifest.find(name);
    return entry != m_manifest.end() && entry->second == md5 && hasAll(filesOfPack(name, kind));
}

bool LuaPackage::checkSkeletonFile(const std::string& name) const {
    return hasAll({"skeleton/" + name + ".atlas", "skeleton/" + name + ".json"});
}

bool LuaPackage::checkPackage() {
    if (!initMD5Info() || !checkLuaFiles()) resetVersionAndUpdate();
    else if (!isCurrent()) checkUpdate();
    else return true;
    return false;
}

bool LuaPackage::checkFiles(const std::vector<std::string>& names) {
    if (isBusy() || !isOpen() || !checkPackage()) return false;
    if (hasAll(names)) return true;
    resetVersionAndUpdate();
    return false;
}

bool LuaPackage::checkNoticeFiles() {
    initMD5Info();
    if (!checkFiles(listed("noticeFiles"))) return false;
    if (m_manifest.contains("noticeFiles")) return true;
    resetVersionAndUpdate();
    return false;
}

bool LuaPackage::checkLuaValid(const std::string& type, const std::string& md5, const std::string& kind) {
    return !isBusy() && checkResValid(type, md5, kind);
}

bool LuaPackage::checkResValid(const std::string& type, const std::string& md5, const std::string& kind) {
    if (!isOpen() || !isPlainName(md5) || !canHavePack(type)) return false;
    if (checkPackage() && hasPack(type, md5, kind)) return true;
    pushResItemToVec(type, md5, kind);
    return false;
}

// --- the packs that wait

void LuaPackage::pushResItemToVec(const std::string& name, const std::string& md5, const std::string& kind) {
    if (isPlainName(md5)) m_pending.try_emplace(name, tagDownRes{name, md5, kind});
    advance();
}

const tagDownRes* LuaPackage::getCurTagDownRes(const std::string& name) const { return findIn(m_pending, name); }

void LuaPackage::advance() {
    if (isBusy() || !isOpen()) return;
    std::erase_if(m_pending, [](auto& entry) { return !canHavePack(entry.first); });
    // Packs belong to a package: that comes first.
    if (m_pending.empty() || !checkPackage()) return;
    std::erase_if(m_pending, [this](auto& entry) { return hasPack(entry.first, entry.second.md5, entry.second.kind); });
    if (!m_pending.empty()) updateNewResource(m_pending.begin()->second);
}

// --- downloads

bool LuaPackage::checkUpdate() {
    const std::string base = service::text("scriptBase");
    if (!isOpen() || isCurrent() || base.empty()) return false;
    return start({"", serverVersion, base + "/qh/lua/lua_" + percentEncoded(serverVersion) + ".zip", packageMd5},
                 int(std::min<long long>((long long)packageSize + unzipSize, INT_MAX)));
}

bool LuaPackage::resetVersionAndUpdate() {
    if (isBusy()) return false;
    m_clientVersion.clear();
    return checkUpdate();
}

bool LuaPackage::replaceDamaged() {
    if (m_replacedVersion == serverVersion || !resetVersionAndUpdate()) return false;
    m_replacedVersion = serverVersion;
    return true;
}

bool LuaPackage::updateNewResource(const tagDownRes& pack) {
    const std::string base = service::text(pack.tries == 0 ? "scriptPackBase" : "scriptPackRetryBase");
    return !base.empty() && start({pack.name, "", base + "/qh/lua//lua_" + pack.name + "_" + pack.md5 + ".zip", pack.md5}, kPackSpace);
}

bool LuaPackage::start(Job job, int space) {
    if (isBusy() || !m_around.hasSpace(space)) return false;
    // Before a new package brings its own.
    initMD5Info();
    m_job = job;
    m_around.fetch({
        .url = job.url,
        .archive = m_around.writable + "luaTmp.zip",
        .md5 = job.md5,
        .folder = m_around.writable,
        .takes = mayBeDownloaded,
        .onChecked =
            [this] {
                m_job->step = Job::checked;
                downloadFinish();
            },
        .onDone =
            [this](Download::Outcome outcome) {
                if (outcome != Download::Outcome::done) return dealwithError();
                m_job->step = Job::unpacked;
                unzipFinish();
            },
    });
    return true;
}

void LuaPackage::downloadFinish() {
    if (m_job && m_job->step == Job::checked && m_job->pack.empty()) CCCommonUtils::saveDataToLocal(kDownloadedVersion, m_job->version);
}

void LuaPackage::unzipFinish() {
    if (!m_job || m_job->step != Job::unpacked) return;
    m_job->step = Job::closing;
    m_around.filesChanged();
    m_around.later(1, [this] {
        const Job job = *std::exchange(m_job, std::nullopt);
        if (job.pack.empty()) saveClientVersion(job);
        else savePack(job);
        m_around.later(2, m_around.installed);
        // A package that lacks its files waits for the next screen: from here it would be fetched for ever.
        if (checkLuaFiles() && !checkUpdate()) advance();
    });
}

void LuaPackage::dealwithError() {
    m_job->step = Job::closing;
    const std::string name = m_job->pack;
    if (name.empty()) CCCommonUtils::saveDataToLocal(kDownloadedVersion, "");
    const auto pack = m_pending.find(name);
    if (pack != m_pending.end() && pack->second.tries++ > 0) {
        m_job.reset();
        m_pending.erase(pack);
        return advance();
    }
    m_around.later(2, [this, name] {
        m_job.reset();
        // The package is tried again when the next screen asks for it.
        if (name.empty()) return;
        if (const tagDownRes* again = getCurTagDownRes(name)) updateNewResource(*again);
    });
}

void LuaPackage::saveClientVersion(const Job& job) {
    // Those of the old package say nothing of this one.
    for (const char* own : {"files", "noticeFiles"}) m_manifest.erase(own);
    if (FileUtils::exists(manifestPath())) writeManifest(readManifest());
    m_clientVersion = job.version;
    CCCommonUtils::saveDataToLocal(kClientVersion, m_clientVersion);
    CCCommonUtils::saveDataToLocal(kDownloadedVersion, "");
}

void LuaPackage::savePack(const Job& job) {
    const int brought = getVersionData(root() + "/pack/version.bin"), installed = getVersionData(manifestPath());
    m_manifest[job.pack] = job.md5;
    if (installed < brought) replaceNewLuaFile();
    writeManifest(std::max(installed, brought));
    // Scripts that weren't taken must not come in with a later pack.
    FileUtils::remove(root() + "/pack");
    m_pending.erase(job.pack);
}

void LuaPackage::replaceNewLuaFile() {
    for (const std::string& name : listed("files"))
        if (name.find("..") == name.npos) std::rename((root() + "/pack/" + name + ".lua").c_str(), (root() + "/" + name + ".lua").c_str());
    m_around.filesChanged();
}
