// How deeds become points, and what the points win at once.
#include "Ext/utils/written.h"
#include "contests.h"
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"
#include <cmath>

namespace server::contests {

constexpr Kind<LordScore> kLordScores{"contestLord"};  // by stage and lord: "57012.7/1001"
constexpr Kind<AllianceScore> kAllianceScores{"contestAlliance"};

static Id keyOf(const Contest& contest, const Stage& stage, const Id& who) {
    return fmt::format("{}.{}/{}", contest.event, stage.number, who);
}

// --- ways to score

struct Way {
    int id;  // its record tells clients how much one brings
    long long (*points)(const Deed& deed);
};
constexpr Way ways[] = {
    {9171001, [](const Deed& deed) { return deed.kind == Deed::gathered || deed.kind == Deed::plundered ? deed.amount / 100 : 0; }},
    {9171002, [](const Deed& deed) { return deed.kind == Deed::gainedPower && deed.id == Deed::built ? deed.amount : 0; }},
    {9171003, [](const Deed& deed) { return deed.kind == Deed::gainedPower && deed.id == Deed::researched ? deed.amount : 0; }},
    {9171004, [](const Deed& deed) { return deed.kind == Deed::trained ? deed.amount * deed.level : 0; }},
    {9171005, [](const Deed& deed) { return deed.kind == Deed::beatHorde ? deed.amount * deed.level * 100 : 0; }},
    {9171006, [](const Deed& deed) { return deed.kind == Deed::killed ? deed.amount * deed.level * 2 : 0; }},
};

// Per cent of the points that kills of such a lord still bring.
static int shareOfKills(int ownLevel, int victimLevel) {
    const Dictionary& spans = *configRecord(fmt::format("score_fix{}", ownLevel));
    for (int number = 1; spans.has(fmt::format("rate{}", number)); ++number) {
        const std::string rate = spans.getString(fmt::format("rate{}", number));
        const auto parts = splitText(rate, ";"), levels = splitText(parts[0], "-");
        if (victimLevel >= toInt(levels.front()) && victimLevel <= toInt(levels.back())) return toInt(parts[1]);
    }
    return 100;
}

static long long pointsFor(const Contest& contest, int phase, Player& lord, const Deed& deed) {
    const std::string counted = recordOf(contest, phase).getString("ways");
    long long points = 0;
    for (std::string_view id : splitText(counted, "|"))
        for (const Way& way : ways)
            if (way.id == toInt(id)) points += way.points(deed);
    const bool shrinks = deed.kind == Deed::killed && std::string_view(contest.event) == kStatesContest;
    return shrinks ? points * shareOfKills(highestLevel(lord, kHeadquarters), deed.victimLevel) / 100 : points;
}

// --- what may be expected

// What the ways of this stage yield to a lord of this level who looks in three times a day (data/config/features/contests.py).
static double expectedPoints(const Contest& contest, int phase, int level) {
    const Dictionary& record = recordOf(contest, phase);
    const std::string ofLevels = record.getString("day");
    const auto levels = splitText(ofLevels, "|");
    return toDouble(levels[std::clamp(level, 1, int(levels.size())) - 1]) * record.getDouble("days");
}

// "30|90|200" per cent, as numbers that read well.
static std::vector<long long> sharesOf(double whole, const std::string& shares) {
    std::vector<long long> all;
    if (shares.empty()) return all;
    for (std::string_view share : splitText(shares, "|")) {
        const double target = std::max(1., whole * toDouble(share) / 100);
        const double step = std::pow(10, std::max(0., std::floor(std::log10(target)) - 1));
        all.push_back((long long)(std::round(target / step) * step));
    }
    return all;
}

std::vector<long long> targetsOf(const Contest& contest, int phase, int level) {
    return sharesOf(expectedPoints(contest, phase, level), recordOf(contest, phase).getString("targets"));
}

// At least as much as of one who may just take part.
static double expectedPoints(const Contest& contest, int phase, const Alliance& alliance) {
    double sum = 0;
    for (const Id& uid : alliance.uids())
        if (const Player& lord = *lookAt(uid); isOldEnoughFor(lord, contest.event))
            sum += expectedPoints(contest, phase, highestLevel(lord, kHeadquarters));
    return std::max(sum, expectedPoints(contest, phase, configRecord(contest.event)->getInt("level")));
}

std::vector<long long> targetsOf(const Contest& contest, const Stage& stage, const Alliance& alliance) {
    const AllianceScore* kept = read(kAllianceScores, keyOf(contest, stage, alliance.uid));
    return sharesOf(kept && kept->expected > 0 ? kept->expected : expectedPoints(contest, stage.phase, alliance),
                    recordOf(contest, stage.phase).getString("allianceTargets"));
}

// --- sample lords. They have no deeds: their points grow with the stage, by their level and a luck of their own.

static long long sampledPoints(const Contest& contest, const Stage& stage, const Player& lord) {
    if (!lord.isNeighbour() || !isOldEnoughFor(lord, contest.event)) return 0;
    uint32_t luck = 2166136261;
    for (char letter : keyOf(contest, stage, lord.uid)) luck = (luck ^ uint8_t(letter)) * 16777619;
    const double whole = expectedPoints(contest, stage.phase, highestLevel(lord, kHeadquarters)) * (20 + (luck >> 8) % 100) / 100;
    const double gone = std::clamp((turnTime() - stage.start) / std::max(1., stage.end - stage.start), 0., 1.);
    return (long long)(whole * gone);
}

LordScore scoreOf(const Contest& contest, const Stage& stage, const Player& lord) {
    const LordScore* kept = read(kLordScores, keyOf(contest, stage, lord.uid));
    LordScore score = kept ? *kept : LordScore{.since = stage.start, .level = highestLevel(lord, kHeadquarters)};
    score.points += sampledPoints(contest, stage, lord);
    return score;
}

AllianceScore scoreOf(const Contest& contest, const Stage& stage, const Alliance& alliance) {
    const AllianceScore* kept = read(kAllianceScores, keyOf(contest, stage, alliance.uid));
    AllianceScore score = kept ? *kept : AllianceScore{.since = stage.start};
    for (const Alliance::Member& member : alliance.members)
        if (const Player* lord = lookAt(member.uid); lord && lord->isNeighbour())
            score.members[lord->uid] += sampledPoints(contest, stage, *lord);
    return score;
}

long long sumOf(const AllianceScore& score) {
    long long sum = 0;
    for (auto& [uid, points] : score.members) sum += points;
    return sum;
}
long long poolOf(const AllianceScore& score) {
    constexpr int kShare = 10;
    long long given = 0;
    for (const Gift& gift : score.gifts) given += gift.points;
    return std::max(0LL, sumOf(score) / kShare - given);
}

// --- crates

// A science opens the second tier of three crates, another the third.
static bool isOpen(const Player& lord, size_t crate) {
    constexpr int kTierEffect = 220, kCrates = 3;
    return crate < kCrates || effect(lord, kTierEffect) >= double(crate / kCrates);
}

// What one deed wins a lord in one contest: all of it comes in one mail.
struct Won {
    long long own = 0, ofAlliance = 0;  // the highest targets
    Rewards rewards;
};

static void addCrate(Won& won, const char* of, size_t crate) {
    const auto contents = prizes(of);
    for (const Reward& reward : parseRewards(contents[std::min(crate, contents.size() - 1)]->getString("rewards")))
        won.rewards.push_back(reward);
}

static void sendCrates(const Contest& contest, const std::map<Id, Won>& crates) {
    for (auto& [uid, won] : crates) {
        std::vector<std::string> reached;
        for (long long target : {won.own, won.ofAlliance})
            if (target > 0) reached.push_back(written::count(target));
        if (won.rewards.empty()) continue;
        sendPrize(uid,
                  contest,
                  reached.size() > 1 ? "contest_crates_mail"
                  : won.own          ? "contest_crate_mail"
                                     : "contest_alliance_crate_mail",
                  reached,
                  won.rewards);
    }
}

// --- points that are won

static LordScore& changeScore(const Contest& contest, const Stage& stage, const Player& lord) {
    LordScore& score = edit(kLordScores, keyOf(contest, stage, lord.uid));
    if (score.level == 0) score.level = highestLevel(lord, kHeadquarters);
    return score;
}

static void winCrates(const Contest& contest, const Stage& stage, const Player& lord, LordScore& score, Won& won) {
    const auto targets = targetsOf(contest, stage.phase, score.level);
    for (; score.paid < int(targets.size()) && score.points >= targets[score.paid] && isOpen(lord, score.paid); ++score.paid) {
        addCrate(won, contest.crates, score.paid);
        won.own = targets[score.paid];
    }
}

static void addToLord(const Contest& contest, const Stage& stage, Player& lord, long long points, Won& won) {
    LordScore& score = changeScore(contest, stage, lord);
    score.points += points;
    score.since = turnTime();
    winCrates(contest, stage, lord, score, won);
    const long long total = scoreOf(contest, stage, lord).points;
    if (contest.lords)
        tell(lord,
             "push.act.score.obtain",
             wireOf({{"type", int(contest.lords)},
                     {"actId", fmt::format("{}.{}", contest.event, stage.number)},
                     {"score", total},
                     {"addScore", points}}));
    else tell(lord, "push.score.update", wireOf("scoreAct", phaseWire(stage, false)));
}

// To each member who has scored, also when he is later than the others. None comes again with his next alliance.
static void winAllianceCrates(const Contest& contest, const Stage& stage, const Alliance& alliance, std::map<Id, Won>& crates) {
    const AllianceScore& score = *read(kAllianceScores, keyOf(contest, stage, alliance.uid));
    const long long sum = sumOf(scoreOf(contest, stage, alliance));
    const auto targets = targetsOf(contest, stage, alliance);
    const int reached = int(std::ranges::count_if(targets, [&](long long target) { return sum >= target; }));
    for (auto& [uid, earned] : score.members) {
        const Player* member = lookAt(uid);
        if (!member || earned <= 0) continue;
        const LordScore* own = read(kLordScores, keyOf(contest, stage, uid));
        if (own && own->paidOfAlliances >= reached) continue;
        for (int& paid = changeScore(contest, stage, *member).paidOfAlliances; paid < reached; ++paid) {
            addCrate(crates[uid], contest.allianceCrates, paid);
            crates[uid].ofAlliance = targets[paid];
        }
    }
}

static void addToAlliance(const Contest& contest, const Stage& stage, const Alliance& alliance, Player& lord, long long points,
                          std::map<Id, Won>& crates) {
    AllianceScore& score = edit(kAllianceScores, keyOf(contest, stage, alliance.uid));
    if (score.expected <= 0) score.expected = expectedPoints(contest, stage.phase, alliance);
    score.members[lord.uid] += points;
    score.since = turnTime();
    winAllianceCrates(contest, stage, alliance, crates);
    const long long sum = sumOf(scoreOf(contest, stage, alliance));
    for (const Id& uid : alliance.uids())
        tell(uid,
             "push.act.score.obtain",
             wireOf({{"type", int(contest.alliances)},
                     {"actId", fmt::format("{}.{}a", contest.event, stage.number)},
                     {"score", sum},
                     {"addScore", uid == lord.uid ? points : 0}}));
}

void addPoints(const Contest& contest, Player& lord, long long points) {
    const Stage* stage = runningStage(contest);
    if (!stage || points <= 0 || !isOldEnoughFor(lord, contest.event)) return;
    std::map<Id, Won> crates;
    if (contest.isBetweenStates) changeScore(contest, *stage, lord).forStates[homeKingdomOf(lord)] += points;
    if (ranksLords(contest)) addToLord(contest, *stage, lord, points, crates[lord.uid]);
    const Alliance* alliance = contest.alliances ? allianceOf(lord) : nullptr;
    if (alliance) addToAlliance(contest, *stage, *alliance, lord, points, crates);
    sendCrates(contest, crates);
}

void givePoints(const Contest& contest, const Alliance& alliance, Player& lord, int points) {
    const Stage& stage = *runningStage(contest);
    edit(kAllianceScores, keyOf(contest, stage, alliance.uid)).gifts.push_back({lord.uid, points, turnTime()});
    changeScore(contest, stage, lord).given += points;
    std::map<Id, Won> crates;
    addToLord(contest, stage, lord, points, crates[lord.uid]);
    sendCrates(contest, crates);
}

// A science may have opened a tier whose targets he has reached before.
static void payOpenedCrates(const Contest& contest, const Stage& stage, const Player& lord) {
    const Id key = keyOf(contest, stage, lord.uid);
    if (!read(kLordScores, key)) return;
    std::map<Id, Won> crates;
    winCrates(contest, stage, lord, edit(kLordScores, key), crates[lord.uid]);
    sendCrates(contest, crates);
}

// What the alliance has reached since the last deed.
void payLastCrates(const Contest& contest, const Stage& stage) {
    std::map<Id, Won> crates;
    for (int kingdom : {kFirstKingdom, kSecondKingdom})
        for (const Alliance* alliance : contest.alliances ? alliancesOf(kingdom) : std::vector<const Alliance*>())
            if (read(kAllianceScores, keyOf(contest, stage, alliance->uid))) winAllianceCrates(contest, stage, *alliance, crates);
    sendCrates(contest, crates);
}

static void count(Player& lord, const Deed& deed) {
    for (const Contest& contest : all) {
        const Stage* stage = runningStage(contest);
        if (!stage) continue;
        // The targets go by the level at the stage's start: it is noted before the first new one counts.
        if (deed.kind == Deed::built && deed.id == kHeadquarters && ranksLords(contest)) {
            LordScore& score = edit(kLordScores, keyOf(contest, *stage, lord.uid));
            if (score.level == 0) score.level = std::max(1, deed.level - 1);
        }
        addPoints(contest, lord, pointsFor(contest, stage->phase, lord, deed));
        if (deed.kind == Deed::researched) payOpenedCrates(contest, *stage, lord);
    }
}

void forgetScores(const Contest& contest, const Stage& stage) {
    const Id prefix = keyOf(contest, stage, "");
    for (const Id& id : idsOf(kLordScores, prefix)) erase(kLordScores, id);
    for (const Id& id : idsOf(kAllianceScores, prefix)) erase(kAllianceScores, id);
}

void addPointRules(Rules& rules) { rules.add(DeedRow{count}); }

}  // namespace server::contests
