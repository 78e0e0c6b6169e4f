#include "VipUtil.h"
#include "gameHooks.h"

int VipUtil::getVipLevel(long long points) {
    std::map<int, long long> needs;  // by record id, which rises with the level
    for (auto& [id, record] : *gameHooks().configGroup("vip"))
        if (auto* dict = dynamic_cast<Dictionary*>(record)) needs[dict->getInt("id")] = dict->getLong("point");
    int level = int(needs.size());
    for (auto need = needs.rbegin(); need != needs.rend() && need->second > points; ++need) --level;
    return level;
}
