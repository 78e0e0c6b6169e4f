#include "commander.h"
#include "engine/base/convert.h"
#include "server/items/items.h"
#include "server/rewards.h"
#include "server/stock.h"

namespace server {

void addCommanderRules(Rules& rules);
void addActiveSkillRules(Rules& rules);
void addTreeRules(Rules& rules);
void addProfileRules(Rules& rules);

// What an office gives or takes: "para1" names effects, "para2" their values.
static double officeEffect(const Player& player, int number, double) {
    double sum = 0;
    for (const char* court : {"officer", "un_officer"}) {  // of his State, and of the launch centre
        const Dictionary& office = *configRecord(player.section("user").getString(court));
        const std::string names = office.getString("para1"), amounts = office.getString("para2");
        const auto effects = splitText(names, ";"), values = splitText(amounts, ";");
        for (size_t i = 0; i < effects.size() && effects.size() == values.size(); ++i)
            if (toInt(effects[i]) == number) sum += toInt(values[i]);
    }
    return sum;
}

static const char* readNotes(ItemUse& use) {
    if (isAtTop(use.player)) return "lord_at_top";
    give(use.player, {{Reward::kExp, 0, use.amount()}});
    return nullptr;
}

// The commander of a grown city has grown with it: buildings wait for his level too. His rewards are claimed, and no point is spent.
static void giveSampleLevel(Player& player, int level, double) {
    player.section("user").set("level", level);
    player.section("lord").set("levelUp", level);
    for (int item : {itemIds::kFreshStart, itemIds::kPortraitCard, itemIds::kStamina, 200380, itemIds::kExp, 200383})
        addItem(player, item, 2);
    Dictionary& record = player.section("_record");
    for (auto [key, count] : {std::pair{"battleWin", 3},
                              {"battleLose", 1},
                              {"attackWin", 2},
                              {"attackLose", 1},
                              {"defenseWin", 1},
                              {"armyKill", 1240},
                              {"armyDead", 310},
                              {"armyCure", 275},
                              {"detectNum", 6},
                              {"zombieBattleWin", 48}})
        record.set(key, count);
}

// Lords who live here: their points are well spent, and they have seen a fight or two.
static void prepareNeighbours(const std::vector<Player*>& lords, double) {
    constexpr const char* kFirstSkills[] = {"600001", "610001", "620001"};
    for (size_t i = 0; i < lords.size(); ++i) {
        const int level = lords[i]->section("user").getInt("level");
        lords[i]->section("lord").set("levelUp", level);
        lords[i]->section("_skills").set(kFirstSkills[i % 3], std::min(3, level - 1));
        Dictionary& record = lords[i]->section("_record");
        for (auto [key, share] :
             {std::pair{"battleWin", 2}, {"battleLose", 1}, {"attackWin", 1}, {"defenseWin", 1}, {"armyKill", 90}, {"zombieBattleWin", 4}})
            record.set(key, int((level + i % 7) * share));
    }
}

static const char* addExp(Order& order) {
    if (order.number(0) < 1) return "how much?";
    gainExp(order.player, order.number(0), order.player.pushes);
    return nullptr;
}

void addLordRules(Rules& rules) {
    static constexpr WordRow words[] = {{"exp", "N: EXP for the commander", addExp}};
    addCommanderRules(rules);
    addActiveSkillRules(rules);
    rules.add(words);
    rules.add(EffectRow{officeEffect});
    rules.add(SampleRow{giveSampleLevel});
    rules.add(NeighboursRow{prepareNeighbours});
    addTreeRules(rules);
    addProfileRules(rules);
    addItemKind({3, 16, readNotes});
}

}  // namespace server
