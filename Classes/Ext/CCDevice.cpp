/*
 * Passes requests over JavaBridge to Java, through text(), is() and run() for a string, a yes or
 * no, and no answer at all. textOnce() keeps an answer by the method's name until forgetAnswers().
 * The device id takes a longer way: Java is asked first, but an id found in a file on the SD card
 * or in the data folder goes before Java's. One mutex guards the kept answers and the package
 * name; it is not held while Java is called.
 */
#include "CCDevice.h"
#include "Ext/javaMethods.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/values.h"
#include "engine/host/files.h"

std::string g_theBranchLinkData, g_theBranchLinkUrl;
int g_nFBLikeResult = -1;

namespace {
std::mutex mutex;
std::map<std::string, std::string> answers;  // by name of the method; only those that weren't empty
// Set from outside and not an answer of Java, so forgetAnswers() leaves it alone.
std::string packageName;

std::string text(const JavaMethod& method) { return JavaBridge::getInstance().call(method, std::string()); }
template <class... Args> void run(const JavaMethod& method, Args&&... args) {
    JavaBridge::getInstance().run(method, std::forward<Args>(args)...);
}
template <class... Args> bool is(const JavaMethod& method, Args&&... args) {
    return JavaBridge::getInstance().call(method, false, std::forward<Args>(args)...);
}

// Returns a copy made under the lock. An empty result means "not known yet" to getDeviceUid() and
// textOnce(), which then ask Java.
std::string kept(const char* name) {
    std::lock_guard lock(mutex);
    return valueIn(answers, name);
}
// An empty answer is handed back but not stored, so the next call asks Java again instead of being
// stuck with nothing.
std::string keep(const char* name, const std::string& answer) {
    std::lock_guard lock(mutex);
    if (!answer.empty()) answers[name] = answer;
    return answer;
}
// The lock is free between looking and asking, so two threads may both ask Java at first; the
// later answer then replaces the earlier one. The key is the bare method name: two Java methods of
// the same name in different groups would share one answer, so only one of them could be used
// here.
std::string textOnce(const JavaMethod& method) {
    std::string answer = kept(method.name);
    return answer.empty() ? keep(method.name, text(method)) : answer;
}

// The slash is added only where it is missing: "/data/x" and "/data/x/" both lead to
// "/data/x/LocalDeviceUid.bin".
std::string idFile(const std::string& folder) { return folder + (folder.ends_with('/') ? "" : "/") + "LocalDeviceUid.bin"; }

// Only the first line counts, without the blanks around it: "abc \nmore" gives "abc". Without a
// line break find() gives npos and substr() takes the whole text. A file that can't be read gives
// "", the same as an empty one.
std::string storedId(const std::string& folder) {
    auto data = FileUtils::read(idFile(folder));
    std::string text = data ? std::string(data->begin(), data->end()) : "";
    return std::string(trimmed(text.substr(0, text.find('\n'))));
}
}

std::string loadOrSaveDeviceUid(const std::string& folder, const std::string& id) {
    if (folder.empty() || !FileUtils::makeFolder(folder)) return "";
    std::string stored = storedId(folder);
    // An empty file would hide the id for ever.
    if (!stored.empty() || id.empty()) return stored;
    // A failed write gives "" and not the id, which is how getDeviceUid() knows that it has to try
    // the next folder.
    return FileUtils::write(idFile(folder), id) ? id : "";
}

// What is kept under "uid" is the final choice after the files were looked at, not Java's bare
// answer. Once it is kept, neither Java nor the files are asked again.
std::string CCDevice::getDeviceUid() {
    std::string id = kept("uid");
    if (!id.empty()) return id;
    // Without the Java method the files aren't touched and nothing is kept, so a later call starts
    // afresh.
    if (!JavaBridge::getInstance().has(java::device::getUid)) return "";
    id = text(java::device::getUid);
    // The order decides which id wins: one stored on the SD card goes before one in the data
    // folder, and both go before Java's. The second folder is read or written only if the first
    // gave nothing. An empty id from Java is never written, but a stored one is still found.
    std::string stored = loadOrSaveDeviceUid(FileUtils::getInstance().getSDCardPath(), id);
    if (stored.empty()) stored = loadOrSaveDeviceUid(FileUtils::getInstance().getDataPath(), id);
    // If neither folder could be used, Java's id serves for this run without being stored.
    return keep("uid", stored.empty() ? id : stored);
}
std::string CCDevice::getOldDeviceId() { return text(java::device::getStaticUid); }
// The empty id makes this a look-up: no file is written, though the folder may be made.
std::string CCDevice::getLocalStorageUid() { return loadOrSaveDeviceUid(FileUtils::getInstance().getSDCardPath(), ""); }
// A file that already holds an id stays as it is; the id is written only where there is none.
void CCDevice::saveLocalStorageUid() { loadOrSaveDeviceUid(FileUtils::getInstance().getSDCardPath(), getDeviceUid()); }

std::string CCDevice::getCountry() { return textOnce(java::device::getCountry); }
// Once an answer is kept, a change in the phone's settings isn't noticed until forgetAnswers().
std::string CCDevice::getLanguage() { return textOnce(java::device::getLanguage); }
std::string CCDevice::getChannel() { return text(java::device::getChannel); }
std::string CCDevice::getPublishRegion() { return text(java::services::getPublishRegion); }
std::string CCDevice::getVersionName() { return textOnce(java::device::getVersionName); }
std::string CCDevice::getVersionCode() { return textOnce(java::device::getVersionCode); }
std::string CCDevice::getOSVersion() {
    // The question with has() comes first because the prefix would otherwise turn a missing method
    // into a bare "Android" instead of "".
    return JavaBridge::getInstance().has(java::device::getOSVersion) ? "Android" + text(java::device::getOSVersion) : "";
}
std::string CCDevice::getHandSetInfo() { return textOnce(java::device::getHandSetInfo); }
std::string CCDevice::getDeviceModel() { return JavaBridge::getInstance().call(java::helper::getDeviceModel, std::string("unknown")); }
std::string CCDevice::getAccountInfo() { return text(java::device::getAccountInfo); }
std::string CCDevice::getAllAccountInfo() { return text(java::device::getAllAccountInfo); }
std::string CCDevice::getStartType() { return text(java::device::getStartType); }
std::string CCDevice::getGotoType() { return text(java::device::getGotoType); }
void CCDevice::setGotoType(const std::string& text) { run(java::notices::setGotoType, text); }
std::string CCDevice::getPackageName() {
    std::lock_guard lock(mutex);
    // The copy is made before the lock ends, so a reader never meets a string that
    // setPackageName() is just changing.
    return packageName;
}
void CCDevice::setPackageName(const std::string& name) {
    std::lock_guard lock(mutex);
    packageName = name;
}
int CCDevice::getNetworkStatus() { return JavaBridge::getInstance().call(java::activity::getNetWorkType, 0); }
int CCDevice::getMemUsage() { return int(uint32_t(JavaBridge::getInstance().call(java::debug::getNativeHeapAllocatedSize, -1LL))); }
bool CCDevice::hasEnoughSpace(int size) { return is(java::device::hasEnoughSpace, size); }
std::string CCDevice::getSDcardPath() { return text(java::services::getSDcardPath); }
bool CCDevice::isExternalStoragePermissionAvailable() { return is(java::activity::isExternalStoragePermissionAvailable); }
bool CCDevice::isCameraPermissionAvailable() { return is(java::activity::isCameraPermissionAvailable); }
bool CCDevice::isMycardPermissionAvailable() { return is(java::activity::isMycardPermissionAvailable); }
bool CCDevice::isLimitAdTrackingEnabled() { return is(java::activity::isLimitAdTrackingEnabled); }
float CCDevice::getDefaultBrightness() { return float(JavaBridge::getInstance().call(java::activity::getDefaultBrightness, 1.)); }
void CCDevice::setBrightness(float value) { run(java::activity::setBrightness, value); }
std::string CCDevice::getEllipsisString(const std::string& text, const std::string& font, float a, float b) {
    return JavaBridge::getInstance().call(java::bitmap::getStringWithEllipsis, std::string(), text, font, a, b);
}

void CCDevice::pushNotice(int id, int delaySeconds, const std::string& text, const std::string& sound, const std::string& type) {
    run(java::notices::pushNotification, id, delaySeconds, text, sound, type);
}
void CCDevice::cancelNotice(int id) { run(java::notices::cancelNotification, id); }
std::string CCDevice::getPushTypeData() { return text(java::notices::getPushTypeData); }
void CCDevice::setPushTypeData(const std::string& text) { run(java::notices::setPushTypeData, text); }
std::string CCDevice::getPushClickData() { return text(java::notices::getPushClickData); }
std::string CCDevice::getPushRecordData() { return text(java::notices::getPushRecordData); }
void CCDevice::clearPushCache() { run(java::notices::clearPushCache); }
bool CCDevice::isPageOrStore(const std::string& url) {
    return url.starts_with("http://") || url.starts_with("https://") || url.starts_with("market://");
}
void CCDevice::openURL(const std::string& url) {
    // Any other link is dropped without a word to the caller.
    if (isPageOrStore(url)) run(java::device::showWebView, url);
}
void CCDevice::updateVersion(const std::string& link, const std::string& extra) {
    // The two links are judged apart: an unfit `link` stops the whole call, while an unfit `extra`
    // is only replaced by "".
    if (isPageOrStore(link)) run(java::services::gotoMarket, link, isPageOrStore(extra) ? extra : "");
}
void CCDevice::rateApp() { run(java::rating::rate); }
void CCDevice::createBranchLinkUrl(const std::string& parameters) { run(java::services::createBranchLinkUrl, parameters); }
std::string CCDevice::clipboardGetText() { return text(java::device::clipboardGetText); }
void CCDevice::clipboardSetText(const std::string& text) { run(java::device::clipboardSetText, text); }
void CCDevice::sendMail(const std::string& a, const std::string& b, const std::string& c) { run(java::services::sendMail, a, b, c); }
void CCDevice::sendEvent(const std::string& text) { run(java::notices::sendEvent, text); }
void CCDevice::onUploadPhoto(int a, int b, int c) { run(java::services::onUploadPhoto, a, b, c); }

void CCDevice::testNetworkAndSendToHelpshift(const std::string& deviceId, const std::string& server) {
    run(java::services::testNetwork, deviceId, server);
}
void CCDevice::sendTraceLogToHelpshift(const std::string& a, const std::string& b) { run(java::services::sendTraceLogToHelpshift, a, b); }
void CCDevice::doPlatformCollectUserInfo(const std::string& uid, const std::string& name, const std::string& level) {
    run(java::notices::doSetHelpShiftUserInfo, uid, name, level);
}
void CCDevice::getPingResult(const std::string& host) { run(java::services::getPingResult, host); }
void CCDevice::initAppsFlyer() { run(java::services::firstOpenAppsflyer); }
void CCDevice::clearApplicationData() { run(java::services::clearApplicationData); }
void CCDevice::finishGame() { run(java::notices::finishGame); }

void CCDevice::login_Platform(int type) { run(java::services::login_Platform, type); }
void CCDevice::login_Platform_InChildThread(int type) { run(java::services::login_Platform_InChildThread, type); }
void CCDevice::logout_Platform(int type) { run(java::services::logout_Platform, type); }
bool CCDevice::isAvailable_Platform(int type) { return is(java::services::isAvailable_Platform, type); }
bool CCDevice::isHaveGetAccountsPermission(int type) { return is(java::services::isHaveAccountsPermission, type); }
bool CCDevice::isConnected_Platform(int type) { return is(java::services::isConnected_Platform, type); }
Dictionary* CCDevice::getLoginedInfo_Platform(int type) {
    Value info = Value::parse(JavaBridge::getInstance().call(java::services::getLoginedInfo_Platform, std::string(), type));
    Dictionary* dictionary = Dictionary::create();
    // Only text that isn't empty is copied. A "userId" that came as a number leaves no key, just
    // like one that is missing, so a key that is present has a usable value.
    for (const char* key : {"is_connect", "userName", "userId"})
        if (info[key].kind() == Value::Kind::text && !info[key].asString().empty()) dictionary->set(key, info[key].asString());
    return dictionary;
}
void CCDevice::doPlatformLogin() { run(java::platform::doPlatformLogin); }
void CCDevice::doPlatformQuit() { run(java::platform::doPlatformQuit); }
void CCDevice::GooglePlusLogin() { run(java::googlePlus::GooglePlusLogin); }
void CCDevice::GooglePlusLogout() { run(java::googlePlus::GooglePlusLogout); }
bool CCDevice::GooglePlusIsLogin() { return is(java::googlePlus::GooglePlusIsLogin); }

// The size is passed along, so zero bytes within the text are encoded too and don't end it.
std::string CCDevice::base64Encode(const std::string& text) { return toBase64(text.data(), text.size()); }
std::string CCDevice::base64DEcode(const std::string& text) {
    auto bytes = fromBase64(text);
    return {bytes.begin(), bytes.end()};
}

void CCDevice::forgetAnswers() {
    std::lock_guard lock(mutex);
    // The device id goes as well, so the next getDeviceUid() asks Java and looks into the files
    // again.
    answers.clear();
}

void resetContentView() { run(java::activity::SetContentView); }
