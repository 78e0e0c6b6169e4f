/*
 * Fills a building's record from two sources and answers questions about it. The tables pair each
 * key of a dictionary with the member that it fills. The configuration comes first, for it gives
 * the type and the texts and sets the progress back to zero; the server's reply is then laid over
 * it. Requirements are checked against the buildings in the shared cityState().
 */
#include "FunBuildInfo.h"
#include "Ext/utils/textUtils.h"
#include "buildingTypes.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/fillRecord.h"

using F = FunBuildInfo;

// Whatever both the configuration and the server know, under the same names.
constexpr Field<F> sharedFields[] = {
    SAME_NAMES(F, exp, silver, wood, stone, food, iron, time),
    {"rebirth_time", &F::rebirthTime},
    {"rebirth_cost_food", &F::rebirthCostFood},
    {"rebirth_cost_wood", &F::rebirthCostWood},
    {"rebirth_cost_iron", &F::rebirthCostIron},
    {"rebirth_cost_stone", &F::rebirthCostStone},
    {"clone_time", &F::cloneTime},
    {"clone_diamond", &F::cloneDiamond},
    {"clone_cost_food", &F::cloneCostFood},
    {"clone_cost_wood", &F::cloneCostWood},
    {"clone_cost_iron", &F::cloneCostIron},
    {"clone_cost_stone", &F::cloneCostStone},
    SAME_NAMES(F, item, science, building),
};

// "id" stands here twice, so a record fresh from the configuration has its item id as building id
// too. The server's tables touch neither.
constexpr Field<F> configFields[] = {
    {"id", &F::buildKey},
    {"id", &F::type},
    SAME_NAMES(F, name, description, destip, tip, information, pic, open, num),
    {"prison_time", &F::prisonTime},
    {"executable_time", &F::executableTime},
    {"open_arms", &F::openArms},
};

constexpr Field<F> serverFields[] = {
    SAME_NAMES(F, level, uuid, pos),
    {"destroy_time", &F::destroyTime},
    {"opType", &F::opType},
    {"starNum", &F::starNum},
    {"is_stationed", &F::isStationed},
    {"heroId", &F::heroId},
    {"updateTime", &F::updateTime, worldSeconds},
    {"effectTime", &F::effectTime, worldSeconds},
    {"refreshTime", &F::refreshTime, worldSeconds},
    SAME_NAMES(F, para1, para2, para3, para4, para5, nextLevelParas),
};

void FunBuildInfo::SetInfoFromXml(const Dictionary* config) {
    if (!config) return;
    fillRecord(*this, configFields, *config);
    fillRecord(*this, sharedFields, *config);
    int sum = 0, at = 0;
    // All levels so far; the map has each level's own.
    const std::string powers = config->getString("power");
    // "100;250;450" gives level 1 100, level 2 150 and level 3 200. An empty part uses up no level
    // number. A total below the one before counts as 0, and the next level is reckoned from that
    // lower total.
    for (auto part : splitText(powers, ";")) {
        if (part.empty()) continue;
        int upTo = toInt(part);
        powerByLevel[++at] = std::max(0, upTo - sum);
        sum = upTo;
    }
    picOrder = CCCommonUtils::splitString(config->getString("pic_order"), ";");
    level = pendingConfirm = para1 = para2 = para3 = destroyTime = prevExp = 0;
    para4 = para5 = 0;
    updateTime = refreshTime = effectTime = 0;
    nextLevelParas.clear();
    goldWait = false;
}

void FunBuildInfo::SetInfoFromServer(const Dictionary* dict) {
    if (!dict) return;
    fillRecord(*this, sharedFields, *dict);
    fillRecord(*this, serverFields, *dict);
    limitValue = 9999;
    // The texts are read from para1 upwards until a number is missing: with para1, para2 and
    // para4, only the first two are kept.
    for (int n = 1;; ++n) {
        const std::string key = "para" + std::to_string(n);
        if (!dict->has(key)) break;
        paraTexts[n] = dict->getString(key);
    }
    // Must come last, since it picks its entry by the level that the reply has just set.
    readLevelInfo();
}

// The cafeteria's amount stands in the list of what its levels bring.
void FunBuildInfo::readLevelInfo() {
    if (type != buildingTypes::kDiner) return;
    levelInfoValue = 0;
    // Entries are taken by their place, counted from 0, not by a level written in them. At level
    // 1, "0,0;7;8,100|1,0;7;8,150" gives 150: second entry, third part, second value. If the level
    // has no entry or the entry is too short, 0 remains.
    auto entries = splitText(information, "|");
    if (level < 0 || level >= int(entries.size())) return;
    if (auto parts = splitText(entries[level], ";"); parts.size() >= 3)
        if (auto values = splitText(parts[2], ","); values.size() >= 2) levelInfoValue = toInt(values[1]);
}

bool FunBuildInfo::stands(int type, int level) {
    // The type comes from the key: 403000001 / 1000 = 403000. A building being upgraded counts
    // with the level it still has.
    for (auto& [id, other] : cityState().buildingMap)
        if (buildingIds::typeOf(id) == type && other.level >= level &&
            (other.state == buildingState::idle || other.state == buildingState::upgrading))
            return true;
    return false;
}

bool FunBuildInfo::isUnLock() const {
    if (building.empty()) return true;
    // "403000;5|407000;3" asks for both buildings, at levels 5 and 3 or higher. An entry that
    // lacks a type or a level keeps the building locked.
    for (auto entry : splitText(building, "|")) {
        auto parts = splitText(entry, ";");
        if (parts.size() < 2 || parts[0].empty() || parts[1].empty() || !stands(toInt(parts[0]), toInt(parts[1]))) return false;
    }
    return true;
}

// "1,0;10001|2,0;10002,5": entries of levels, each with text keys and their numbers.
std::string FunBuildInfo::getInfomationByLv(int wanted) const {
    std::string text;
    bool found = false;
    for (auto entry : splitText(information, "|")) {
        bool first = true;
        for (auto part : splitText(entry, ";")) {
            auto values = splitText(part, ",");
            // A first part of exactly two values is the entry's heading, and its first value is
            // the level. For level 2 in the example above, the first entry is left at its heading,
            // and the second yields the text 10002 with the number 5. An entry without such a
            // heading continues the text once the level has been found.
            if (std::exchange(first, false) && values.size() == 2) {
                if (toInt(values[0]) != wanted) break;
                found = true;
                continue;
            }
            if (!found) break;
            // A text key may have two numbers at most; longer parts are passed over.
            if (part.empty() || values.size() > 3) continue;
            std::vector<std::string> numbers;
            for (size_t i = 1; i < values.size(); ++i) numbers.push_back(std::to_string(toInt(values[i])));
            text += langWith(values[0], numbers);
        }
    }
    return text;
}

std::string FunBuildInfo::toJson() const {
    Value json;
    // Carries the building id; the item id goes out as "type".
    json.set("itemId", buildKey);
    json.set("uuid", uuid);
    json.set("name", name);
    json.set("icon", icon);
    json.set("pic", pic);
    json.set("pos", pos);
    json.set("level", level);
    json.set("type", type);
    return json.toJson();
}
