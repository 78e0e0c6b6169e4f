// How deeds become points, and what the points win at once.
#include "contests.h"
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"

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

// --- sample lords. They have no deeds: their points grow with the stage, by their level and a luck of their own.

static long long sampledPoints(const Contest& contest, const Stage& stage, Player& lord) {
    if (!lord.isNeighbour()) return 0;
    uint32_t luck = 2166136261;
    for (char letter : keyOf(contest, stage, lord.uid)) luck = (luck ^ uint8_t(letter)) * 16777619;
    const long long level = highestLevel(lord, kHeadquarters), whole = level * level * (20 + (luck >> 8) % 180);
    const double gone = std::clamp((turnTime() - stage.start) / std::max(1., stage.end - stage.start), 0., 1.);
    return (long long)(double(whole) * gone);
}

LordScore scoreOf(const Contest& contest, const Stage& stage, Player& lord) {
    const LordScore* kept = read(kLordScores, keyOf(contest, stage, lord.uid));
    LordScore score = kept ? *kept : LordScore{.since = stage.start, .level = highestLevel(lord, kHeadquarters)};
    score.points += sampledPoints(contest, stage, lord);
    return score;
}

AllianceScore scoreOf(const Contest& contest, const Stage& stage, const Alliance& alliance) {
    const AllianceScore* kept = read(kAllianceScores, keyOf(contest, stage, alliance.uid));
    AllianceScore score = kept ? *kept : AllianceScore{.since = stage.start};
    for (const Alliance::Member& member : alliance.members)
        if (Player* lord = lookAt(member.uid); lord && lord->isNeighbour())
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

static std::vector<long long> numbersOf(const std::string& text, long long times) {
    std::vector<long long> all;
    if (!text.empty())
        for (std::string_view each : splitText(text, "|")) all.push_back(toLong(each) * times);
    return all;
}
std::vector<long long> targetsOf(const Contest& contest, int phase, int level) {
    return numbersOf(recordOf(contest, phase).getString("targets"), level);
}
std::vector<long long> allianceTargetsOf(const Contest& contest) { return numbersOf(recordOf(contest, 0).getString("allianceTargets"), 1); }

// A science opens the second tier of three crates, another the third.
static bool isOpen(Player& lord, size_t crate) {
    constexpr int kTierEffect = 220, kCrates = 3;
    return crate < kCrates || effect(lord, kTierEffect) >= double(crate / kCrates);
}

static void sendCrate(const Id& uid, const Contest& contest, const char* of, size_t crate, long long target) {
    const auto contents = prizes(of);
    if (crate >= contents.size()) return;
    sendMail(uid,
             {.title = configRecord(contest.event)->getString("name"),
              .contents = mailText("contest_crate_mail", {std::to_string(target)}),
              .reward = mailRewardText(parseRewards(contents[crate]->getString("rewards")))},
             turnTime());
}

// --- points that are won

static LordScore& changeScore(const Contest& contest, const Stage& stage, Player& lord) {
    LordScore& score = edit(kLordScores, keyOf(contest, stage, lord.uid));
    if (score.level == 0) score.level = highestLevel(lord, kHeadquarters);
    return score;
}

static void addToLord(const Contest& contest, const Stage& stage, Player& lord, long long points) {
    LordScore& score = changeScore(contest, stage, lord);
    score.points += points;
    score.since = turnTime();
    const auto targets = targetsOf(contest, stage.phase, score.level);
    for (; score.paid < int(targets.size()) && score.points >= targets[score.paid] && isOpen(lord, score.paid); ++score.paid)
        sendCrate(lord.uid, contest, contest.crates, score.paid, targets[score.paid]);
    const long long total = scoreOf(contest, stage, lord).points;
    if (contest.lords)
        tell(lord, "push.act.score.obtain",
             wireOf("type", int(contest.lords), "actId", fmt::format("{}.{}", contest.event, stage.number), "score", total, "addScore",
                    points));
    else tell(lord, "push.score.update", wireOf("scoreAct", phaseWire(stage, false)));
}

static void addToAlliance(const Contest& contest, const Stage& stage, const Alliance& alliance, Player& lord, long long points) {
    AllianceScore& score = edit(kAllianceScores, keyOf(contest, stage, alliance.uid));
    score.members[lord.uid] += points;
    score.since = turnTime();
    const AllianceScore whole = scoreOf(contest, stage, alliance);
    const auto targets = allianceTargetsOf(contest);
    for (; score.paid < int(targets.size()) && sumOf(whole) >= targets[score.paid]; ++score.paid)
        for (auto& [uid, earned] : score.members)
            if (earned > 0) sendCrate(uid, contest, contest.allianceCrates, score.paid, targets[score.paid]);
    for (const Id& uid : alliance.uids())
        tell(uid, "push.act.score.obtain",
             wireOf("type", int(contest.alliances), "actId", fmt::format("{}.{}a", contest.event, stage.number), "score", sumOf(whole),
                    "addScore", uid == lord.uid ? points : 0));
}

void addPoints(const Contest& contest, Player& lord, long long points) {
    const Stage* stage = runningStage(contest);
    if (!stage || points <= 0 || !isOldEnoughFor(lord, contest.event)) return;
    if (ranksLords(contest)) addToLord(contest, *stage, lord, points);
    const Alliance* alliance = contest.alliances ? allianceOf(lord) : nullptr;
    if (alliance) addToAlliance(contest, *stage, *alliance, lord, points);
}

void givePoints(const Contest& contest, const Alliance& alliance, Player& lord, int points) {
    const Stage& stage = *runningStage(contest);
    edit(kAllianceScores, keyOf(contest, stage, alliance.uid)).gifts.push_back({lord.uid, points, turnTime()});
    changeScore(contest, stage, lord).given += points;
    addToLord(contest, stage, lord, points);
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
    }
}

void forgetScores(const Contest& contest, const Stage& stage) {
    const Id prefix = keyOf(contest, stage, "");
    for (const Id& id : idsOf(kLordScores, prefix)) erase(kLordScores, id);
    for (const Id& id : idsOf(kAllianceScores, prefix)) erase(kAllianceScores, id);
}

void addPointRules(Rules& rules) { rules.add(DeedRow{count}); }

}  // namespace server::contests
