#include "goals.h"
#include "quests.h"

namespace server {

void addQuestLineRules(Rules& rules);
void addDailyTaskRules(Rules& rules);
void addAchievementRules(Rules& rules);
void beginDay(Player& lord);  // before anything is counted
void checkDailyTasks(Player& lord, const Deed& deed);
void checkAchievements(Player& lord, const Deed* deed);

static void onDeed(Player& lord, const Deed& deed) {
    beginDay(lord);
    countDeed(lord, deed);
    checkQuests(lord, &deed);
    checkDailyTasks(lord, deed);
    checkAchievements(lord, &deed);
}

// What a lord of that level has done on his way.
static void giveSampleDeeds(Player& lord, int level, double) {
    constexpr std::pair<const char*, int> each[] = {
        {"trained.107000", 60},
        {"trained.107100", 20},
        {"healed", 25},
        {"built", 9},
        {"researched", 4},
        {"hordes.3", 4},
        {"collected.0", 9000},
        {"collected.3", 9000},
        {"gathered.0", 800},
        {"gathered.3", 800},
        {"spedUp", 900},
        {"speedups", 2},
        {"items", 5},
        {"scouted", 1},
        {"helped", 6},
    };
    for (auto [name, amount] : each) setCounter(lord, name, (long long)amount * level);
}

void addQuestRules(Rules& rules) {
    rules.add(DeedRow{onDeed});
    rules.add(SampleRow{giveSampleDeeds});
    addQuestLineRules(rules);
    addDailyTaskRules(rules);
    addAchievementRules(rules);
}

}  // namespace server
