#include "worldClock.h"
#include "engine/host/json.h"
#include "records/data.h"

namespace {
struct WorldClockState {
    double correction = 0;  // by marches, whose times are finer than the login's
    std::map<WorldActivityType, WorldActivity> activities;
};
}

double worldNow() { return data().getMarchTime() + GlobalData::state<WorldClockState>().correction; }
void setWorldNow(double milliseconds) { GlobalData::state<WorldClockState>().correction = milliseconds - data().getMarchTime(); }

void WorldActivityTimeInfo::setData(const Value& seconds) {
    const auto of = [&](const char* key) { return double(seconds[key].asLong()) * 1000; };
    *this = {of("opt"), of("st"), of("et"), of("oet")};
}

void WorldActivityTimeInfo::setData(const Dictionary& seconds) {
    const auto of = [&](const char* key) { return seconds.getDouble(key) * 1000; };
    *this = {of("opt"), of("st"), of("et"), of("oet")};
}

WorldActivityState WorldActivityTimeInfo::stateAt(double now) const {
    if (oet > now) return kCrowning;
    if (opt == 0) return kNotOpened;
    if (now < opt) return kAnnounced;
    return st <= now && now <= et ? kAtWar : kAtPeace;
}

std::map<WorldActivityType, WorldActivity>& worldActivities() { return GlobalData::state<WorldClockState>().activities; }

void updateWorldActivityTime(WorldActivityType type, const WorldActivityTimeInfo& times) {
    worldActivities()[type] = {times, times.stateAt(worldNow())};
}
