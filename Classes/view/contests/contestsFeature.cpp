// How this feature plugs in: its pushes, its places on the HUD, and its windows.
#include "Ext/CCSafeNotificationCenter.h"
#include "contestKit.h"
#include "controller/Features.h"
#include "controller/world/WorldController.h"
#include "records/alliance/AllianceRecords.h"
#include "records/contests/notices.h"
#include "records/data.h"
#include "view/hud/hudIcons.h"

static void takeStage(Dictionary* push) { events().addActivity(*push); }
static void takeScore(Dictionary* push) { scores().pushSingleScoreValue(*push); }
static void takePhase(Dictionary* push) {
    events().current.parse(push->getDictionary("scoreAct"));
    postNotification(notice::contestPointsChanged);
}
static void takeWorldEvent(Dictionary* push) { world().updateWorldActivityTime(*push); }

constexpr PushRow contestPushes[] = {
    {"act.score.gcm", takeStage},
    {"push.act.score.obtain", takeScore},
    {"push.act.time", takeWorldEvent},
    {"push.score.update", takePhase},
};

void refreshContest(ActivityEventObj& event) {
    event.scoreRefreshed = true;
    scores().clearSingleActivityData(event.type);
    scores().getSingleScoreData(event.activityid)->silently()->sendAndRelease();
}

// --- windows, with all contests running

constexpr const char* kAllRun =
    "server event 57000 start; server event 57012 start; server event 57013 start; server event 57014 start; server event 57023 start; "
    "server event 57024 start; server score 57000 2400; server score 57012 2400; server score 57013 12000; server score 57014 2400; "
    "server score 57024 5000; login";

static PopupBaseView* openNamed(const char* id, PopupBaseView* (*open)(ActivityEventObj&)) {
    ActivityEventObj* event = events().getActObj(id);
    return event ? open(*event) : nullptr;
}
static PopupBaseView* openSampleWait() {
    const CCSafeObject<ActivityEventObj> event = ActivityEventObj::create();
    Dictionary* entry = Dictionary::create();
    entry->set("id", "57014");
    event->parse(entry);
    event->startTime = int(data().getWorldTime()) + 7800;
    return openContestWait(*event);
}
static PopupBaseView* openSampleShare() {
    const CCSafeObject<AllianceInfoMember> member = AllianceInfoMember::create(*Dictionary::create());
    member->uid = player().uid;
    member->name = "Marguerite";
    member->abbr = "ASH";
    return openScoreShare(*member);
}
static PopupBaseView* openSampleGifts() {
    if (CommandBase* gift = scoreSharing().give(player().uid, 100)) gift->silently()->sendAndRelease();
    return openScoreGifts();
}
static constexpr WindowRow row(const char* name, PopupBaseView* (*open)()) { return {name, open, kAllRun, 12, true}; }

constexpr WindowRow contestWindows[] = {
    row("ActivityBeginView", openStagedContest),
    row("ActivityHistoryView", [] { return openPastRankings(kPastRounds); }),
    row("ActivityHistoryView.contests", [] { return openPastRankings(kPastContests); }),
    row("ActivityRewardView", [] { return openRankTiers(events().current.rankReward, kStageTiers, "37"); }),
    row("AllianceScoreActiveView", [] { return openNamed("57013", openContestPage); }),
    row("CountryActiveView", openStatesContest),
    row("CountryScoreActiveView", [] { return openNamed("57014", openContestPage); }),
    row("DistributionScoreView", openSampleShare),
    row("MergePopupView", [] { return openMerger(); }),
    row("MergePopupView.leader", [] { return openMerger(1); }),
    row("MergePopupView.shop", [] { return openMerger(2); }),
    row("MergeScoreActivityView", [] { return openNamed("57024", openContestPage); }),
    row("ScoreTableView", [] { return openNamed("57012", openContestTabs); }),
    row("SingleScoreActiveAllotPopUpView", openSampleGifts),
    row("SingleScoreActiveView", [] { return openNamed("57012", openContestPage); }),
    row("SingleScoreAttenuationPopUp", openShrinkingPoints),
    row("SingleScoreHistoryRankView", [] { return openScoreHistory(kPastPlayers); }),
    row("SingleScoreHistoryRankView.alliances", [] { return openScoreHistory(kPastAlliances); }),
    row("SingleScoreHistoryRankView.members", [] { return openScoreHistory(kAllianceMembers); }),
    row("SingleScoreHistoryRankView.states", [] { return openScoreHistory(kPastStatePlayers); }),
    row("SingleScoreRankView", [] { return openScoreRanking(kPersonalScore); }),
    row("SingleScoreRankView.alliances", [] { return openScoreRanking(kKingdomAllianceScore); }),
    row("SingleScoreRwdPopView", openCrateSample),
    row("SingleScoreWaiteView", openSampleWait),
};

void registerContests() {
    addHudIcon(hudIconType::kWarOfStates,
               {.make = makeStatesContestIcon, .tap = [] { openStatesContest(); }, .isListed = [] { return false; }});
    features::add(contestPushes);
    features::add(contestWindows);
}
