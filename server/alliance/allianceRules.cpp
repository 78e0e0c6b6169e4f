/*
 * Puts the alliance rules together: a new game starts outside any alliance, a member's init reply
 * carries his alliance in full and leaves the field out for others, and further groups of rules
 * add themselves through their own functions.
 */
#include "allianceStore.h"

namespace server {

static void startWithoutAlliance(Player& player, double) {
    player.section("user").set("isfirstJoin", 1);
    player.state->set("sanBuQuStage", 0);
}

static void fillAlliance(Player& player, double, Dictionary& init) {
    if (const Alliance* alliance = allianceOf(player)) init.setObject(describeAlliance(*alliance, player), "alliance");
}

void addAllianceRules(Rules& rules) {
    using namespace alliances;
    rules.add(StartRow{startWithoutAlliance});
    rules.add(InitRow{fillAlliance});
    for (auto add : {addJoiningRules, addRankRules, addSettingRules, addListRules, addBoardRules, addOfficeRules, addSampleRules})
        add(rules);
}

}  // namespace server
