#pragma once
// The clock of the world map, and the times of its wars. All are milliseconds of the server's clock.
#include <map>

class Dictionary;
class Value;

double worldNow();
void setWorldNow(double milliseconds);

enum WorldActivityType : int { kThroneActivity = 0, kFirstFacilityActivity = 7 };
enum WorldActivityState : int { kNotOpened = 0, kAnnounced = 1, kAtPeace = 2, kAtWar = 3, kCrowning = 4 };

struct WorldActivityTimeInfo {
    double opt = 0, st = 0, et = 0, oet = 0;  // opened, war's start and end, end of the crowning
    void setData(const Value& seconds);
    void setData(const Dictionary& seconds);
    WorldActivityState stateAt(double now) const;
};

struct WorldActivity : WorldActivityTimeInfo {
    WorldActivityState state = kNotOpened;  // when last looked at
};
std::map<WorldActivityType, WorldActivity>& worldActivities();  // of the home kingdom
void updateWorldActivityTime(WorldActivityType type, const WorldActivityTimeInfo& times);
