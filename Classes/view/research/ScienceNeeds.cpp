/*
 * Turns a science's record into rows of needs, each checked against what the player has, and sums
 * up the time and the gold. needsOf adds the rows in display order: scientist, resources, items,
 * conditions, queue. The time is worked out first because the instant price and the queue check
 * both use it.
 */
#include "ScienceNeeds.h"
#include "Ext/CCCommonUtils.h"
#include "controller/city/cityShorthands.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "engine/base/convert.h"
#include "records/research/researchRules.h"

// "0;300|3;270". An entry that lacks a part is left out.
static std::vector<std::pair<int, int>> sciencePairs(const std::string& list) {
    std::vector<std::pair<int, int>> pairs;
    for (const std::string& entry : CCCommonUtils::splitString(list, "|"))
        if (const auto parts = CCCommonUtils::splitString(entry, ";"); parts.size() > 1)
            pairs.emplace_back(toInt(parts[0]), toInt(parts[1]));
    return pairs;
}

ScienceNeeds needsOf(const ScienceItemInfo& science) {
    constexpr int kScientistTime = 281;
    const ScienceController& sciences = *ScienceController::getInstance();
    const auto effect = [](int number) { return CCCommonUtils::getEffectValueByNum(number); };
    ScienceNeeds needs;
    // Only a row added with binds can clear isAllowed. Resources don't bind, as their lack is
    // priced in gold instead.
    const auto add = [&](int kind, int id, int amount, bool detail, bool binds) {
        needs.rows.push_back({kind, id, amount, isMet(kind, id, amount), detail});
        if (binds && !needs.rows.back().met) needs.isAllowed = false;
    };

    needs.scientistShare = std::max(0.f, sciences.getCrazyScientistValue(kScientistTime));
    // A share of 25 leaves 0.75 of the time; a share of 95 would leave 0.05 but is held at 0.1.
    needs.seconds = int(researchRules::seconds(science.researchTime, effect) * std::max(0.1f, (100 - needs.scientistShare) / 100));
    if (sciences.isStartAct(0)) add(Need::scientist, 0, 0, false, false);

    auto resources = sciencePairs(science.researchNeed);
    // Sorted from the highest rank down, so types 0 to 3 come out as 1, 2, 3, 0. Other types rank
    // by their own number, and equal ranks keep the record's order.
    std::ranges::stable_sort(resources, std::greater(), [](auto& entry) {
        constexpr int ranks[] = {4, 7, 6, 5};
        return entry.first >= 0 && entry.first < 4 ? ranks[entry.first] : entry.first;
    });
    for (auto [type, plain] : resources) {
        if (plain <= 0) continue;
        // The effect is in per cent: -20 multiplies the amount by 0.8. The fraction is dropped.
        const int amount =
            int(researchRules::amount(type, plain, effect) * (1 + sciences.getCrazyScientistValue(effectIds::kScientistCosts) / 100.));
        add(Need::resource, type, amount, true, false);
        const int missing = amount - CCCommonUtils::getCurResourceByType(type);
        // Types outside 0 to 3 still get their row but have no place in the array of four, so they
        // add no gold.
        if (missing <= 0 || type < 0 || type > 3) continue;
        needs.missing[type] = missing;
        needs.missingGold += CCCommonUtils::getResGlodByType(type, missing);
    }
    needs.instantGold = CCCommonUtils::getGoldByTime(needs.seconds) + needs.missingGold;

    for (auto [item, count] : sciencePairs(science.goodsNeed)) add(Need::item, item, count, true, true);
    // A condition packs science and level into one number: 123405 asks for level 5 of 123400.
    if (science.level <= 0 || science.getCondition() > 0)
        for (const std::string& condition : CCCommonUtils::splitString(science.scienceCondition, ";"))
            add(Need::scienceLevel, toInt(condition) / 100 * 100, toInt(condition) % 100, false, true);
    for (const std::string& condition : CCCommonUtils::splitString(science.buildingCondition, "|"))
        add(Need::building, toInt(condition), 0, true, true);
    // This row carries the id of the research queue that ends first in the amount's place.
    if (queues().canMakeItemByType(queueTypes::kResearch, needs.seconds) == QUEUE_NONE)
        add(Need::queue, 3, queues().getMinTimeQidByType(queueTypes::kResearch), false, false);
    return needs;
}
