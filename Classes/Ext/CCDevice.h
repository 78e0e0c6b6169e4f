#pragma once
// The one door to what only the app's Java part knows or can do: the device, its package, local notices, links, the clipboard, platform
// accounts. Any thread may call. Where the Java method is missing, the answer is "", 0 or false, unless said otherwise.
#include "engine/fwd.h"
#include <string>

class CCDevice {
public:
    // the device and the package; what doesn't change is asked once
    static std::string getDeviceUid();  // the first id that was ever stored on this device, also after a new installation
    static std::string getLocalStorageUid();
    static std::string getCountry();
    static std::string getLanguage();
    static std::string getChannel();
    static std::string getPublishRegion();  // store channel, such as "market_global"
    static std::string getVersionName();
    static std::string getVersionCode();
    static std::string getOSVersion();  // "Android9"
    static std::string getHandSetInfo();
    static std::string getDeviceModel();  // else "unknown"
    static std::string getAccountInfo();
    static std::string getAllAccountInfo();
    static std::string getStartType();
    static std::string getGotoType();
    static void setGotoType(const std::string& text);
    static std::string getPackageName();
    static void setPackageName(const std::string& name);  // by the host at start
    static int getNetworkStatus();
    static bool hasEnoughSpace(int size);
    static std::string getSDcardPath();
    static bool isExternalStoragePermissionAvailable();
    static bool isCameraPermissionAvailable();
    static bool isMycardPermissionAvailable();
    static bool isLimitAdTrackingEnabled();
    static float getDefaultBrightness();  // else 1
    static void setBrightness(float value);

    // notices, links, clipboard, mail
    static void pushNotice(int id, int delaySeconds, const std::string& text, const std::string& sound, const std::string& type);
    static constexpr int kAllNotices = -1;
    static void cancelNotice(int id);
    static std::string getPushTypeData();
    static void setPushTypeData(const std::string& text);
    static std::string getPushClickData();
    static std::string getPushRecordData();
    static void clearPushCache();
    // The phone would also open its files and start its programs, so what a server or a letter names goes there only as one of these.
    static bool isPageOrStore(const std::string& url);
    static void updateVersion(const std::string& link, const std::string& extra = {});
    static void createBranchLinkUrl(const std::string& parameters);  // posts `notice::inviteLinkCame` later
    static std::string clipboardGetText();
    static void clipboardSetText(const std::string& text);
    static void sendMail(const std::string& a, const std::string& b, const std::string& c);
    static void sendEvent(const std::string& text);
    static void onUploadPhoto(int a, int b, int c);

    // support desk, attribution, app control
    static void testNetworkAndSendToHelpshift(const std::string& deviceId, const std::string& server);
    static void sendTraceLogToHelpshift(const std::string& a, const std::string& b);
    static void doPlatformCollectUserInfo(const std::string& uid, const std::string& name, const std::string& level);
    static void getPingResult(const std::string& host);  // posts `notice::pingResult` later
    static void initAppsFlyer();
    static void clearApplicationData();
    static void finishGame();

    // platform accounts; type 0 Google Play games, 1 QQ, 2 Weibo
    static void login_Platform(int type);
    static void login_Platform_InChildThread(int type);
    static void logout_Platform(int type);
    static bool isAvailable_Platform(int type);
    static bool isConnected_Platform(int type);
    static Dictionary* getLoginedInfo_Platform(int type);  // "is_connect", "userName", "userId", those that are known
    static void doPlatformLogin();
    static void doPlatformQuit();
    static void GooglePlusLogin();
    static void GooglePlusLogout();
    static bool GooglePlusIsLogin();

    static std::string base64Encode(const std::string& text);
    static std::string base64DEcode(const std::string& text);

    static void forgetAnswers();  // another device, for tests and the desktop

    // --- for features to come; nobody uses these yet
    static std::string getOldDeviceId();
    static void saveLocalStorageUid();
    static int getMemUsage();  // bytes of native heap, else -1
    static std::string getEllipsisString(const std::string& text, const std::string& font, float a, float b);
    static void openURL(const std::string& url);
    static void rateApp();
    static bool isHaveGetAccountsPermission(int type);
};

void resetContentView();  // the activity lays the game's picture over its whole window again

extern std::string g_theBranchLinkData, g_theBranchLinkUrl;  // deep link that opened the app; invite link made on request
extern int g_nFBLikeResult;                                  // -1: none yet

// The id in this folder's "LocalDeviceUid.bin"; when there is none and `id` isn't empty, `id` is written there. "" without folder.
std::string loadOrSaveDeviceUid(const std::string& folder, const std::string& id);
