// What clients ask of the contests.
#include "contests.h"
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/lord/profiles.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server::contests {

constexpr size_t kLastCounted = 5000;

// --- stages

static std::string joined(const std::vector<long long>& numbers) {
    std::string text;
    for (long long number : numbers) text += (text.empty() ? "" : "|") + std::to_string(number);
    return text;
}

// Targets without prizes of their own bring the last ones again, and more of them.
static void addCrates(Dictionary& wire, const std::vector<long long>& targets, const char* of) {
    const auto contents = prizes(of);
    Array* rewards = Array::create();
    std::vector<long long> worth;
    for (size_t i = 0; i < targets.size(); ++i) {
        const Dictionary& crate = *contents[std::min(i, contents.size() - 1)];
        rewards->addObject(previewOf(parseRewards(crate.getString("rewards"))));
        worth.push_back(crate.getInt("worth"));
    }
    setAll(wire, {{"target", joined(targets)}, {"value", joined(worth)}, {"reward", rewards}});
}

static Dictionary* stageWire(const Contest& contest, const Stage& stage, ScoreKind kind, long long score) {
    return wireOf({{"actId", fmt::format("{}.{}{}", contest.event, stage.number, isOfAlliances(kind) ? "a" : "")},
                   {"eventId", contest.event},
                   {"t", int(kind)},
                   {"st", stage.start * 1000},
                   {"et", stage.end * 1000},
                   {"score", recordOf(contest, stage.phase).getString("ways")},
                   {"userScore", wireOf("score", score)}});
}

static Array* stagesFor(const Contest& contest, const Stage& stage, const Player& lord) {
    Array* list = Array::create();
    const bool hasBegun = runningStage(contest);
    if (stage.end <= 0) return list;
    if (contest.lords) {
        const LordScore score = scoreOf(contest, stage, lord);
        Dictionary* wire = stageWire(contest, stage, contest.lords, hasBegun ? score.points : 0);
        addCrates(*wire, targetsOf(contest, stage.phase, score.level), contest.crates);
        list->addObject(wire);
    }
    if (const Alliance* alliance = contest.alliances ? allianceOf(lord) : nullptr) {
        Dictionary* wire = stageWire(contest, stage, contest.alliances, hasBegun ? sumOf(scoreOf(contest, stage, *alliance)) : 0);
        addCrates(*wire, targetsOf(contest, stage, *alliance), contest.allianceCrates);
        list->addObject(wire);
    }
    return list;
}

// -1: no points yet; 0: behind those that are counted.
template <class T> int placeOf(const std::vector<Placed<T>>& places, const Id& uid) {
    const auto found = std::ranges::find(places, uid, [](auto& place) { return place.who->uid; });
    const size_t rank = found - places.begin() + 1;
    return found == places.end() ? -1 : rank > kLastCounted ? 0 : int(rank);
}

static void addRanks(Dictionary& reply, const Contest& contest, Player& lord) {
    const Stage* stage = runningStage(contest);
    const Alliance* alliance = contest.alliances ? allianceOf(lord) : nullptr;
    const int ranking = rankingOf(contest, lord);
    const int own = stage && contest.lords ? placeOf(rankLords(contest, *stage, ranking), lord.uid) : -1;
    const int ofAlliance = stage && alliance ? placeOf(rankAlliances(contest, *stage, ranking), alliance->uid) : -1;
    setAll(reply, {{"type", int(contest.lords ? contest.lords : contest.alliances)}, {"ranking", contest.lords ? own : ofAlliance}});
    if (contest.lords && contest.alliances) setAll(reply, "rankingAlliance", ofAlliance);
}

static const Contest* askedFor(Call& call, const char* parameter) {
    const Contest* contest = contestOf(call.params.getString(parameter));
    return contest && (contest->lords || contest->alliances) ? contest : nullptr;
}

// As its reader knows it.
static Dictionary* named(Dictionary* state, const Player& reader) {
    return merged(state, wireOf("name", kingdomName(state->getInt("id"), &reader)));
}

static Dictionary* tellContest(Call& call) {
    const Contest* contest = askedFor(call, "activityId");
    if (!contest) return refusal(kOddRequest);
    const Stage stage = stageOf(*contest);
    Dictionary* reply = wireOf("eventList", stagesFor(*contest, stage, call.player));
    addRanks(*reply, *contest, call.player);
    if (!contest->isBetweenStates) return reply;
    std::vector<std::pair<long long, int>> states = rankStates(*contest, stage);
    Array *pair = Array::create(), *first = Array::create();
    for (int state : {kFirstKingdom, kSecondKingdom})
        for (auto [points, id] : states)
            if (id == state) pair->addObject(named(stateWire(id, runningStage(*contest) ? points : 0), call.player));
    for (auto [points, id] : states) first->addObject(named(stateWire(id, points), call.player));
    setAll(*reply,
           {{"vsCountry", pair},
            {"rankFirstKingdom", first},
            {"isFix", int(configRecord(fmt::format("score_fix{}", highestLevel(call.player, kHeadquarters)))->count() > 0)}});
    if (const Alliance* alliance = contest->event == std::string_view(kStatesContest) ? allianceOf(call.player) : nullptr)
        setAll(*reply,
               {{"isLeader", int(alliance->leader() == call.player.uid)}, {"remainScore", poolOf(scoreOf(*contest, stage, *alliance))}});
    return reply;
}

static Dictionary* tellOwnRank(Call& call) {
    const Contest* contest = askedFor(call, "activityId");
    if (!contest) return refusal(kOddRequest);
    Dictionary* reply = Dictionary::create();
    addRanks(*reply, *contest, call.player);
    return reply;
}

static Dictionary* tellPlaces(Call& call) {
    const Contest* contest = askedFor(call, "actId");
    if (!contest) return refusal(kOddRequest);
    const char* places = call.params.getString("actId").ends_with('a') ? contest->alliancePlaces : contest->places;
    if (!places) return refusal(kOddRequest);
    std::string ids, lasts;
    Array* rewards = Array::create();
    for (const Dictionary* prize : prizes(places)) {
        ids += (ids.empty() ? "" : "|") + prize->getString("id");
        lasts += (lasts.empty() ? "" : "|") + prize->getString("last");
        rewards->addObject(previewOf(parseRewards(prize->getString("rewards"))));
    }
    return wireOf({{"rewardArr", ids}, {"levelArr", lasts}, {"reward", rewards}});
}

static Dictionary* tellMembers(Call& call) {
    const Contest* contest = askedFor(call, "actId");
    const Alliance* alliance = allianceOf(call.player);
    if (!contest || !alliance) return refusal(contest ? kNoAlliance : kOddRequest);
    const AllianceScore score = scoreOf(*contest, stageOf(*contest), *alliance);
    std::vector<std::pair<long long, Id>> members;
    for (const Id& uid : alliance->uids()) members.push_back({score.members.contains(uid) ? -score.members.at(uid) : 0, uid});
    std::ranges::sort(members);
    Array* list = Array::create();
    for (auto& [points, uid] : members) {
        const Player& member = *lookAt(uid);
        const Dictionary& user = member.section("user");
        list->addObject(wireOf({{"uid", uid},
                                {"name", member.name()},
                                {"pic", user.getString("pic")},
                                {"picVer", user.getInt("picVer")},
                                {"rank", list->count() + 1},
                                {"score", -points}}));
    }
    return wireOf("rankList", list);
}

static Dictionary* tellPast(Call& call) {
    const int kind = call.params.getInt("type");
    const auto contest =
        std::ranges::find_if(all, [&](const Contest& each) { return kind > 0 && (each.lords == kind || each.alliances == kind); });
    if (contest == std::end(all)) return refusal(kOddRequest);
    Array* history = Array::create();
    if (const PastRankings* past = read(kPastRankings, pastIdOf(contest->event, rankingOf(*contest, call.player))))
        for (const PastRanking& each : past->all) {
            Dictionary* entry = wireOf({{"endTime", each.end * 1000}, {"eventId", contest->event}});
            if (Array* list = isOfAlliances(ScoreKind(kind)) ? each.alliances : each.lords) entry->setObject(list, "userList");
            if (each.states) {
                Array* states = Array::create();
                for (const Dictionary* state : rows(*each.states)) states->addObject(named(copyOf(*state), call.player));
                entry->setObject(states, "kingdomList");
            }
            history->addObject(entry);
        }
    return wireOf("history", history);
}

// --- the staged contest

// A list with an entry for each place, as clients read it.
static Array* placesOneByOne(const char* of) {
    Array* list = Array::create();
    for (const Dictionary* prize : prizes(of)) {
        Dictionary* entry = wireOf("reward", previewOf(parseRewards(prize->getString("rewards"))));
        while (int(list->count()) < prize->getInt("last")) list->addObject(entry);
    }
    return list;
}

Dictionary* phaseWire(const Stage& stage, bool withPrizes) {
    const Contest& contest = *contestOf(kStagedContest);
    Dictionary* wire = wireOf({{"id", kStagedContest},
                               {"readyTime", stage.start * 1000},
                               {"beginTime", stage.start * 1000},
                               {"endTime", stage.end * 1000},
                               {"curPhase", stage.phase},
                               {"maxPhase", phasesOf(contest) - 1}});
    if (withPrizes) setAll(*wire, {{"rankReward", placesOneByOne("place.stage")}, {"totalRankReward", placesOneByOne("place.total")}});
    return wire;
}

static Dictionary* tellPhase(Call&) { return wireOf("scoreAct", phaseWire(stageOf(*contestOf(kStagedContest)), true)); }

static Dictionary* tellStagedScore(Call& call) {
    const Contest& contest = *contestOf(kStagedContest);
    const Stage stage = stageOf(contest);
    const Dictionary& record = recordOf(contest, stage.phase);
    const LordScore score = scoreOf(contest, stage, call.player);
    Array* targets = Array::create();
    const auto crates = prizes(contest.crates);
    for (long long target : targetsOf(contest, stage.phase, score.level)) {
        const Rewards contents = parseRewards(crates[targets->count()]->getString("rewards"));
        targets->addObject(wireOf({{"score", target}, {"reward", previewOf({contents[0]})}}));
    }
    Dictionary* reply = wireOf({{"name", record.getString("name")},
                                {"event", record.getString("ways")},
                                {"reward", targets},
                                {"score", runningStage(contest) ? score.points : 0},
                                {"rank", 0},
                                {"totalRank", 0}});
    if (!runningStage(contest)) return reply;
    const int ranking = rankingOf(contest, call.player);
    setAll(*reply,
           {{"rank", std::max(0, placeOf(rankLords(contest, stage, ranking), call.player.uid))},
            {"totalRank", std::max(0, placeOf(rankLords(contest, stage, ranking, Over::wholeContest), call.player.uid))}});
    return reply;
}

static Dictionary* tellRounds(Call& call) {
    Array* list = Array::create();
    const PastRankings* past = read(kPastRankings, pastIdOf(kStagedContest, rankingOf(*contestOf(kStagedContest), call.player)));
    for (size_t i = past ? past->all.size() : 0; i-- > 0;)
        list->addObject(wireOf({{"round", past->all[i].round}, {"rankList", past->all[i].lords.get()}}));
    return wireOf("list", list);
}
static Dictionary* tellWinners(Call& call) {
    Array* list = Array::create();
    if (const PastRankings* past = read(kPastRankings, pastIdOf(kWholeContest, rankingOf(*contestOf(kStagedContest), call.player))))
        for (const PastRanking& each : past->all) list->addObject(wireOf({{"time", each.end * 1000}, {"rankList", each.lords.get()}}));
    return wireOf("list", list);
}

// --- an alliance's pool

struct Sharing {
    const Alliance* alliance = nullptr;
    AllianceScore score;
    const char* refused = nullptr;
};
static Sharing sharingOf(Call& call) {
    const Contest* contest = askedFor(call, "activityId");
    Sharing sharing{allianceOf(call.player)};
    if (!contest || contest->event != std::string_view(kStatesContest) || !runningStage(*contest)) sharing.refused = "105801";
    else if (!sharing.alliance) sharing.refused = kNoAlliance;
    else sharing.score = scoreOf(*contest, *runningStage(*contest), *sharing.alliance);
    return sharing;
}
// By all leaders: who changes his alliance gets no more.
static long long givenTo(const Id& member) {
    const Contest& contest = *contestOf(kStatesContest);
    return scoreOf(contest, *runningStage(contest), *lookAt(member)).given;
}
static long long roomOf(const Sharing& sharing, const Id& member) {
    return std::min<long long>(poolOf(sharing.score), kScoreGiftLimit - givenTo(member));
}

static Dictionary* tellShare(Call& call) {
    const Sharing sharing = sharingOf(call);
    const Id uid = call.params.getString("uid");
    if (sharing.refused) return refusal(sharing.refused);
    if (!sharing.alliance->member(uid)) return refusal("contest_no_member");
    return wireOf(
        {{"tRemain", poolOf(sharing.score)}, {"pAlready", givenTo(uid)}, {"pLimit", kScoreGiftLimit}, {"pAssign", roomOf(sharing, uid)}});
}

static Dictionary* share(Call& call) {
    const Sharing sharing = sharingOf(call);
    const Id uid = call.params.getString("uid");
    const int points = call.params.getInt("score");
    if (sharing.refused) return refusal(sharing.refused);
    if (sharing.alliance->leader() != call.player.uid) return refusal(kNoAllianceRight);
    if (!sharing.alliance->member(uid)) return refusal("contest_no_member");
    if (points < 1 || points > roomOf(sharing, uid)) return refusal("contest_too_much");
    givePoints(*contestOf(kStatesContest), *sharing.alliance, lord(uid), points);
    return wireOf("score", points);
}

static Dictionary* tellGifts(Call& call) {
    const Sharing sharing = sharingOf(call);
    if (sharing.refused) return refusal(sharing.refused);
    Array* list = Array::create();
    for (const Gift& gift : sharing.score.gifts)
        list->insertObject(wireOf({{"name", lookAt(gift.lord)->name()}, {"time", gift.time * 1000}, {"score", gift.points}}), 0);
    return wireOf("his", list);
}

// --- to all who are there

void tellStage(const Contest& contest, const Stage& stage) {
    for (const Id& address : wholeKingdom(kAllStates).addresses) {
        const Player* lord = lookAt(address);
        if (!lord) continue;
        if (!contest.lords && !contest.alliances) tell(*lord, "push.score.update", wireOf("scoreAct", phaseWire(stage, false)));
        else
            for (Dictionary* wire : rows(*stagesFor(contest, stage, *lord))) tell(*lord, "act.score.gcm", wire);
    }
}

constexpr HandlerRow contestHandlers[] = {
    {"hero.al.inside.ranking", tellMembers},
    {"hero.event.info.get", tellContest},
    {"hero.event.ranking.get", tellPlaces},
    {"hero.event.ranking.his.get", tellPast},
    {"hero.event.sbfok.assign", share},
    {"hero.event.sbfok.assign.his", tellGifts},
    {"hero.event.sbfok.personal.score", tellShare},
    {"hero.self.rank", tellOwnRank},
    {"score.history", tellRounds},
    {"score.info", tellStagedScore},
    {"score.login", tellPhase},
    {"score.top.history", tellWinners},
};

void addContestRequests(Rules& rules) {
    rules.add(contestHandlers);
    rules.add(InitRow{[](Player&, double, Dictionary& init) {
        const Stage stage = stageOf(*contestOf(kStagedContest));
        if (stage.end > 0) init.setObject(phaseWire(stage, false), "scoreAct");
    }});
}

}  // namespace server::contests
