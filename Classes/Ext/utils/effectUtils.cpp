#include "effectUtils.h"
#include "configUtils.h"
#include "engine/base/convert.h"
#include "prices.h"
#include "records/GlobalData.h"
#include "records/alliance/AllianceRecords.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/troops/RefitState.h"
#include "textUtils.h"
#include "utilHooks.h"
#include <cmath>

using namespace CCCommonUtils;

template <class Map> static auto valueIn(const Map& map, const typename Map::key_type& key) {
    auto found = map.find(key);
    return found == map.end() ? typename Map::mapped_type() : found->second;
}

// Times of states are world seconds; -1 has no end.
static float timedStates(int effect) {
    auto found = effectState().statusEffectMap.find(effect);
    if (found == effectState().statusEffectMap.end()) return 0;
    float sum = 0;
    for (auto& state : found->second)
        if (effectState().isRunning(state.stateId)) sum += state.effVal;
    return sum;
}

float CCCommonUtils::getEffectValueByNum(int effect, bool) {
    auto& sources = utilHooks();
    float sum = timedStates(effect) + sources.generalEffect(effect) + sources.heroEffect(effect) + sources.equipmentEffect(effect);
    sum += valueIn(effectState().effectMap, effect) + getVipEffectValueByNum(effect) + getOfficerValueByNum(effect) +
           getTerritoryEffectValueByNum(effect) + getFacilitiesValueByNum(effect) + refits().effect(effect);
    return player().isInAlliance() ? sum + valueIn(allianceState().scienceEffects, effect) : sum;
}

int CCCommonUtils::getVipEffectValueByNum(int effect) {
    return data().getWorldTime() < player().vipEndTime ? valueIn(effectState().vipEffectMap, effect) : 0;
}

int CCCommonUtils::getOfficerValueByNum(int effect) {
    int sum = 0;
    for (const std::string& office : {player().officer, player().unOfficer}) {
        if (office.empty()) continue;
        const std::vector<std::string> numbers = splitString(getPropById(office, "para1"), ";"),
                                       values = splitString(getPropById(office, "para2"), ";");
        for (size_t i = 0; i < numbers.size() && numbers.size() == values.size(); ++i)
            if (toInt(numbers[i]) == effect) sum += toInt(values[i]);
    }
    return sum;
}

float CCCommonUtils::getTerritoryEffectValueByNum(int effect) {
    if (data().territoryPositiveEffect <= 0 || (effect == effectIds::kGathering && !data().isFieldInTerritory)) return 0;
    float sum = 0;
    for (auto& territory : data().territoryStatusList) sum += utilHooks().territoryEffect(territory.itemId, territory.level, effect);
    return sum;
}

float CCCommonUtils::getFacilitiesValueByNum(int effect) {
    float sum = 0;
    for (auto& slot : player().facilityBuffs) {
        if (slot.endTime * 100LL <= data().getWorldTime()) continue;
        for (auto& entry : splitString(getPropById(std::to_string(slot.itemId), "effect"), "|")) {  // "effect;value;..."
            std::vector<std::string> parts = splitString(entry, ";");
            if (parts.size() != 3 || toInt(parts[0]) != effect) continue;
            sum += toInt(parts[1]);
            break;
        }
    }
    return sum;
}

float CCCommonUtils::getPropertyValueFromOfficer(const std::string& effects, const std::string& heroId) {
    const HeroInfo* hero = ownHero(heroId);
    if (!hero) return 0;
    float sum = 0;
    for (auto& group : splitString(effects, "|")) {
        std::optional<float> best;
        for (auto& number : splitString(group, ";"))
            if (number.find_first_not_of("0123456789") == number.npos)
                best = std::max(best.value_or(-100000), valueIn(hero->allEffects, toInt(number)));
        sum += best.value_or(0);
    }
    return std::fabs(sum);
}

bool CCCommonUtils::hasSpeedEffect(int type) { return utilHooks().speedUpEnd(type) > data().getTimeStamp() * 1000.0; }
int CCCommonUtils::getSpeedEffectTime(int type) {
    return hasSpeedEffect(type) ? int(utilHooks().speedUpEnd(type) / 1000 - data().getTimeStamp()) : 0;
}

static float curve(std::string_view name, int step) {
    const std::string key = "k" + std::to_string(step);
    if (name == "cd_gold") return valueIn(data().cdGoldMap, key);
    if (name == "resource_cost") return valueIn(data().resourceCostMap, key);
    if (name == "resource_num1") return valueIn(data().resourceNum1Map, key);
    if (name == "resource_num2") return valueIn(data().resourceNum2Map, key);
    return valueIn(data().resourceNum3Map, key);
}
int CCCommonUtils::getGoldByTime(int seconds) { return prices::ofTime(curve, seconds); }
int CCCommonUtils::getResGlodByType(int resourceType, int amount) { return prices::ofResource(curve, resourceType, amount); }
