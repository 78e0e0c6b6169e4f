#pragma once
// The accounts of others by which a player finds his game again on any device. One row answers every question about a kind.
#include <algorithm>
#include <string>
#include <string_view>

struct AccountKind {
    std::string_view name;                // as `notice::linkCancelled` says it
    int platform;                         // of CCDevice; -1: the social network's own kit
    const char *idField, *nameField;      // of "user.bind", and of the init data's "user"
    const char* mailField;                // of "user.bind"; "": it tells none
    const char* cancelCode;               // of "bind.cancel"
    const char *idSetting, *nameSetting;  // the linked one, as this device knows it
    const char *lastId, *lastName;        // settings: who signed in last
    const char *linkStep, *linkedStep;    // what is counted when a player who quits links one
    const char *label, *icon;             // text key, picture
    bool sendsName;
};
// clang-format off
inline constexpr AccountKind accountKinds[] = {
    {"fb",    -1, "facebook",   "facebookAccountName", "fbEmail", "1", "facebookUserID", "FaceBook_Name",
     "tmpFaceBook_uid",   "tmpFaceBook_Name",  "15070907", "15070910", "105269",   "facebook_icon.png", true},
    {"gp",     0, "googlePlay", "googleAccountName",   "gmail",   "2", "googlePlayID",   "googlePlayName",
     "tmpGooglePlay_uid", "tmpGooglePlayName", "15070906", "15070909", "105270",   "icon_google-play.png", true},
    {"oicq",   1, "oicq",       "oicqName",            "",        "6", "OICQ_USERID",    "OICQ_USERNAME",
     "tmpOicq_uid",       "tmpOicqName",       "",         "",         "654999",   "icon_qq.png", false},
    {"weibo",  2, "weibo",      "weiboName",           "",        "7", "WEIBO_USERID",   "WEIBO_USERNAME",
     "tmpWeibo_uid",      "tmpWeiboName",      "15070908", "15070911", "79010447", "icon_weibo.png", false},
};
// clang-format on
constexpr const AccountKind& accountKind(std::string_view name) { return *std::ranges::find(accountKinds, name, &AccountKind::name); }

struct OutsideAccount {  // somebody who has signed in
    const AccountKind* kind = nullptr;
    std::string id, name, mail;
    std::string token;  // proves it to the server. Never kept in clear.
};

// Of the one that is linked to the game on this device.
std::string linkedId(const AccountKind& kind);
std::string linkedName(const AccountKind& kind);                                             // else its id; "": none is linked
void rememberLink(const AccountKind& kind, const std::string& id, const std::string& name);  // both empty: it is linked no more
bool hasLinkedAccount();
bool isMailConfirmed();  // of the e-mail address that leads there too
