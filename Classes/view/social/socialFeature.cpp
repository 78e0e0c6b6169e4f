// How this feature plugs in: its pushes, sections of the init reply and windows.
#include "Ext/utils/configUtils.h"
#include "controller/Features.h"
#include "controller/net/PushBase.h"
#include "controller/social/FriendsController.h"
#include "social.h"
#include "view/kit/kit.h"

constexpr PushRow socialPushes[] = {
    {"push.contact.accepted", withParams<[](Dictionary* params) { friends().onAccepted(*params); }>},
    {"push.contact.apply", withParams<[](Dictionary* params) { friends().onApplied(*params); }>},
    {"push.contact.delete", withParams<[](Dictionary* params) { friends().onDeleted(*params); }>},
};

constexpr InitRow socialInit[] = {
    {45, "", [](Ref*, Dictionary*) { friends().m_friendEnabled = CCCommonUtils::checkIsOpenByKey("contact_switch"); }},
};

template <auto open> static PopupBaseView* openOfFriend() {
    for (auto& [uid, info] : friends().m_contactDict)
        if (friends().isMyFriend(uid)) return open(uid);
    return nullptr;
}

static constexpr WindowRow withFriends(const char* name, PopupBaseView* (*open)()) { return {name, open, "", 12, true}; }

constexpr WindowRow socialWindows[] = {
    withFriends("FriendChangeDesView", openOfFriend<openFriendNote>),
    withFriends("FriendPopupView", openOfFriend<openFriendMenu>),
    withFriends("FriendsView", openFriends),
};

void registerSocial() {
    features::add(socialPushes);
    features::add(socialInit);
    features::add(socialWindows);
}
