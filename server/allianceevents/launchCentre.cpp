// The contest for the launch centre: announced for a day, open to guests on the second, fought for on the third. The alliance that holds
// its throne gains a point a minute.
#include "allianceevents.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/events/calendar.h"
#include "server/lord/commander.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/rewards.h"
#include <cmath>

namespace server {
namespace {

constexpr const char *kCentreEvent = "57026", *kCentreStep = "centre.step", *kCentreMinute = "centre.minute";
constexpr int kLeastLevel = 15, kLeastPower = 100000, kWinningScore = 300;

// The order matters: enterNextPhase goes from one phase to the next by adding 1.
enum Phase { kAnnouncing, kPreparing, kFighting };
// Both times start as openCentre's plan and are overwritten with the real moment when their phase
// begins, so clients see the true times even after a phase was skipped.
struct CentreContest {
    Phase phase = kAnnouncing;
    double preparing = 0, fighting = 0;  // UTC seconds, when these begin
    std::map<Id, int> points;            // by alliance
    void fields(auto& field) {
        field("phase", phase);
        field("preparing", preparing);
        field("fighting", fighting);
        field("points", points);
    }
};
constexpr Kind<CentreContest> kCentreContests{"launchCentre"};
// There is one record, which openCentre overwrites. It outlives its event, so tellCentre can show
// the last scores until the next contest opens.
constexpr const char* kLatest = "now";

void planPhase(double time) { at(time, kCentreStep, nullptr, kCentreStep); }

// Moves the contest on by exactly one phase, whether the planned step calls it or skipPhase. It
// doesn't check for the last phase itself; skipPhase does so before calling.
void enterNextPhase(const Dictionary&, double now) {
    const EventRun* run = runningEvent(kCentreEvent);
    if (!run) return;
    CentreContest& contest = edit(kCentreContests, kLatest);
    contest.phase = Phase(contest.phase + 1);
    if (contest.phase == kPreparing) {
        contest.preparing = now;
        setVisits(kLaunchCentre, true);
        // The fighting keeps its planned time even if the preparation began early. In a run of 72
        // hours, skipping the announcement at hour 12 opens the visits then, but the fighting is
        // still planned for hour 48.
        return planPhase(contest.fighting);
    }
    contest.fighting = now;
    setThroneWar(kLaunchCentre, true, run->end - now);
    at(now + 60, kCentreMinute, nullptr, kCentreMinute);
}

// Plans its own successor each minute, also when nobody holds the throne, so that the count goes
// on once somebody takes it. It stops when the event no longer runs.
void countMinute(const Dictionary&, double now) {
    if (!runningEvent(kCentreEvent)) return;
    // Planned before the point is given: that point may end the event, and closeCentre's cancel
    // can then take this next minute away too.
    at(now + 60, kCentreMinute, nullptr, kCentreMinute);
    const Site* throne = siteAt({kLaunchCentre, worldGrid::kThroneIndex});
    const March* holder = throne ? holderOf(*throne) : nullptr;
    const Id alliance = holder ? allianceIdOf(*lookAt(holder->owner)) : "";
    // 300 points are five hours on the throne. They needn't be in a row, as losing it costs no
    // points. A holder without an alliance scores nothing.
    if (!alliance.empty() && ++edit(kCentreContests, kLatest).points[alliance] >= kWinningScore) endEvent(kCentreEvent);
}

// Highest points first. Equal ones stay in the order of the map, which is that of the alliances'
// ids, not of who got there first.
std::vector<std::pair<const Alliance*, int>> centreRanking() {  // without those that were dissolved
    std::vector<std::pair<const Alliance*, int>> ranking;
    if (const CentreContest* contest = read(kCentreContests, kLatest))
        for (auto& [uid, points] : contest->points)
            if (const Alliance* alliance = findAlliance(uid)) ranking.push_back({alliance, points});
    std::ranges::stable_sort(ranking, std::greater(), [](auto& entry) { return entry.second; });
    return ranking;
}

void openCentre(const EventRun& run) {
    // However long it is: a driver's may be short.
    const double third = (run.end - run.start) / 3;
    // Replaces the whole record, which also clears the points of the previous contest. A run of 72
    // hours plans the preparation for hour 24 and the fighting for hour 48.
    edit(kCentreContests, kLatest) = {kAnnouncing, run.start + third, run.start + 2 * third, {}};
    planPhase(run.start + third);
}

// Has to cope with an end in whichever phase, so it cancels both steps and closes war and visits
// without asking whether they were open. The first in the ranking wins even below the winning
// score; if nobody has points, no prize is sent. The prize goes to those who are members now.
void closeCentre(const EventRun&) {
    cancel(kCentreStep);
    cancel(kCentreMinute);
    if (const auto ranking = centreRanking(); !ranking.empty()) {
        const auto [winner, points] = ranking[0];
        for (const Id& uid : winner->uids())
            sendMail(uid,
                     {.title = "171740",
                      .contents = mailText("launch_centre_won", {std::to_string(points)}),
                      .reward = mailRewardText(parseRewards(configRecord("launchCentrePrize")->getString("rewards")))},
                     turnTime());
    }
    setThroneWar(kLaunchCentre, false);
    setVisits(kLaunchCentre, false);
}

// For the list of events and, under "unKingdomObj", for the world map.
Dictionary* centreConditions(const EventRun& run) {
    // Outside a running event the record belongs to an earlier contest, so the times are worked
    // out from the run in thirds instead, the same way openCentre plans them.
    const CentreContest* contest = runningEvent(kCentreEvent) ? read(kCentreContests, kLatest) : nullptr;
    const double third = (run.end - run.start) / 3;
    return wireOf({{"startTime", inMilliseconds(run.start)},
                   {"endTime", inMilliseconds(run.end)},
                   {"preheatEndTime", inMilliseconds(contest ? contest->preparing : run.start + third)},
                   {"prepareEndTime", inMilliseconds(contest ? contest->fighting : run.end - third)},
                   {"crossOpenDate", 0},
                   {"serverOpenDate", 0},
                   {"crossFightMoveLevel", kLeastLevel},
                   {"crossPlayerPower", kLeastPower},
                   {"crossTicket", itemIds::kLaunchCentreTicket},
                   {"winScore", kWinningScore}});
}

Dictionary* presentConditions() {  // of the contest that runs, or comes next
    const EventRun* running = runningEvent(kCentreEvent);
    return centreConditions(running ? *running : nextRun(kCentreEvent));
}

// Needs "dataConfig" to be in the reply already; it adds to it and doesn't create it.
void fillCentre(Player&, double, Dictionary& init) { init.getDictionary("dataConfig")->setObject(presentConditions(), "unKingdomObj"); }

// Lists the guests at the centre, the strongest first, and the alliances' scores in ranking order,
// with the contest's conditions merged into the same level of the reply.
Dictionary* tellCentre(Call&) {
    Array *users = Array::create(), *scores = Array::create();
    std::vector<const Player*> guests = lookAtAll(kLaunchCentre);
    std::erase_if(guests, [](const Player* each) { return !isGuest(*each); });
    std::ranges::stable_sort(guests, std::greater(), [](const Player* each) { return totalPowerOf(*each); });
    for (const Player* guest : guests) {
        const Alliance* alliance = allianceOf(*guest);
        users->addObject(wireOf({{"uid", guest->uid},
                                 {"name", guest->name()},
                                 {"alliancename", alliance ? alliance->name : ""},
                                 {"abbr", alliance ? alliance->tag : ""},
                                 {"pic", guest->section("user").getString("pic")},
                                 {"picVer", guest->section("user").getInt("picVer")},
                                 {"power", totalPowerOf(*guest)}}));
    }
    for (auto& [alliance, points] : centreRanking())
        scores->addObject(wireOf({{"allianceId", alliance->uid},
                                  {"allianceName", alliance->name},
                                  {"allianceAbbr", alliance->tag},
                                  {"allianceIcon", alliance->flag},
                                  {"allianceLeader", alliance->leader()},
                                  {"allianceLeaderName", lookAt(alliance->leader()) ? lookAt(alliance->leader())->name() : ""},
                                  {"score", points}}));
    return merged(wireOf({{"users", users}, {"scoreInfo", scores}}), presentConditions());
}

// nullptr means that the phase was skipped, a text why not. It relies on the record that
// openCentre writes, and passes empty arguments because enterNextPhase doesn't read them.
const char* skipPhase(const EventRun&) {
    if (read(kCentreContests, kLatest)->phase == kFighting) return "it is the last phase";
    enterNextPhase(*Dictionary::create(), turnTime());
    return nullptr;
}

}

// Both conditions must hold: headquarters of level 15 and a power of 100000. centreConditions
// tells clients the same two constants.
const char* whyNotToLaunchCentre(Player& guest) {
    return highestLevel(guest, kHeadquarters) < kLeastLevel || totalPowerOf(guest) < kLeastPower ? "launch_centre_too_weak" : nullptr;
}

// The same times as in presentConditions, but in whole seconds, rounded down. The war starts
// ("st") when the preparation ends, not when the event opens.
Dictionary* centreWarTimes() {
    const Dictionary& contest = *presentConditions();
    const auto seconds = [&](const char* key) { return std::floor(contest.getDouble(key) / 1000); };
    return wireOf({{"t", 0}, {"opt", seconds("startTime")}, {"st", seconds("prepareEndTime")}, {"et", seconds("endTime")}, {"oet", 0}});
}

void addLaunchCentreRules(Rules& rules) {
    addTimedEvent({.id = kCentreEvent,
                   .open = openCentre,
                   .close = closeCentre,
                   .listed = [](const EventRun& run, Player&, Dictionary& entry) { merged(&entry, centreConditions(run)); },
                   .nextStage = skipPhase});
    // These names must be the ones that planPhase and countMinute pass to at(), or the planned
    // steps would find no handler.
    rules.add(EventRow{kCentreStep, enterNextPhase});
    rules.add(EventRow{kCentreMinute, countMinute});
    rules.add(HandlerRow{"launch.center.info", tellCentre});
    rules.add(InitRow{fillCentre});
}

}  // namespace server
