// The server's news of the player's alliance, as far as they change its record.
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/Features.h"
#include "controller/net/PushBase.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceInfo.h"
#include "records/fillRecord.h"

static PlayerInfo& player() { return *GlobalData::shared()->playerInfo; }
static AllianceInfo& alliance() { return *player().allianceInfo; }

constexpr const char *kDaily = "activity_daily_progress_refresh_data", *kBadge = "msg_alliance_help_num_change";

static void onUpdate(Dictionary* params) {
    if (const Dictionary* news = params->getDictionary("alliance")) alliance().updateAllianceInfo(*news);
}

static void onNewLeader(Dictionary* params) {
    using A = AllianceInfo;
    // clang-format off
    static constexpr Field<A> fields[] = {
        {"curMember", &A::curMember},        {"learderName", &A::leaderName}, {"learderPic", &A::leaderPic},
        {"learderPicVer", &A::leaderPicVer}, {"learderUid", &A::leaderUid},
    };
    // clang-format on
    constexpr int kLeader = 5;
    const Dictionary* news = params->getDictionary("alliance");
    if (!news) return;
    fillRecord(alliance(), fields, *news);
    if (news->getString("learderUid") == player().uid) alliance().rank = kLeader;
}

static void onApplication(Dictionary* params) {
    constexpr int kOfficer = 4;  // lower ranks see no applications
    if (!params->has("u")) return;
    alliance().applyCount = (alliance().rank >= kOfficer ? alliance().applyCount : 0) + (params->getInt("add", 1) > 0 ? 1 : -1);
    postNotification("msg_alliance_apply_change");
}

static void onCallForHelp(Dictionary* params) {
    if (player().isInAlliance() && params->getString("senderId") != player().uid) {
        ++alliance().helpCount;
        postNotification(kBadge);
    }
    postNotification("msg_alliance_new_help", params);
}

static void onSignIn(Dictionary* params) {
    alliance().allianceWageNum = params->getInt("allianceWageNum");
    storeValue(alliance().signCount, params->objectForKey("signNum"));
    postNotification(kDaily);
}

static void onActivity(Dictionary* params) {
    alliance().allianceActiveRewardNum = params->getInt("allianceActiveRewardNum");
    postNotification(kBadge);
}

static void onMissions(Dictionary* params) {
    alliance().allianceActiveGroupMissionNum = params->getInt("allianceActiveGroupMissionNum");
    postNotification(kDaily);
}

static void onOwnContribution(Dictionary* params) {
    alliance().allianceCurrentContribution = params->getInt("allianceCurrentContribution");
    alliance().allianceContributionRewardNum = params->getInt("allianceContributionRewardNum");
    for (const char* name : {kDaily, kBadge, "msg_updata_changed_donate_infor_bar"}) postNotification(name);
}

static void onContributors(Dictionary* params) {
    alliance().allianceContributionNum = params->getInt("allianceContributionNum");
    postNotification(kDaily);
}

static void onRallies(Dictionary* params) {
    if (params->getInt("t", -1) != 0) return;
    alliance().militaryNum = params->getInt("n");
    postNotification("msg_change_alliance_military_num");
}

constexpr PushRow pushes[] = {
    {"al.point.push", withParams<[](Dictionary* params) { storeValue(alliance().alliancePoint, params->objectForKey("alliancePoint")); }>},
    {"player.rank", withParams<[](Dictionary* params) { storeValue(alliance().rank, params->objectForKey("rank")); }>},
    {"push.al.active", withParams<onActivity>},
    {"push.al.active.mission", withParams<onMissions>},
    {"push.al.apply", withParams<onApplication>},
    {"push.al.contribution.cur", withParams<onOwnContribution>},
    {"push.al.contribution.num", withParams<onContributors>},
    {"push.al.fight.bulletin", [](Dictionary*) {}},
    {"push.al.help.new", withParams<onCallForHelp>},
    {"push.al.leader.trans", withParams<onNewLeader>},
    {"push.al.sign", withParams<onSignIn>},
    {"push.al.update", withParams<onUpdate>},
    {"push.alliance.march.spd", withParams<[](Dictionary* params) { postNotification("msg_change_alliance_team_arrive_time", params); }>},
    {"push.alliance.num", withParams<onRallies>},
};

void registerAlliancePushes() { features::add(pushes); }
