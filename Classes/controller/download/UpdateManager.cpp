#include "UpdateManager.h"
#include "Ext/LocalTextController.h"
#include "Ext/ownFiles.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "engine/host/download.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "records/GlobalData.h"

constexpr const char *kInstalled = "current-version-code", *kDownloaded = "downloaded-version-code", *kApp = "current-app-version-code";

using Error = UpdateManager::UMErrorCode;
using Self = CCSafeObject<UpdateManager>;  // its owner may let it go when it hears a result

static const std::string& storage() { return FileUtils::getInstance().getWritablePath(); }
static std::string setting(const char* key) { return UserDefault::getInstance().getStringForKey(key); }

std::string UpdateManager::getVersion() const { return setting(kInstalled); }
void UpdateManager::deleteVersion() { CCCommonUtils::saveDataToLocal(kInstalled, ""); }

std::string UpdateManager::getServerUrl() const {
    const bool hasOwnHost = GlobalData::shared()->isCafebazaar() && CCTypeDefinition::getServerListIP() != service::usual("listHost");
    const std::string base =
        hasOwnHost ? service::address("contentRetryHost", "contentRetryPort") : service::address("contentHost", "contentPort");
    return base.empty()
               ? ""
               : base + "/qh/config/" + percentEncoded(GlobalData::shared()->versionName) + "/config_" + percentEncoded(m_version) + ".zip";
}

void UpdateManager::sendErrorMessage(UMErrorCode code) {
    runOnMainThread([self = Self(this), code] {
        if (self->m_delegate) self->m_delegate->onError(code);
    });
}

bool UpdateManager::checkUpdate() {
    const GlobalData& data = *GlobalData::shared();
    const std::string texts = storage() + "text_" + LocalTextController::shared()->getLanguageFileName() + ".ini";
    // What the new app has brought is newer.
    if (setting(kApp) != data.versionName) {
        FileUtils::remove(storage() + "database.local.xml");
        FileUtils::remove(texts);
        FileUtils::getInstance().purgeCachedEntries();
        CCCommonUtils::saveDataToLocal(kApp, data.versionName);
    }
    m_version = data.xmlVersion.empty() ? getVersion() : data.xmlVersion;
    const bool isDue = !m_version.empty() && !getServerUrl().empty() && (getVersion() != m_version || !FileUtils::exists(texts));
    if (!isDue) sendErrorMessage(Error::noNewVersion);
    return isDue;
}

void UpdateManager::update() {
    if (m_running) sendErrorMessage(Error::running);
    else if (checkUpdate()) start();
}

// Nothing vouches for this package, so it may bring data and nothing else, nor tell which scripts are installed.
static bool isConfiguration(std::string_view entry) {
    const bool isData = entry.ends_with(".xml") || entry.ends_with(".ini") || entry.ends_with(".bin");
    return isData && entry.find("lua_v3/") == entry.npos && mayBeDownloaded(entry);
}

void UpdateManager::start() {
    using Outcome = Download::Outcome;
    m_running = true;
    download({
        .url = getServerUrl(),
        .archive = storage() + "tmp_update.zip",
        .folder = storage(),
        .takes = isConfiguration,
        .unchecked = true,
        .fetched = setting(kDownloaded) == m_version,
        .onProgress =
            [this](size_t got, size_t total) {
                if (const int percent = percentOf(got, total); percent > 0 && m_delegate) m_delegate->onProgress(percent);
            },
        .onChecked = [version = m_version] { CCCommonUtils::saveDataToLocal(kDownloaded, version); },
        .onDone =
            [self = Self(this), version = m_version](Outcome outcome) {
                self->m_running = false;
                if (outcome == Outcome::done) CCCommonUtils::saveDataToLocal(kInstalled, version);
                CCCommonUtils::saveDataToLocal(kDownloaded, "");
                if (!self->m_delegate) return;
                if (outcome == Outcome::done) self->m_delegate->onSuccess();
                else
                    self->m_delegate->onError(outcome == Outcome::cantWrite  ? Error::createFile
                                              : outcome == Outcome::transfer ? Error::network
                                                                             : Error::uncompress);
            },
    });
}

// --- from the build server

void UpdateManager::updateJenkins() {
    if (m_running) return sendErrorMessage(Error::running);
    const std::string server = service::address("buildHost", "buildPort");
    if (server.empty()) return sendErrorMessage(Error::noNewVersion);
    m_version.clear();
    m_running = true;
    auto request = CCSafeObject<HttpRequest>::adopt(new HttpRequest);
    request->setUrl(server + "/job/localSync/ws/local_version_code.bin/*view*/");
    request->setConnectTimeout(10);
    request->setResponseCallback([self = Self(this)](HttpClient*, HttpResponse* response) {
        self->m_running = false;
        if (response->getResponseCode() == 200) self->getVersionBack(std::string(trimmed(response->getText())));
        else self->sendErrorMessage(Error::noNewVersion);
    });
    HttpClient::getInstance().send(request);
}

void UpdateManager::getVersionBack(const std::string& number) {
    const auto isOlder = [latest = toInt(number)](const std::string& file) {
        FileUtils& files = FileUtils::getInstance();
        return (files.isFileExist(file) ? toInt(files.getString(file)) : -1) < latest;
    };
    m_version = "local_jenkins_xml_" + number;
    if (isOlder(storage() + "local_version_code.bin") && isOlder("local/local_version_code.bin")) start();
    else sendErrorMessage(Error::noNewVersion);
}
