// The mad scientist's day: whoever is there gets his serum at once, the others when they log in.
#include "calendar.h"
#include "server/research/science.h"
#include "server/wire.h"

namespace server {

constexpr const char* kScientist = "57025";

static void visit(Player& lord) {
    const EventRun* run = runningEvent(kScientist);
    const bool hasBeen = run && lord.section("_scientist").getDouble("buffStartTime") >= run->start * 1000;
    if (!run || hasBeen || lord.isNeighbour()) return;
    startScientistVisit(lord, run->end);
}

static void visitAll(const EventRun&) {
    for (const Id& uid : wholeKingdom(0).addresses)
        if (lookAt(uid)) visit(lord(uid));
}

static void listScientist(const EventRun& run, Player& lord, Dictionary& entry) {
    Dictionary* told = scientistVisit(lord);
    setAll(*told, {{"buffStartTime", run.start * 1000}, {"buffEndTime", run.end * 1000}});
    entry.setObject(told, "madScientist");
}

void addScientistRules(Rules& rules) {
    addTimedEvent({.id = kScientist, .open = visitAll, .listed = listScientist});
    rules.add(PresenceRow{.loggedIn = [](Player& lord, double) { visit(lord); }});
}

}  // namespace server
