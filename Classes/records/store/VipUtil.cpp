#include "VipUtil.h"
#include "Ext/LocalController.h"
#include "records/GlobalData.h"

int VipUtil::getVipLevel(long long points) {
    std::map<int, long long> needs;  // by record id, which rises with the level
    for (auto& [id, record] : *LocalController::shared()->getGroupByKey("vip"))
        if (auto* dict = dynamic_cast<Dictionary*>(record)) needs[dict->getInt("id")] = dict->getLong("point");
    int level = int(needs.size());
    for (auto need = needs.rbegin(); need != needs.rend() && need->second > points; ++need) --level;
    return level;
}

int VipUtil::getCurVipValueByKey(const std::string& key) {
    constexpr int kFirstRecord = 7000;
    const int level = getVipLevel(GlobalData::shared()->playerInfo->vipScore);
    return level < 1 ? 0 : LocalController::shared()->getObjectByKey(std::to_string(kFirstRecord - 1 + level))->getInt(key);
}
