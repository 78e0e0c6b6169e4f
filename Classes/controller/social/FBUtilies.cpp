#include "FBUtilies.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/shorthands.h"
#include "engine/base/values.h"
#include "controller/core/GameController.h"

constexpr JavaMethod kShowLike{java::facebook::kClass, "showLike", "()V"};
constexpr JavaMethod kPublishFeed{
    java::facebook::kClass, "publishFeedDialog",
    "(Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;Ljava/lang/String;ILjava/lang/String;)V"};

bool FBUtilies::fbLogin() { return JavaBridge::getInstance().call(java::facebook::Login, false); }
bool FBUtilies::fbIsLogin() { return JavaBridge::getInstance().call(java::facebook::isLogin, false); }

void FBUtilies::fbLogout() {
    for (const char* key : {"inviteFriends", "installFriendsInfo"}) settings().setStringForKey(key, "");
    settings().setScrambledForKey("tmpFaceBook_token", "");
    settings().flush();
    JavaBridge::getInstance().run(java::facebook::callFacebookLogout);
}

void FBUtilies::loggedIn(const std::string& uid, const std::string& name, const std::string& token, const std::string& email) {
    settings().setStringForKey("tmpFaceBook_Name", name);
    settings().setStringForKey("tmpFaceBook_uid", uid);
    settings().setStringForKey("tmpFaceBook_email", email);
    settings().setScrambledForKey("tmpFaceBook_token", token);
    settings().flush();
    postNotification("MFBLoginSucess", String::create(uid));
}

void FBUtilies::getAppRequestList() { JavaBridge::getInstance().run(java::facebook::getAppRequestList); }

void FBUtilies::fbLike() { JavaBridge::getInstance().run(kShowLike); }

void FBUtilies::fbPublishFeedDialog(const std::string& name, const std::string& caption, const std::string& description,
                                    const std::string& link, const std::string& picture, int flag, const std::string& ref) {
    JavaBridge::getInstance().run(kPublishFeed, name, caption, link, description, picture, flag, ref);
    GameController::getInstance()->callJWApi(ref.empty() ? "action=publish_feed" : "action=publish_feed." + ref);
}
