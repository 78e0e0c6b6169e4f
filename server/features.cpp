// The features of the server. Each adds its rows in server/NAME/NAMERules.cpp, and rows of one sort run in this order.
#include "engine/base/log.h"
#include "server/handlers.h"
#include <algorithm>
#include <cstring>

namespace server {

void addRewardRules(Rules& rules);
void addSessionRules(Rules& rules);
void addCityRules(Rules& rules);
void addQueueRules(Rules& rules);
void addItemRules(Rules& rules);
void addPaymentRules(Rules& rules);
void addStoreRules(Rules& rules);
void addTroopRules(Rules& rules);
void addResearchRules(Rules& rules);
void addLordRules(Rules& rules);
void addHeroRules(Rules& rules);
void addEquipmentRules(Rules& rules);
void addLotteryRules(Rules& rules);
void addMailRules(Rules& rules);
void addChatRules(Rules& rules);
void addAllianceRules(Rules& rules);
void addAllianceServiceRules(Rules& rules);
void addBattleRules(Rules& rules);
void addMarchRules(Rules& rules);
void addWorldRules(Rules& rules);
void addReportRules(Rules& rules);
void addAllianceWarRules(Rules& rules);
void addQuestRules(Rules& rules);
void addStageRules(Rules& rules);
void addEventRules(Rules& rules);
void addContestRules(Rules& rules);
void addAllianceEventRules(Rules& rules);
void addHolidayRules(Rules& rules);
void addDailyRewardRules(Rules& rules);
void addExplorationRules(Rules& rules);
void addAccountRules(Rules& rules);
void addCityViewRules(Rules& rules);
void addSocialRules(Rules& rules);
void addTutorialRules(Rules& rules);

// clang-format off: a line each, so that two can add theirs
static constexpr void (*features[])(Rules&) = {
    addSessionRules,
    addCityRules,
    addItemRules,
    addPaymentRules,
    addStoreRules,
    addTroopRules,
    addQueueRules,  // before a job ends, the army has eaten
    addResearchRules,
    addLordRules,
    addHeroRules,
    addEquipmentRules,
    addMailRules,
    addAllianceRules,
    addAllianceServiceRules,
    addBattleRules,
    addMarchRules,
    addWorldRules,
    addReportRules,
    addChatRules,
    addAllianceWarRules,
    addQuestRules,
    addStageRules,
    addEventRules,
    addContestRules,
    addAllianceEventRules,
    addHolidayRules,
    addDailyRewardRules,
    addLotteryRules,
    addExplorationRules,
    addAccountRules,
    addCityViewRules,
    addSocialRules,
    addTutorialRules,
};
// clang-format on

Rules& rules() {
    static Rules all = [] {
        Rules rules;
        addRewardRules(rules);
        for (auto add : features) add(rules);
        return rules;
    }();
    return all;
}

// Sorted, so that they are found by halving. Of two rows with one name the later holds, and the log says so.
template <class Row> static void addNamed(std::vector<Row>& rows, const Row& row, const char* Row::* name) {
    const auto place =
        std::ranges::lower_bound(rows, std::string_view(row.*name), {}, [&](const Row& each) { return std::string_view(each.*name); });
    if (place == rows.end() || std::strcmp((*place).*name, row.*name) != 0) return void(rows.insert(place, row));
    logWarn("server: two rows for {}", row.*name);
    *place = row;
}
void Rules::add(const HandlerRow& row) { addNamed(handlers, row, &HandlerRow::name); }
void Rules::add(const EventRow& row) { addNamed(events, row, &EventRow::name); }
void Rules::add(const WordRow& row) { addNamed(words, row, &WordRow::word); }
void Rules::add(const LateWordRow& row) { addNamed(lateWords, row, &LateWordRow::push); }
void Rules::add(const MendRow& row) {  // they run in this order
    const auto hasItsName = [&](const MendRow& each) { return std::string_view(each.name) == row.name; };
    if (std::ranges::any_of(mends, hasItsName)) logWarn("server: two rows for {}", row.name);
    mends.push_back(row);
}

}  // namespace server
