#pragma once
// The contests' windows, as other features open them. Each answers its window; null: there is nothing to show.
#include "engine/base/values.h"
#include "records/contests/ScoreKind.h"
#include "records/core/Reward.h"

class ActivityEventObj;
class AllianceInfoMember;
class PopupBaseView;

bool isContest(const ActivityEventObj& event);            // of players, alliances, States, or States that are merged
PopupBaseView* openContest(ActivityEventObj& event);      // what a tap on it in a list opens: see the next three
PopupBaseView* openContestPage(ActivityEventObj& event);  // where it runs; the lobby, for who needs an alliance for it
PopupBaseView* openContestWait(ActivityEventObj& event);  // before it begins
PopupBaseView* openContestTabs(ActivityEventObj& event);  // the same page, with tabs that lead to the others

void showContestNotice(ActivityEventObj* event, int seconds);  // on the HUD, for so long: it begins or ends soon
void refreshContest(ActivityEventObj& event);                  // it has ended: its next stage may be known by now

PopupBaseView* openScoreShare(const AllianceInfoMember& member);  // the alliance's leader gives him points

PopupBaseView* openScoreRanking(ScoreKind kind);  // what the places of the running contest win

PopupBaseView* openStagedContest();
PopupBaseView* openMerger(int page = 0);  // 0 what it is, 1 who leads, 2 the shop
PopupBaseView* openStatesContest();       // the two States, and the gifts on sale for their contest

// Past rankings: of the staged contest's rounds, of whole contests, of alliances and of players in a siege.
enum PastKind { kPastRounds, kPastContests, kPastSiegeAlliances, kPastSiegePlayers };
PopupBaseView* openPastRankings(PastKind kind);
// What each place wins: an entry of `tiers` a place, with its "reward". The rank as it is shown; "": it isn't.
enum TierKind { kStageTiers, kTotalTiers, kSiegeAllianceTiers, kSiegePlayerTiers };
PopupBaseView* openRankTiers(const Array* tiers, TierKind kind, const std::string& rank = "");
