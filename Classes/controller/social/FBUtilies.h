#pragma once
// The social network's kit in the app's Java part. Each call returns at once; what the network answers comes later, by a notification
// (app/jni_results.cpp), and the texts that it brings lie in the settings by then. Without the Java method nothing happens. On the desktop
// test people answer (desktop/sign_in.h; in the driver `signin Ada`, `social`).
#include <string>
#include <vector>

namespace FBUtilies {
// --- signing in
bool fbLogin();  // false: none was started. `notice::networkSignedIn` when he is in; a failure is never told
void fbLogout();
bool fbIsLogin();
void loggedIn(const std::string& uid, const std::string& name, const std::string& token, const std::string& email);  // by the Java part
bool fbHasGranted(const std::string& permission);
void requestForMeInfo();  // "FB_request_user_id"

// --- what it hands over
enum Told { playingFriends, idleFriends, requests, ownId };
void told(Told what, const std::string& text);  // keeps it in the settings, and posts that it is there
void requestEnded(int result, const std::string& id);
void feedEnded(int result);  // only 1 says that it was published

// --- friends
void getFBFriendList();    // those who play: `notice::networkFriendsCame`
void inviteFriends();      // those who don't: `notice::networkFriendsToInvite`
void getAppRequestList();  // who invited the player: `notice::networkFriendsToAsk`
void postFBSelectedFriendList(const std::vector<std::string>& ids, const std::string& message,
                              const std::string& mode);  // `notice::networkRequestSent`
void appInvite(const std::string& link);

// --- posts and likes
void fbPublishFeedDialog(const std::string& name, const std::string& caption, const std::string& description, const std::string& link,
                         const std::string& picture, int flag, const std::string& ref);  // `notice::networkPostSent`, once it is published
void reportFeed(const std::string& ref);                                                 // a post, to the game's own statistics
void fbPostAction(const std::string& action, const std::string& objectType, const std::string& object);
void fbPostMethod(const std::string& method, const std::string& objectType, const std::string& object, const std::string& text4,
                  const std::string& text5, const std::string& ref);
void fbCreateLikeButton();
void fbLike();               // `notice::networkLiked`
void likeEnded(int result);  // 0: he likes the page; 2: he called it off
void checkIsGameFans_FB();   // "MFBFans"
void postFeed_sina(const std::string& text);
void postFeed_email(const std::string& subject, const std::string& body);

// --- reports to its analytics
void appEventPurchaseItem(int page, int playerLevel, int cityLevel, int itemId, const std::string& itemText, int price, int count,
                          int total, const std::string& source);
void appEventShareLog(const std::string& text, int value, int cityLevel, const std::string& textKey);
void appEventFBEntrance(const std::string& kind);  // the game was opened by a link: "request" or "feed"
void appEventSpeedUp(int cityLevel, int playerLevel, int kind, int steps);
void appEventGiftPackage(const std::string& text1, const std::string& text2, int value, int cityLevel, int playerLevel);
void appEventHireWorker(int cityLevel, int playerLevel);
void appEventLevelUp(int playerLevel);
void appEventAllianceHonorExchange(const std::string& item, int value, int cityLevel, int playerLevel, int allianceValue);
void appEventAllianceScoreUsage(const std::string& item, int value, int allianceValue);
void appEventGuideComplete(int step);
void appEventCastleLevelUp(int level);

// --- for features to come; nobody uses these yet
inline const char* getFacebookRewardKey() { return "FacebookLoginReward"; }  // the reward for a first sign-in
void getFriendsData();  // asks the network for the game's own picture, if it has a token there; the answer is dropped
void removeLike();
void fbShowFansWall();
void postFeed_FB(const std::string& text);
void postFeed_market();
}
