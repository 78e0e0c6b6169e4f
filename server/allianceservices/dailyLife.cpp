// What the sample lords do for the alliances that they share with players, day after day: each signs in at an hour of his own, and some
// ask for help or give.
#include "engine/base/convert.h"
#include "services.h"
#include <cmath>

namespace server::services {

constexpr const char *kRound = "alliance.samples", *kGreeted = "alliance.samples.greeted", *kReminded = "alliance.samples.reminded";
constexpr int kFirstRoundAt = 1800, kRoundTakes = 7200, kRoundsADay = 12;

static int roundOf(double time) { return int(std::floor((time - kFirstRoundAt) / kRoundTakes)); }
static void planRound(double now) { at((roundOf(now) + 1.) * kRoundTakes + kFirstRoundAt, kRound, nullptr, kRound); }

static bool comesIn(int round, const Player* lord) {
    constexpr int kHabits = 16;  // four of them never come by themselves
    return toInt(lord->uid) * 7 % kHabits == round % kRoundsADay;
}

static void live(const Alliance& alliance, int firstRound, double now) {
    const int round = roundOf(now);
    std::vector<const Player*> missing = missingSamples(alliance);
    std::erase_if(missing, [=](const Player* each) {
        for (int one = firstRound; one <= round; ++one)
            if (comesIn(one, each)) return false;
        return true;
    });
    signIn(alliance, missing);
    askAsSamples(alliance, 1 + round % 2, now, round);
    careForSciences(alliance, round, now);
}

static void liveOn(const Dictionary&, double now) {
    for (const Alliance* alliance : alliancesOf(0))
        if (std::ranges::any_of(alliance->uids(), [](const Id& uid) { return !lookAt(uid)->isNeighbour(); }))
            live(*alliance, roundOf(now), now);
    planRound(now);
}

// A newcomer soon finds what has happened today.
static void greet(const Dictionary& args, double now) {
    if (const Alliance* alliance = findAlliance(args.getString("alliance"))) live(*alliance, roundOf(startOfDay(now)) + 1, now);
}
static void planGreeting(Player& lord, const Alliance& alliance) {
    if (!lord.isNeighbour()) at(turnTime() + 300, kGreeted, wireOf("alliance", alliance.uid), kGreeted + ("." + alliance.uid));
}

// After a reminder every other one of the missing comes, one a minute.
static void planArrival(const Alliance& alliance, int left, double now) {
    if (left > 0) at(now + 60, kReminded, wireOf({{"alliance", alliance.uid}, {"left", left}}), kReminded + ("." + alliance.uid));
}
static void arriveReminded(const Dictionary& args, double now) {
    const Alliance* alliance = findAlliance(args.getString("alliance"));
    const std::vector<const Player*> missing = alliance ? missingSamples(*alliance) : std::vector<const Player*>();
    if (missing.empty()) return;
    signIn(*alliance, std::span(missing).first(1));
    planArrival(*alliance, args.getInt("left") - 1, now);
}

void addDailyLife(Rules& rules) {
    rules.add(EventRow{kRound, liveOn});
    rules.add(EventRow{kGreeted, greet});
    rules.add(EventRow{kReminded, arriveReminded});
    rules.add(OpeningRow{[](double now) {
        if (!timeOf(kRound)) planRound(now);
    }});
    addAllianceRow({.joined = planGreeting});
}

}  // namespace server::services

namespace server {

void remindMembers(const Alliance& alliance, double now) {
    services::planArrival(alliance, int(services::missingSamples(alliance).size() + 1) / 2, now);
}

}  // namespace server
