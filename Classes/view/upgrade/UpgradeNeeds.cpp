#include "UpgradeNeeds.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/LocalController.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/city/buildingSteps.h"
#include "controller/items/ToolController.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "records/GlobalData.h"
#include "records/research/ScienceInfo.h"

using namespace CCCommonUtils;

static int capped(long long value) { return int(std::min<long long>(value, INT_MAX)); }

static int levelOfScience(int id) {
    const auto& sciences = scienceInfo().scienceMap;
    auto found = sciences.find(id);
    return found == sciences.end() ? -1 : found->second.level;
}

bool isMet(int kind, int id, int amount) {
    switch (kind) {
        case Need::resource: return isEnoughResourceByType(id, amount);
        case Need::item: return tools().isItemEnough(id, amount);
        case Need::building: return FunBuildInfo::stands(id - id % 1000, id % 1000);
        case Need::scienceLevel: return levelOfScience(id) >= amount;
        case Need::science: return levelOfScience(id) > 0;
        default: return false;
    }
}

// "200048;2|200049;1". False when an entry lacks a part; it is left out.
static bool eachPair(const std::string& list, const std::function<void(int, int)>& visit) {
    bool whole = true;
    for (auto entry : splitText(list, "|")) {
        if (entry.empty()) continue;
        auto parts = splitText(entry, ";");
        if (parts.size() > 1 && !parts[0].empty() && !parts[1].empty()) {
            visit(toInt(parts[0]), toInt(parts[1]));
        } else {
            logWarn("need \"{}\" lacks a part and is skipped", entry);
            whole = false;
        }
    }
    return whole;
}

static void findBuilder(UpgradeNeeds& needs) {
    needs.queueId = queues().canMakeItemByType(queueTypes::kBuilding, 1);
    if (needs.queueId != QUEUE_NONE) return;
    needs.canUpgrade = false;
    needs.queueId = queues().getMinTimeQidByType(queueTypes::kBuilding);
    if (needs.queueId == QUEUE_NONE) logWarn("there is no builder");
    else needs.rows.push_back({Need::queue, 3, needs.queueId});
}

UpgradeNeeds needsOf(const FunBuildInfo& building, ScienceRows sciences) {
    UpgradeNeeds needs;
    if (building.level >= maxBuildLevel(building.type)) return needs;
    if (building.time < 0) logWarn("building {} takes {} seconds", building.type, building.time);
    needs.seconds = buildSeconds(building);
    needs.isAllowed = building.type > 0 && buildingSteps::atRest(building.state);
    auto add = [&](int kind, int id, int amount, bool detail = false) {
        return needs.rows.emplace_back(Need{kind, id, amount, isMet(kind, id, amount), detail}).met;
    };

    // A price without its curve is the largest int.
    long long gold = 0;
    for (auto [type, amount] : {std::pair{1, building.stone}, {2, building.iron}, {3, building.food}, {0, building.wood}}) {
        if (amount <= 0 || add(Need::resource, type, amount)) continue;
        needs.missing[type] = getNeedCountByTypeAndCurrNum(type, amount);
        gold += getResGlodByType(type, needs.missing[type]);
    }
    eachPair(building.item, [&](int id, int count) {
        const ToolInfo& item = tools().getToolInfoById(id);
        const int held = item.getCNT();
        const double price = item.denyBuy == 1 ? 0 : item.price;
        if (add(Need::item, id, count, price <= 0)) return;
        needs.missingItems[id] = count - held;
        if (price > 0) gold += capped(saturated((count - held) * price));
        else needs.isAllowed = false;
    });
    needs.missingGold = capped(gold);
    needs.instantGold = capped(gold + getGoldByTime(needs.seconds));

    for (const std::string& id : splitString(building.science, ";")) {
        const bool met = isMet(Need::science, toInt(id), 0);
        if (!met || sciences == ScienceRows::all) add(Need::science, toInt(id), 0, true);
        needs.isAllowed &= met;
        if (!met && sciences == ScienceRows::firstMissing) break;
    }
    if (!eachPair(building.building, [&](int type, int level) { needs.isAllowed &= add(Need::building, type + level, 0); }))
        needs.isAllowed = false;

    needs.canUpgrade = needs.isAllowed;
    findBuilder(needs);
    // For no gold it is ordinary work.
    needs.canInstant = needs.instantGold > 0 ? needs.isAllowed : needs.canUpgrade;
    return needs;
}

std::optional<RentOffer> rentOffer(int queueId, int jobSeconds) {
    constexpr long long kDay = 86400;
    const auto& rules = buildings().buildingBase;
    const long long unit = rules[FunBuildController::kRentSeconds];
    const QueueInfo* queue = queues().getQueueInfoById(queueId);
    const double now = GlobalData::shared()->getWorldTime();
    if (unit <= 0 || !queue || queue->endTime == 0 || !queue->isIdle(now) || queue->endTime - now >= jobSeconds) return std::nullopt;
    const int left = int(std::max(0., queue->endTime - now));
    const long long units = std::max(1LL, (jobSeconds - left + unit - 1) / unit);
    return RentOffer{
        int((units * unit + kDay - 1) / kDay), capped(units * unit), capped(units * rules[FunBuildController::kRentPrice]), left};
}

std::string missingBuildingsText(const std::string& list) {
    std::string names;
    eachPair(list, [&](int type, int level) {
        if (!FunBuildInfo::stands(type, level))
            names += (names.empty() ? "" : ",") + getNameById(std::to_string(type)) + " " + lang("102272", level);
    });
    return lang("102130") + " " + names;
}

std::string lockOf(int buildingType) {
    const FunBuildInfo building(LocalController::shared()->getObjectByKey(std::to_string(buildingType)));
    return building.isUnLock() ? "" : missingBuildingsText(building.building);
}
