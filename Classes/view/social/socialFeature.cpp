// How this feature plugs in: its pushes, sections of the init reply and windows.
#include "Ext/CCDevice.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/JsonConverters.h"
#include "controller/Features.h"
#include "controller/lua/luaHooks.h"
#include "controller/quests/QuestController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/FriendsController.h"
#include "controller/social/SocialController.h"
#include "controller/social/sharing.h"
#include "engine/base/find.h"
#include "records/core/gameHooks.h"
#include "records/data.h"
#include "records/payment/StoreInfo.h"
#include "records/social/notices.h"
#include "social.h"
#include "socialWindows.h"
#include "view/kit/kit.h"

constexpr PushRow socialPushes[] = {
    {"mine.call.push", [](Dictionary* params) { SocialController::onCall(*params); }},
    {"mine.help.push", [](Dictionary* params) { friendsMine().onHelped(*params); }},
    {"push.contact.accepted", [](Dictionary* params) { friends().onAccepted(*params); }},
    {"push.contact.apply", [](Dictionary* params) { friends().onApplied(*params); }},
    {"push.contact.delete", [](Dictionary* params) { friends().onDeleted(*params); }},
};

constexpr InitRow socialInit[] = {
    {45, "mine", [](Ref* section, Dictionary*) { friendsMine().parse(*CCCommonUtils::castDict(section)); }},
    {45, "", [](Ref*, Dictionary*) { friends().m_friendEnabled = CCCommonUtils::checkIsOpenByKey("contact_switch"); }},
};

constexpr NoticeRow socialNotices[] = {{notice::networkLiked, [](Ref*) { FBUtilies::likeEnded(g_nFBLikeResult); }}};

template <auto open> static PopupBaseView* openOfFriend() {
    for (auto& [uid, info] : friends().m_contactDict)
        if (friends().isMyFriend(uid)) return open(uid);
    return nullptr;
}

static constexpr WindowRow withFriends(const char* name, PopupBaseView* (*open)()) { return {name, open, "", 12, true}; }

// --- samples

static std::vector<OutsideFriend> samplePeople() {
    std::vector<OutsideFriend> people;
    for (int i = 0; i < 60; ++i) {
        const std::string id = fmt::format("fb{}", 70101 + i);
        people.push_back({id, i % 2 ? "Wanda Kowalski" : "Omar Ito", outsidePicture(id)});
    }
    return people;
}
static PopupBaseView* sampleReward() {
    const CCSafeObject<Dictionary> won = CCJSONConverter::sharedConverter()->dictionaryFrom(
        R"({"gold": {"add": "100", "multiple": 5}, "goods": {"itemId": "200200", "add": 1, "count": 3}})");
    return openMineReward(*won);
}
static PopupBaseView* sampleRequests() {
    return openFriendRequests({{"1", "fb70001", "Ada Moreno", "2026-12-24T18:00:00+0000"}, {"2", "fb70002", "Bruno Keller", "2026-12-26"}});
}

// Ada's account is linked, she is signed in, a friend helps her, and others have come into the game.
constexpr const char* kSignedIn =
    "signin Ada; open FacebookCollectView; tap m_loginBtn; wait 1; close; server mine help; server invitees 2";
static constexpr WindowRow signedIn(const char* name, PopupBaseView* (*open)()) { return {name, open, kSignedIn, 12, true}; }

constexpr WindowRow socialWindows[] = {
    {"BaoZangRewardView", sampleReward},
    signedIn("BaoZangView", openFriendsMine),
    {"BaoZangView.stranger", openFriendsMine},
    {"BranchInviteView", openShareLink},
    {"DeepLinkView", openInviteCodes},
    {"EvaluationView", openRatingPrompt},
    {"FBAppRequestFriendView", sampleRequests},
    signedIn("FBHelpRecordView", openMineRecords),
    {"FacebookCollectView", openMineEntry},
    {"FacebookInviteView", [] { return openFriendPicker(samplePeople(), kInvites); }},
    {"FacebookLikeView", openLikePrompt},
    signedIn("FacebookMineView", openMineWorkers),
    {"FiveStarTaskView", [] { return asDialog(makeRatingTask(false)); }},
    {"FiveStarTaskView.like", [] { return asDialog(makeRatingTask(true)); }},
    withFriends("FriendChangeDesView", openOfFriend<openFriendNote>),
    withFriends("FriendPopupView", openOfFriend<openFriendMenu>),
    withFriends("FriendsView", openFriends),
    {"InvitationMethodView", [] { return openInvitationMethods([] {}); }},
    {"InviteForGiftView", openInvitations},
    signedIn("InviteForPackageView", [] { return openInviteForPackage("9140"); }),
    {"InviteRewardInfoView", openInviteRewardTable},
    {"InviteWarningView", [] { return openInviteWarning(nullptr, nullptr); }},
    {"ShareView", openShareReward},
    {"SocialPopUpView", openSocialPages},
};

// --- what others ask

void askForRating(int mainLevel) {  // behind what is open: a new level has its own news
    // Also when only the reward still waits.
    const auto isListed = [](const char* id) {
        const QuestInfo* quest = objectIn(quests().currentQuests, id);
        return quest && quest->state != QuestInfo::kTaken;
    };
    const bool rates = mainLevel > 3 && !data().rateTaskRewarded && isListed("2900101"),
               likes = mainLevel > 2 && !data().likeTaskRewarded && isListed("2900102");
    if (!data().scoreSwitch || (!rates && !likes)) return;
    PopupBaseView* task = makeRatingTask(!rates);
    if (popups().pushPop(task, isInTutorial())) openDialog(task);
}

constexpr LogoutRow socialLogout[] = {{50, sharing::forgetLink}};

void registerSocial() {
    features::add(socialPushes);
    features::add(socialInit);
    features::add(socialNotices);
    features::add(socialWindows);
    features::add(socialLogout);
    gameHooks().makeRatingView = makeRatingTask;
    luaHooks().openInviteForPackage = [](GoldExchangeItem& offer) {
        const std::string id = offer.id;
        // A panel would lie beneath the store's dialogs.
        closeAllWindows();
        openInviteForPackage(id);
    };
}
