#pragma once
// What client and server work out alike of an alliance's territory: its stages, its defence, and what a building asks for.
// A record is one of the group "territory".
#include "engine/base/values.h"
#include <string>
#include <vector>

namespace territoryRules {

constexpr const char *kMain = "6001", *kStation = "16005", *kStones = "26001";  // the last: of the alliance's stock

enum Stage { kBuilding = 0, kHalted, kGuarded, kUnguarded, kDamaged, kRepairing, kTornDown };
constexpr bool isWhole(int stage) { return stage == kGuarded || stage == kUnguarded; }

struct Defence {
    int stage = kHalted;
    double points = 0, most = 0;  // as they were at `start`
    double speed = 0;             // a second, always positive
    double start = 0;             // UTC seconds
};
double defenceAt(const Defence& defence, double now);
double speedUntil(const Defence& defence, double end);   // when the stage ends, for who isn't told the speed
double secondsLeft(const Defence& defence, double now);  // until it is whole, or gone; 0: it doesn't change

int numberOf(const std::string& id);  // "6003" is 3
bool isMain(const Dictionary& record);
int highestLevel(const Dictionary& record);
std::string ofLevel(const std::string& list, int level);  // "10|15|20": the level's part; "": there is none

struct Need {
    enum Kind { kMembers, kPower, kScience, kItem, kResource, kMainLevel };
    Kind kind;
    int what = 0;  // the item; or the place in the order Fuel, Food, Steel, Alloy
    long long amount = 0;
};
// What a level asks of the alliance. The last two kinds are apart: `placingPrice` of an unlocked building, `neededMainLevel` of a locked
// one.
std::vector<Need> needsOf(const Dictionary& record, int level);
std::vector<Need> placingPrice(const Dictionary& record);
struct MainLevel {
    int level = 0;  // 0: none
    std::string title = {}, icon = {};
};
MainLevel neededMainLevel(const Dictionary& record);

}  // namespace territoryRules
