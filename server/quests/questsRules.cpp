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

void addQuestRules(Rules& rules) {
    rules.add(DeedRow{onDeed});
    addQuestLineRules(rules);
    addDailyTaskRules(rules);
    addAchievementRules(rules);
}

}  // namespace server
