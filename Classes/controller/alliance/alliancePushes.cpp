// The server's news of the player's alliance.
#include "AllianceManager.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "controller/Features.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/queue/QueueController.h"
#include "controller/social/sharing.h"
#include "engine/base/find.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/allianceevents/AllianceExchangeInfo.h"
#include "records/allianceevents/notices.h"
#include "records/alliancewar/notices.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"
#include "records/queue/queueTypes.h"

static AllianceInfo& alliance() { return *player().allianceInfo; }

static void onUpdate(Dictionary* params) {
    if (const Dictionary* news = params->getDictionary("alliance")) alliance().updateAllianceInfo(*news);
    postNotification(notice::allianceChanged);
}

static void onAccepted(Dictionary* params) {
    if (!joinedAlliance(params->getDictionary("alliance"), *params)) return;
    postNotification(notice::allianceGuideBegins);
    YesNoDialog::showAllianceConfirm(lang("115024", alliance().name), lang("confirm").c_str());
    if (const Dictionary* signIns = params->getDictionary("userforal")) {
        player().thisMonthSignDays = signIns->getString("thismonthsigndays");
        player().currentDay = signIns->getInt("currentday");
        player().alSignRewardLog = signIns->getString("alsignrewardlog");
    }
    AppLibHelper::googleRemarketingReporter("joinAlliance", "");
    sharing::tellStory("join_alliance", {alliance().name});
}

static void onEnded(const char* why) {
    leftAlliance();
    // Windows of an alliance that he has left are of no use: there is no way past the button that closes them.
    YesNoDialog::open({.text = lang(why), .closesAll = true, .afterChat = true, .mustAnswer = true});
}

static void thankHelper(const Dictionary& help) {
    using namespace CCCommonUtils;
    const std::string helper = help.getString("helpName"), pic = help.getString("pic"), icon = pic.empty() ? "" : pic + ".png";
    const std::string photo = help.getInt("picVer") > 0 ? getCustomPicUrl(help.getString("uid"), help.getInt("picVer")) : "";
    const int type = help.getInt("type"), healed = help.getInt("random");
    const auto thank = [&](const std::string& text) { flyHint(icon, "", text, 1, 3, 0, photo); };
    if (helper.empty()) return;
    if (type == queueTypes::kHealing)
        flyHintNew(icon, helper, lang("77770160", healed, written::count(healed * (help.getLong("reduceSec") / 1000))), 5, 0, photo);
    else if (type == queueTypes::kBuilding) thank(lang("115094", helper, help.getInt("level"), getNameById(help.getString("itemId"))));
    else if (type == queueTypes::kResearch || type == queueTypes::kForging)
        thank(lang("115092", helper, getNameById(help.getString("itemId"))));
}

static void shortenHelpedQueue(const Dictionary& help) {
    for (auto& [id, queue] : queueState().queueMap) {
        if (queue.uuid != help.getString("queueId")) continue;
        const int key = std::atoi(queue.key.c_str());
        const double end = data().changeTime(double(help.getLong("updateTime") / 1000));
        queue.helpReduceTime = double(help.getLong("reduceSec") / 1000);
        queues().moveEnd(queue, end, QueueController::secondsForFree(queue));
        for (const char* name : {notice::helpGiven, notice::checkTime, notice::helpReceived}) postNotification(name, Integer::create(key));
        postNotification(notice::queueTimeChanged);
        return;
    }
}

static void onHelp(Dictionary* params) {
    if (params->getString("senderId") == player().uid) {
        thankHelper(*params);
        shortenHelpedQueue(*params);
    } else if (params->getInt("nowCount") >= params->getInt("maxCount")) alliances().setHelpCount(alliance().helpCount - 1);
    postNotification(notice::helpProgress, params);
}

static void onEvent(Dictionary* params) {
    alliances().updateAllianceEventInfo(*params);
    postNotification(notice::allianceEvent);
}

static void onGroupPurchase(Dictionary* params) {
    allianceExchangeInfo().others.push_back(PurchaseInfo::from(*params));
    postNotification(notice::groupPurchaseChanged);
}

static void onShopStock(Dictionary* params) {
    if (params->getString("allianceId") != alliance().uid) return;
    allianceState().shopStock[params->getInt("goodsId")] = params->getInt("num");
    alliance().alliancePoint = params->getInt("alliancePoint");
    postNotification(notice::allianceShopCame);
}

static void onPoints(Dictionary* params) {
    storeValue(alliance().alliancePoint, params->objectForKey("alliancePoint"));
    postNotification(notice::allianceShopCame);
}

static void onScience(Dictionary* params) {
    const auto science = allianceState().sciences.find(params->getInt("scienceId"));
    if (science == allianceState().sciences.end()) return;
    science->second.UpdatePushInfo(*params);
    allianceState().sumScienceEffects();
    postNotification(notice::allianceScienceChanged, Integer::create(science->first));
}

static void onNewLeader(Dictionary* params) {
    using A = AllianceInfo;
    static constexpr Field<A> fields[] = {
        {"curMember", &A::curMember},
        {"learderName", &A::leaderName},
        {"learderPic", &A::leaderPic},
        {"learderPicVer", &A::leaderPicVer},
        {"learderUid", &A::leaderUid},
    };
    const Dictionary* news = params->getDictionary("alliance");
    if (!news) return;
    fillRecord(alliance(), fields, *news);
    if (news->getString("learderUid") == player().uid) alliance().rank = kLeaderRank;
}

static void onApplication(Dictionary* params) {
    if (!params->has("u")) return;
    const bool isNew = params->getInt("add", 1) > 0;
    alliance().setApplyCount(alliance().getApplyCount() + (isNew ? 1 : -1));
    if (!isNew) settleApplicationMails(params->getString("u"));
    postNotification(notice::applicationsChanged);
}

// The player's own, at an alliance that has refused him or is no more.
static void onRefused(Dictionary* params) {
    const std::string uid = params->getString("allianceId");
    if (AllianceInfo* listed = objectIn(alliances().searchedAlliances, uid)) listed->applied = false;
    postNotification(notice::applicationRefused, String::create(uid));
}

static void onCallForHelp(Dictionary* params) {
    if (params->getString("senderId") != player().uid) alliances().setHelpCount(alliance().helpCount + 1);
    postNotification(notice::helpAsked, params);
}

static void onSignIn(Dictionary* params) {
    alliance().allianceWageNum = params->getInt("allianceWageNum");
    storeValue(alliance().signCount, params->objectForKey("signNum"));
    storeValue(player().alSignRewardLog, params->objectForKey("alsignrewardlog"));
    postNotification(notice::allianceDutiesChanged);
}

static void onActivity(Dictionary* params) {
    alliance().allianceActiveRewardNum = params->getInt("allianceActiveRewardNum");
    postNotification(notice::allianceBadges);
}

static void onMissions(Dictionary* params) {
    alliance().allianceActiveGroupMissionNum = params->getInt("allianceActiveGroupMissionNum");
    postNotification(notice::allianceDutiesChanged);
}

static void onOwnContribution(Dictionary* params) {
    alliance().allianceCurrentContribution = params->getInt("allianceCurrentContribution");
    alliance().allianceContributionRewardNum = params->getInt("allianceContributionRewardNum");
    storeValue(alliance().greenState, params->objectForKey("greenState"));
    for (const char* name : {notice::allianceDutiesChanged, notice::allianceBadges, notice::donationsChanged}) postNotification(name);
}

static void onContributors(Dictionary* params) {
    alliance().allianceContributionNum = params->getInt("allianceContributionNum");
    postNotification(notice::allianceDutiesChanged);
}

static void onRallies(Dictionary* params) {
    if (params->getInt("t", -1) != 0) return;
    alliance().militaryNum = params->getInt("n");
    postNotification(notice::alliedMarchesChanged);
    postNotification(notice::alliedMarchesTold);
}

constexpr PushRow pushes[] = {
    {"al.point.push", onPoints},
    {"al.shop.update", onShopStock},
    {"player.rank", [](Dictionary* params) { storeValue(alliance().rank, params->objectForKey("rank")); }},
    {"push.al.active", onActivity},
    {"push.al.active.mission", onMissions},
    {"push.al.apply", onApplication},
    {"push.al.contribution.cur", onOwnContribution},
    {"push.al.contribution.num", onContributors},
    {"push.al.dismiss", [] { onEnded("115097"); }},
    {"push.al.event", onEvent},
    {"push.al.fight.bulletin", [] {}},
    {"push.al.group.purchase", onGroupPurchase},
    {"push.al.help.new", onCallForHelp},
    {"push.al.help.update", onHelp},
    {"push.al.join", onAccepted},
    {"push.al.leader.trans", onNewLeader},
    {"push.al.leave", [] { onEnded("115098"); }},
    {"push.al.refuse", onRefused},
    {"push.al.science", onScience},
    {"push.al.sign", onSignIn},
    {"push.al.update", onUpdate},
    {"push.alliance.march.spd", [](Dictionary* params) { postNotification(notice::rallyTimeChanged, params); }},
    {"push.alliance.num", onRallies},
};

void registerAlliancePushes() { features::add(pushes); }
