#include "FBUtilies.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/serviceSettings.h"
#include "Ext/tell.h"
#include "commands/core/smallCommands.h"
#include "controller/core/GameController.h"
#include "engine/base/values.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "records/social/notices.h"

using namespace java::facebook;

template <class... Args> static void run(const JavaMethod& method, const Args&... args) { JavaBridge::getInstance().run(method, args...); }

// --- signing in

bool FBUtilies::fbLogin() { return JavaBridge::getInstance().call(Login, false); }
bool FBUtilies::fbIsLogin() { return JavaBridge::getInstance().call(isLogin, false); }
bool FBUtilies::fbHasGranted(const std::string& permission) {
    return JavaBridge::getInstance().call(facebookHasGranted, false, permission);
}
void FBUtilies::requestForMeInfo() { run(java::facebook::requestForMeInfo); }

void FBUtilies::fbLogout() {
    UserDefault& settings = UserDefault::getInstance();
    for (const char* key : {"inviteFriends", "installFriendsInfo", "appRequestFriends", "FB_request_user_id"})
        settings.setStringForKey(key, "");
    settings.deleteScrambledForKey("tmpFaceBook_token");
    settings.flush();
    run(callFacebookLogout);
}

void FBUtilies::loggedIn(const std::string& uid, const std::string& name, const std::string& token, const std::string& email) {
    UserDefault& settings = UserDefault::getInstance();
    settings.setStringForKey("tmpFaceBook_Name", name);
    settings.setStringForKey("tmpFaceBook_uid", uid);
    settings.setStringForKey("tmpFaceBook_email", email);
    settings.setScrambledForKey("tmpFaceBook_token", token);
    settings.flush();
    postNotification(notice::networkSignedIn, String::create(uid));
}

// --- what it hands over

void FBUtilies::told(Told what, const std::string& text) {
    constexpr struct {
        const char *key, *notification;
    } rows[] = {{"installFriendsInfo", notice::networkFriendsCame},
                {"inviteFriends", notice::networkFriendsToInvite},
                {"appRequestFriends", notice::networkFriendsToAsk},
                {"FB_request_user_id", notice::networkIdsCame}};
    UserDefault::getInstance().setStringForKey(rows[what].key, text);
    UserDefault::getInstance().flush();
    postNotification(rows[what].notification);
}

void FBUtilies::requestEnded(int result, const std::string& id) {
    UserDefault::getInstance().setIntegerForKey("FB_RequestResult", result);
    UserDefault::getInstance().setStringForKey("FB_RequestId", id);
    UserDefault::getInstance().flush();
    postNotification(notice::networkRequestSent);
}

void FBUtilies::feedEnded(int result) {
    if (result == 1) postNotification(notice::networkPostSent);
}

// --- friends

void FBUtilies::getFBFriendList() { run(getFriendsList); }
void FBUtilies::inviteFriends() { run(java::facebook::inviteFriends); }
void FBUtilies::getAppRequestList() { run(java::facebook::getAppRequestList); }
void FBUtilies::postFBSelectedFriendList(const std::vector<std::string>& ids, const std::string& message, const std::string& mode) {
    run(sendFriendRequest, JavaObjects{"org/ostrel/zarn/bastion/sns/FBFriendPoj", "setUserid", ids}, message, mode);
}
void FBUtilies::getFriendsData() {
    if (service::text("graphToken").empty()) return;
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(service::pageAt("graphBase", "/" + service::text("graphAppId") + "/picture", {{"type", "small"}}));
    HttpClient::getInstance().send(request);
}
void FBUtilies::appInvite(const std::string& link) { run(java::facebook::appInvite, link); }

// --- posts and likes

void FBUtilies::fbPublishFeedDialog(const std::string& name, const std::string& caption, const std::string& description,
                                    const std::string& link, const std::string& picture, int flag, const std::string& ref) {
    data().supportViewOpened = true;
    run(publishFeedDialog, name, caption, link, description, picture, flag, ref);
    reportFeed(ref);
}
void FBUtilies::reportFeed(const std::string& ref) { game().callJWApi(ref.empty() ? "action=publish_feed" : "action=publish_feed." + ref); }
void FBUtilies::fbPostAction(const std::string& action, const std::string& objectType, const std::string& object) {
    run(facebookPostAction, action, objectType, object);
}
void FBUtilies::fbPostMethod(const std::string& method, const std::string& objectType, const std::string& object, const std::string& text4,
                             const std::string& text5, const std::string& ref) {
    run(facebookPostMethod, method, objectType, object, text4, text5, ref);
}
void FBUtilies::fbCreateLikeButton() { run(createLikeButton); }
void FBUtilies::fbLike() { run(showLike); }

void FBUtilies::likeEnded(int result) {
    if (result == 2) return;
    toast(result == 0 ? "9000003" : "E100085");
    if (result != 0) return;
    UserDefault& settings = UserDefault::getInstance();
    settings.setStringForKey(player().uid + "fbLiked", "liked");
    settings.flush();
    (new QuietCommand("user.pray.like"))->sendAndRelease();
}

void FBUtilies::removeLike() { run(hideLike); }
void FBUtilies::fbShowFansWall() { run(showFansWall); }
void FBUtilies::checkIsGameFans_FB() { run(java::facebook::checkIsGameFans_FB); }
void FBUtilies::postFeed_FB(const std::string& text) { run(java::sharing::postFeed_facebook, text); }
void FBUtilies::postFeed_sina(const std::string& text) { run(java::sharing::postFeed_sina, text); }
void FBUtilies::postFeed_email(const std::string& subject, const std::string& body) { run(java::sharing::postFeed_email, subject, body); }
void FBUtilies::postFeed_market() { run(java::sharing::postFeed_playStore); }

// --- reports to its analytics

void FBUtilies::appEventPurchaseItem(int page, int playerLevel, int cityLevel, int itemId, const std::string& itemText, int price,
                                     int count, int total, const std::string& source) {
    run(appPurchaseItem, page, playerLevel, cityLevel, itemId, itemText, price, count, total, source);
}
void FBUtilies::appEventShareLog(const std::string& text, int value, int cityLevel, const std::string& textKey) {
    run(java::facebook::appEventShareLog, text, value, cityLevel, textKey);
}
void FBUtilies::appEventFBEntrance(const std::string& kind) { run(java::facebook::appEventFBEntrance, kind); }
void FBUtilies::appEventSpeedUp(int cityLevel, int playerLevel, int kind, int steps) {
    run(java::facebook::appEventSpeedUp, cityLevel, playerLevel, kind, steps);
}
void FBUtilies::appEventGiftPackage(const std::string& text1, const std::string& text2, int value, int cityLevel, int playerLevel) {
    run(java::facebook::appEventGiftPackage, text1, text2, value, cityLevel, playerLevel);
}
void FBUtilies::appEventHireWorker(int cityLevel, int playerLevel) { run(java::facebook::appEventHireWorker, cityLevel, playerLevel); }
void FBUtilies::appEventLevelUp(int playerLevel) { run(java::facebook::appEventLevelUp, playerLevel); }
void FBUtilies::appEventAllianceHonorExchange(const std::string& item, int value, int cityLevel, int playerLevel, int allianceValue) {
    run(java::facebook::appEventAllianceHonorExchange, item, value, cityLevel, playerLevel, allianceValue);
}
void FBUtilies::appEventAllianceScoreUsage(const std::string& item, int value, int allianceValue) {
    run(java::facebook::appEventAllianceScoreUsage, item, value, allianceValue);
}
void FBUtilies::appEventGuideComplete(int step) { run(java::facebook::appEventGuideComplete, step); }
void FBUtilies::appEventCastleLevelUp(int level) { run(java::facebook::appEventCastleLevelUp, level); }
