/*
 * Reads the player's VIP data into the shared player record and answers questions about it. The
 * level isn't stored: it follows from the score and the thresholds of the configuration, and leads
 * to the record that holds its benefits.
 */
#include "VipUtil.h"
#include "Ext/LocalController.h"
#include "records/data.h"
#include "records/fillRecord.h"

constexpr Field<PlayerInfo> vipFields[] = {
    {"score", &PlayerInfo::vipScore},
    {"vipEndTime", &PlayerInfo::vipEndTime, worldSeconds},
    {"nextDayScore", &PlayerInfo::vipNextDayScore},
    {"loginDays", &PlayerInfo::vipLoginDays},
};
void VipUtil::read(const Dictionary& vip) { fillRecord(player(), vipFields, vip); }

int VipUtil::getVipLevel(long long points) {
    // By record id, which rises with the level.
    std::map<int, long long> needs;
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("vip"))
        if (auto* dict = dynamic_cast<Dictionary*>(record)) needs[dict->getInt("id")] = dict->getLong("point");
    // Starts at the top and steps down past each threshold above the points. With needs of 0, 100
    // and 500, 100 points give level 2: reaching a threshold is enough.
    int level = int(needs.size());
    for (auto need = needs.rbegin(); need != needs.rend() && need->second > points; ++need) --level;
    return level;
}

int VipUtil::getVipItemValueByKey(const std::string& id, const std::string& key) {
    const Dictionary* record = LocalController::shared()->getGroupByKey("vip")->getDictionary(id);
    return record ? record->getInt(key) : 0;
}

int VipUtil::valueAtLevel(int level, const std::string& key) {
    // Level 3 is record 7002.
    return getVipItemValueByKey(std::to_string(VipConstants::VIP_DATA_ID_OFFSET - 1 + level), key);
}

int VipUtil::getCurVipValueByKey(const std::string& key) { return isActive() ? valueAtLevel(ownLevel(), key) : 0; }
int VipUtil::ownLevel() { return getVipLevel(player().vipScore); }
bool VipUtil::isActive() { return player().vipEndTime > data().getWorldTime(); }
bool VipUtil::wasEverActive() { return player().vipEndTime > 0; }
