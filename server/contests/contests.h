#pragma once
// What the sources of this folder share. A contest is a timed event (server/events/calendar.h) that counts deeds. It has one stage, or one
// a day; each has rankings of its own. A lord's points in a stage are a record, so that a deed costs the same however many take part. Which
// deeds count, the targets and what they win are tables of data/config/features/contests.txt; a target is a share of what a day of three
// visits yields. Rankings are worked out when they are asked for.
#include "records/contests/ScoreKind.h"
#include "server/alliance/alliance.h"
#include "server/events/calendar.h"
#include "server/rewards.h"
#include "server/store.h"
#include "server/wire.h"

namespace server::contests {

struct Contest {
    const char* event;
    ScoreKind lords, alliances;  // 0: it has no such ranking
    bool isBetweenStates;
    const char *crates, *allianceCrates;  // what the targets win: "of" in the group reward_list
    const char *places, *alliancePlaces;  // likewise
};
constexpr const char *kStagedContest = "57000", *kStatesContest = "57014", *kMerger = "57023", *kMergedContest = "57024";
constexpr ScoreKind kNoScore{};
constexpr Contest all[] = {
    {kStagedContest, kNoScore, kNoScore, false, "crate.lords", nullptr, "place.stage", nullptr},
    {"57012", kPersonalScore, kNoScore, false, "crate.lords", nullptr, "place.lords", nullptr},
    {"57013", kNoScore, kAllianceScore, false, nullptr, "crate.alliances", nullptr, "place.alliances"},
    {kStatesContest, kKingdomScore, kKingdomAllianceScore, true, "crate.lords", "crate.alliances", "place.states", "place.alliances"},
    {kMergedContest, kMergedScore, kMergedAllianceScore, true, "crate.merged", "crate.merged", "place.states", "place.alliances"},
};
const Contest* contestOf(std::string_view event);  // also by the id of a stage; null: it is none
inline bool ranksLords(const Contest& contest) { return contest.places; }

struct Stage {
    int number = 0;  // counts on over all rounds of the contest
    int phase = 0;   // of this round
    double start = 0, end = 0;
    bool isRunning = false;
    void fields(auto& field) {
        field("number", number);
        field("phase", phase);
        field("start", start);
        field("end", end);
        field("isRunning", isRunning);
    }
};
const Stage* runningStage(const Contest& contest);  // null: it doesn't run
Stage stageOf(const Contest& contest);              // else the next one; without an end there is none
const Dictionary& recordOf(const Contest& contest, int phase);
int phasesOf(const Contest& contest);

// --- points

struct LordScore {
    long long points = 0;
    double since = 0;  // of equal scores the earlier one stands higher
    int level = 0;     // of his headquarters when the stage began
    int paid = 0;      // crates
    int paidOfAlliances = 0;
    long long given = 0;                 // of the points: by his leaders
    std::map<int, long long> forStates;  // what he earned while he lived there; only where States compete
    void fields(auto& field) {
        field("points", points);
        field("since", since);
        field("level", level);
        field("paid", paid);
        field("paidOfAlliances", paidOfAlliances);
        field("given", given);
        field("forStates", forStates);
    }
};
struct Gift {
    Id lord;
    int points = 0;
    double time = 0;
    void fields(auto& field) {
        field("lord", lord);
        field("points", points);
        field("time", time);
    }
};
struct AllianceScore {
    std::map<Id, long long> members;  // also of those who have left it since
    double since = 0;
    double expected = 0;  // of its members when the first of them scored
    std::vector<Gift> gifts;
    void fields(auto& field) {
        field("members", members);
        field("since", since);
        field("expected", expected);
        field("gifts", gifts);
    }
};
LordScore scoreOf(const Contest& contest, const Stage& stage, const Player& lord);  // with what a sample lord is thought to have done
AllianceScore scoreOf(const Contest& contest, const Stage& stage, const Alliance& alliance);
long long sumOf(const AllianceScore& score);
long long poolOf(const AllianceScore& score);  // what its leader may still give
std::vector<long long> targetsOf(const Contest& contest, int phase, int level);
std::vector<long long> targetsOf(const Contest& contest, const Stage& stage, const Alliance& alliance);
void addPoints(const Contest& contest, Player& lord, long long points);                       // that he has earned
void givePoints(const Contest& contest, const Alliance& alliance, Player& lord, int points);  // from its pool
void payLastCrates(const Contest& contest, const Stage& stage);                               // before its end
void sendPrize(const Id& uid, const Contest& contest, const char* text, const std::vector<std::string>& arguments, const Rewards& rewards);

// --- places and prizes

template <class T> struct Placed {
    T* who;
    long long points;
    double since;
};
constexpr int kAllStates = 0;
enum class Over { stage, wholeContest };
std::vector<Placed<const Player>> rankLords(const Contest& contest, const Stage& stage, int kingdom, Over over = Over::stage);
std::vector<Placed<const Alliance>> rankAlliances(const Contest& contest, const Stage& stage, int kingdom);
int rankingOf(const Contest& contest, Player& lord);  // whose rankings he sees: a State's number, or `kAllStates`
std::vector<std::pair<long long, int>> rankStates(const Contest& contest, const Stage& stage);  // points and number, the best first
std::vector<const Dictionary*> prizes(const char* of);                                          // in their order

struct PastRanking {
    double end = 0;
    int round = 0;
    CCSafeObject<Array> lords, alliances, states;
    void fields(auto& field) {
        field("end", end);
        field("round", round);
        field("lords", lords);
        field("alliances", alliances);
        field("states", states);
    }
};
struct PastRankings {
    std::vector<PastRanking> all;  // the newest first
    void fields(auto& field) { field("all", all); }
};
constexpr Kind<PastRankings> kPastRankings{"contestPast"};
Id pastIdOf(std::string_view contest, int kingdom);
constexpr const char* kWholeContest = "57000.all";  // of the staged one, beside its rounds

Dictionary* stateWire(int state, long long points);

void endStage(const Contest& contest, bool isLast);  // pays and keeps the result
void tellStage(const Contest& contest, const Stage& stage);
Dictionary* phaseWire(const Stage& stage, bool withPrizes);

void forgetScores(const Contest& contest, const Stage& stage);
void addPointRules(Rules& rules);
void addContestRequests(Rules& rules);

}  // namespace server::contests
