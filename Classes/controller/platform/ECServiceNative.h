#pragma once
// Customer support: the kit in the app's Java part shows help pages, a chat bot and conversations. `config` is a map of texts, lists and
// maps; numbers in it aren't sent.
#include "engine/host/json.h"

class ECServiceNative {
public:
    static void init(const std::string& appKey, const std::string& domain, const std::string& appId);
    static void setName(const std::string& name);
    static void setUserId(const std::string& uid);
    static void setUserName(const std::string& name);
    static void setServerId(int id);
    static void setSDKLanguage(const std::string& language);
    static void useDevice();
    static void setEvaluateStar(int stars);
    static void setFcmToken(const std::string& token, bool flag);
    static void registerDeviceToken(const std::string& token, bool flag);
    static void showFAQs();
    static void showFAQs(const Value& config);
    static void showFAQSection(const std::string& id);
    static void showFAQSection(const std::string& id, const Value& config);
    static void showSingleFAQ(const std::string& id);
    static void showSingleFAQ(const std::string& id, const Value& config);
    static void showConversation(const std::string& uid, int serverId);
    static void showConversation(const std::string& uid, int serverId, const Value& config);
    static void showElva(const std::string& name, const std::string& uid, int serverId, const std::string& token, const std::string& flag,
                         const Value& config);
    static void showVIPChat(const std::string& text);
    static std::string getNotificationMessage();  // asks the kit, which answers nothing: always ""

    // --- for features to come; nobody uses these yet
    static void showElva(const std::string& name, const std::string& uid, int serverId, const std::string& token, const std::string& flag);
    static void showElvaOP(const std::string& name, const std::string& uid, int serverId, const std::string& token, const std::string& flag,
                           const Value& config);
    static void showElvaOP(const std::string& name, const std::string& uid, int serverId, const std::string& token, const std::string& flag,
                           const Value& config, int n);
};

void setUpCustomerSupport();  // once, when the server has the kit switched on

// Help views, with what support staff need to recognise the player.
std::string supportPageOf(const std::string& server, const std::string& uid);  // the player's record, for support staff
Value supportConfig(bool forStaff);  // `forStaff`: also the link to the player's page, the server and the store channel
namespace CCCommonUtils {
void showHelpShiftFAQSimple();
void showHelpShiftFAQ(int kind);                     // 0: all questions; else nothing is shown
void showHelpShiftFAQ(const std::string& configId);  // the section on a thing of the game, else all questions
void showSingleFAQ(const std::string& configId);
}
