// The stages of contests: how they follow each other, who stands where, and what that pays.
#include "Ext/utils/written.h"
#include "contests.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "server/allianceservices/allianceservices.h"
#include "server/city/city.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server::contests {

constexpr Kind<Stage> kStages{"contestStage"};  // by event: the one that runs, or ran last
constexpr const char* kStageEvent = "contest.stage";
constexpr double kDay = 86400;
constexpr size_t kPaidPlaces = 100, kResultsKept = 5;

const Contest* contestOf(std::string_view event) { return firstWith(all, event.substr(0, event.find('.')), &Contest::event); }

const Stage* runningStage(const Contest& contest) {
    const Stage* stage = read(kStages, contest.event);
    return stage && stage->isRunning ? stage : nullptr;
}

Stage stageOf(const Contest& contest) {
    if (const Stage* running = runningStage(contest)) return *running;
    const Stage* last = read(kStages, contest.event);
    const EventRun next = nextRun(contest.event);
    return {.number = (last ? last->number : 0) + 1, .start = next.start, .end = next.end};
}

const Dictionary& recordOf(const Contest& contest, int phase) {
    return *configRecord(fmt::format("contest_{}_{}", contest.event, phase + 1));
}

int phasesOf(const Contest& contest) {
    int count = 0;
    while (recordOf(contest, count).count()) ++count;
    return count;
}

// --- rankings

template <class T> static void sortPlaces(std::vector<Placed<T>>& all) {
    std::erase_if(all, [](auto& each) { return each.points <= 0; });
    std::ranges::sort(all, [](auto& one, auto& other) {
        if (one.points != other.points) return one.points > other.points;
        return one.since != other.since ? one.since < other.since : one.who->uid < other.who->uid;
    });
}

int rankingOf(const Contest& contest, Player& lord) { return contest.isBetweenStates ? kAllStates : homeKingdomOf(lord); }

// The stages of this round that are over count whole.
static std::vector<Stage> stagesUpTo(const Stage& stage) {
    std::vector<Stage> stages{stage};
    for (int phase = stage.phase - 1; phase >= 0; --phase)
        stages.push_back({.number = stage.number - (stage.phase - phase), .phase = phase, .start = 0, .end = 1});
    return stages;
}

std::vector<Placed<const Player>> rankLords(const Contest& contest, const Stage& stage, int kingdom, Over over) {
    const std::vector<Stage> stages = over == Over::stage ? std::vector{stage} : stagesUpTo(stage);
    std::vector<Placed<const Player>> places;
    for (const Player* lord : lookAtAll()) {
        if (kingdom != kAllStates && homeKingdomOf(*lord) != kingdom) continue;
        Placed<const Player> place{lord, 0, 0};
        for (const Stage& each : stages) {
            const LordScore score = scoreOf(contest, each, *lord);
            place.points += score.points;
            if (score.points > 0) place.since = std::max(place.since, score.since);
        }
        places.push_back(place);
    }
    sortPlaces(places);
    return places;
}

std::vector<Placed<const Alliance>> rankAlliances(const Contest& contest, const Stage& stage, int kingdom) {
    std::vector<Placed<const Alliance>> places;
    for (const Alliance* alliance : alliancesOf(kingdom)) {
        const AllianceScore score = scoreOf(contest, stage, *alliance);
        places.push_back({alliance, sumOf(score), score.since});
    }
    sortPlaces(places);
    return places;
}

std::vector<std::pair<long long, int>> rankStates(const Contest& contest, const Stage& stage) {
    std::vector<std::pair<long long, int>> states{{0, kFirstKingdom}, {0, kSecondKingdom}};
    for (const Placed<const Player>& place : rankLords(contest, stage, kAllStates)) {
        // What his leader gave him, his alliance had earned before. What he earned stays with the State that was his then.
        const LordScore score = scoreOf(contest, stage, *place.who);
        long long rest = score.points - score.given;
        for (auto [state, earned] : score.forStates) rest -= earned;
        for (auto& [points, id] : states) points += valueIn(score.forStates, id) + (id == homeKingdomOf(*place.who) ? rest : 0);
    }
    std::ranges::stable_sort(states, std::greater(), [](auto& state) { return state.first; });
    return states;
}

// --- prizes

std::vector<const Dictionary*> prizes(const char* of) {
    std::vector<const Dictionary*> rows;
    for (auto& [id, entry] : *configGroup("reward_list"))
        if (const auto* row = static_cast<Dictionary*>(entry); row->getString("of") == of) rows.push_back(row);
    std::ranges::sort(rows, {}, [](const Dictionary* row) { return row->getInt("last"); });
    return rows;
}

static const Dictionary* prizeOf(const std::vector<const Dictionary*>& prizes, size_t place) {  // from 1; null: it wins nothing
    for (const Dictionary* prize : prizes)
        if (int(place) <= prize->getInt("last")) return prize;
    return nullptr;
}

void sendPrize(const Id& uid, const Contest& contest, const char* text, const std::vector<std::string>& arguments, const Rewards& rewards) {
    sendMail(
        uid,
        {.title = configRecord(contest.event)->getString("name"), .contents = mailText(text, arguments), .reward = mailRewardText(rewards)},
        turnTime());
}

// All places that the end of a stage brings a lord come in one mail: his own, his alliance's, and that over the whole contest.
struct Places {
    size_t own = 0, ofAlliance = 0, ofWhole = 0;
};

static void payPlaces(const Contest& contest, const Stage& stage, const std::map<Id, Places>& lords) {
    const int stages = phasesOf(contest);
    for (auto& [uid, places] : lords) {
        if (lookAt(uid)->isNeighbour()) continue;  // nobody reads their mails
        std::vector<std::string> ranks;
        Rewards rewards;
        for (auto [place, of] :
             {std::pair(places.own, contest.places), {places.ofAlliance, contest.alliancePlaces}, {places.ofWhole, "place.total"}})
            if (const Dictionary* prize = place ? prizeOf(prizes(of), place) : nullptr) {
                ranks.push_back(written::count(place));
                for (const Reward& reward : parseRewards(prize->getString("rewards"))) rewards.push_back(reward);
            }
        if (rewards.empty()) continue;
        if (stages > 1 && !places.ofWhole) {
            sendPrize(uid, contest, "contest_stage_mail", {written::count(stage.phase + 1), written::count(stages), ranks[0]}, rewards);
            continue;
        }
        const char* text = places.ofWhole     ? ranks.size() > 1 ? "contest_last_places_mail" : "contest_total_mail"
                           : ranks.size() > 1 ? "contest_places_mail"
                           : places.own       ? "contest_place_mail"
                                              : "contest_alliance_mail";
        sendPrize(uid, contest, text, ranks, rewards);
    }
}

// --- results

Id pastIdOf(std::string_view contest, int kingdom) { return fmt::format("{}/{}", contest, kingdom); }

static std::string prizeIdOf(const std::vector<const Dictionary*>& prizes, size_t place) {
    const Dictionary* prize = prizeOf(prizes, place);
    return prize ? prize->getString("id") : "0";
}

static Array* listLords(const std::vector<Placed<const Player>>& places, const char* prizesOf) {
    Array* list = Array::create();
    const auto prizeRows = prizes(prizesOf);
    for (size_t i = 0; i < std::min(places.size(), kPaidPlaces); ++i) {
        const Player& lord = *places[i].who;
        const Dictionary& user = lord.section("user");
        const Alliance* alliance = allianceOf(lord);
        list->addObject(wireOf({{"uid", lord.uid},
                                {"name", lord.name()},
                                {"abbr", alliance ? alliance->tag : ""},
                                {"pic", user.getString("pic")},
                                {"picVer", user.getInt("picVer")},
                                {"server", homeKingdomOf(lord)},
                                {"rank", i + 1},
                                {"score", places[i].points},
                                {"rewardId", prizeIdOf(prizeRows, i + 1)}}));
    }
    return list;
}
static Array* listAlliances(const std::vector<Placed<const Alliance>>& places, const char* prizesOf) {
    Array* list = Array::create();
    const auto prizeRows = prizes(prizesOf);
    for (size_t i = 0; i < std::min(places.size(), kPaidPlaces); ++i) {
        const Alliance& alliance = *places[i].who;
        list->addObject(wireOf({{"allianceId", alliance.uid},
                                {"name", alliance.name},
                                {"abbr", alliance.tag},
                                {"icon", alliance.flag},
                                {"server", alliance.kingdom},
                                {"rank", i + 1},
                                {"score", places[i].points},
                                {"rewardId", prizeIdOf(prizeRows, i + 1)}}));
    }
    return list;
}
static std::vector<int> rankingsOf(const Contest& contest) {
    return contest.isBetweenStates ? std::vector{kAllStates} : std::vector{kFirstKingdom, kSecondKingdom};
}

static void keepResult(const Id& id, PastRanking result) {
    std::vector<PastRanking>& past = edit(kPastRankings, id).all;
    past.insert(past.begin(), std::move(result));
    if (past.size() > kResultsKept) past.resize(kResultsKept);
}

// Who takes part in one ranking, in their order. It takes a look at each lord and all that he has earned.
struct Ranked {
    Ranked(const Contest& contest, const Stage& stage, int ranking) {
        if (ranksLords(contest)) lords = rankLords(contest, stage, ranking);
        if (contest.alliances) alliances = rankAlliances(contest, stage, ranking);
    }
    std::vector<Placed<const Player>> lords;
    std::vector<Placed<const Alliance>> alliances;
};

static PastRanking resultOf(const Contest& contest, const Stage& stage, const Ranked& ranked, double end) {
    PastRanking result{.end = end, .round = stage.phase + 1};
    if (ranksLords(contest)) result.lords = listLords(ranked.lords, contest.places);
    if (contest.alliances) result.alliances = listAlliances(ranked.alliances, contest.alliancePlaces);
    if (contest.isBetweenStates) result.states = Array::create();
    for (auto [points, state] : contest.isBetweenStates ? rankStates(contest, stage) : std::vector<std::pair<long long, int>>())
        result.states->addObject(merged(stateWire(state, points), wireOf("rank", result.states->count() + 1)));
    return result;
}

Dictionary* stateWire(int state, long long points) {
    return wireOf({{"id", state}, {"banner", fmt::format("State{}", state)}, {"score", points}});
}

static void addPlaces(std::map<Id, Places>& lords, const Contest& contest, const Stage& stage, const Ranked& ranked) {
    for (size_t i = 0; i < std::min(ranked.lords.size(), kPaidPlaces); ++i) lords[ranked.lords[i].who->uid].own = i + 1;
    for (size_t i = 0; i < std::min(ranked.alliances.size(), kPaidPlaces); ++i)
        for (auto& [uid, points] : scoreOf(contest, stage, *ranked.alliances[i].who).members) {
            if (points <= 0) continue;
            size_t& place = lords[uid].ofAlliance;  // of two for which he has earned points, the better one's
            place = place ? std::min(place, i + 1) : i + 1;
        }
}

// Both before the scores of its stages are forgotten.
static void addWhole(std::map<Id, Places>& lords, const Contest& contest, const Stage& last, int ranking) {
    const auto places = rankLords(contest, last, ranking, Over::wholeContest);
    for (size_t i = 0; i < std::min(places.size(), kPaidPlaces); ++i) lords[places[i].who->uid].ofWhole = i + 1;
    keepResult(pastIdOf(kWholeContest, ranking), {.end = turnTime(), .lords = listLords(places, "place.total")});
}

// --- from stage to stage

static void beginStage(const Contest& contest, const EventRun& run, int phase, double start) {
    const double end = phasesOf(contest) > 1 ? std::min(run.end, start + kDay) : run.end;
    Stage& stage = edit(kStages, contest.event);
    stage = {stage.number + 1, phase, start, end, true};
    tellStage(contest, stage);
    if (end < run.end) at(end, kStageEvent, wireOf("id", contest.event), fmt::format("{}.{}", kStageEvent, contest.event));
}

void endStage(const Contest& contest, bool isLast) {
    const Stage* running = runningStage(contest);
    if (!running) return;
    const Stage stage = *running;
    payLastCrates(contest, stage);
    std::map<Id, Places> lords;
    for (int ranking : rankingsOf(contest)) {
        const Ranked ranked(contest, stage, ranking);
        addPlaces(lords, contest, stage, ranked);
        if (isLast && phasesOf(contest) > 1) addWhole(lords, contest, stage, ranking);
        keepResult(pastIdOf(contest.event, ranking), resultOf(contest, stage, ranked, turnTime()));
    }
    payPlaces(contest, stage, lords);
    edit(kStages, contest.event).isRunning = false;
}

static void open(const EventRun& run) {
    const Contest& contest = *contestOf(run.id);
    // A server that starts within the week comes into the stage of that day.
    const int phase = std::clamp(int((turnTime() - run.start) / kDay), 0, phasesOf(contest) - 1);
    edit(kStages, contest.event).number += phase;
    beginStage(contest, run, phase, run.start + phase * kDay);
    if (run.id == kStatesContest)
        for (int kingdom : {kFirstKingdom, kSecondKingdom}) setVisits(kingdom, true);
}

static void close(const EventRun& run) {
    const Contest& contest = *contestOf(run.id);
    const Stage stage = stageOf(contest);
    if (!runningStage(contest)) return;
    if (run.id == kStatesContest) {
        if (const auto states = rankStates(contest, stage); states[0].first > states[1].first) addKingdomScore(states[0].second, 1);
        for (int kingdom : {kFirstKingdom, kSecondKingdom}) setVisits(kingdom, false);
    }
    endStage(contest, true);
    for (const Stage& each : stagesUpTo(stage)) forgetScores(contest, each);
    cancel(fmt::format("{}.{}", kStageEvent, contest.event));
}

static const char* nextStage(const EventRun& run) {
    const Contest& contest = *contestOf(run.id);
    const int phase = stageOf(contest).phase + 1;
    if (phase >= phasesOf(contest)) return "that was its last stage";
    endStage(contest, false);
    beginStage(contest, run, phase, std::floor(turnTime()));
    return nullptr;
}
static void runNextStage(const Dictionary& args, double) {
    if (const EventRun* run = runningEvent(args.getString("id"))) nextStage(*run);
}

// The merger's contest begins in its middle.
static void describeMerger(const EventRun& run, Player&, Dictionary& entry) {
    const EventRun *running = runningEvent(kMergedContest), next = nextRun(kMergedContest);
    const double usual = run.start + (run.end - run.start) * 3 / 7;
    const double start = running ? running->start : next.start > run.start && next.start < run.end ? next.start : usual;
    setAll(entry, {{"preTime", std::floor(start) * 1000}, {"lastTime", run.end * 1000}});
}

// --- samples: three past results of every contest

static void prepareResults(double now) {
    constexpr int kResults = 3;
    for (const Contest& contest : all)
        for (int ranking : rankingsOf(contest)) {
            if (read(kPastRankings, pastIdOf(contest.event, ranking))) continue;
            for (int ago = kResults; ago > 0; --ago) {
                const Stage stage{.number = -ago, .phase = (kResults - ago) % phasesOf(contest), .start = 0, .end = 1};
                const double end = now - ago * 7 * kDay;
                keepResult(pastIdOf(contest.event, ranking), resultOf(contest, stage, Ranked(contest, stage, ranking), end));
                if (phasesOf(contest) > 1)
                    keepResult(pastIdOf(kWholeContest, ranking),
                               {.end = end, .lords = listLords(rankLords(contest, stage, ranking), "place.total")});
            }
        }
}

static const char* orderScore(Order& order) {
    const Contest* contest = contestOf(order.word(0));
    Player* lord = order.word(2).empty() ? &order.player : order.lordAt(2);
    if (!contest || !runningStage(*contest)) return "no such contest runs";
    if (!lord) return "there is no such lord";
    if (!isOldEnoughFor(*lord, contest->event)) return "his headquarters are too small for it";
    addPoints(*contest, *lord, order.number(1, 100));
    return nullptr;
}

}  // namespace server::contests

namespace server {

void addContestRules(Rules& rules) {
    using namespace contests;
    for (const Contest& contest : contests::all)
        addTimedEvent({.id = contest.event, .open = open, .close = contests::close, .nextStage = nextStage});
    addTimedEvent({.id = kMerger, .listed = describeMerger});
    addPointRules(rules);
    addContestRequests(rules);
    rules.add(EventRow{kStageEvent, runNextStage});
    rules.add(WordRow{"score", "CONTEST N [LORD]: points that he has earned", orderScore});
    rules.add(SampleRow{[](Player&, int, double now) { prepareResults(now); }});
}

}  // namespace server
