#pragma once
// The social network's kit in the app's Java part.
#include <string>

namespace FBUtilies {
bool fbLogin();  // false: it can't begin. "MFBLoginSucess" comes when somebody has signed in
void fbLogout();
bool fbIsLogin();
void loggedIn(const std::string& uid, const std::string& name, const std::string& token, const std::string& email);  // by the Java part
void getAppRequestList();  // "FB_app_request_FriendsList" follows

void fbLike();
void fbPublishFeedDialog(const std::string& name, const std::string& caption, const std::string& description, const std::string& link,
                         const std::string& picture, int flag, const std::string& ref);
}
