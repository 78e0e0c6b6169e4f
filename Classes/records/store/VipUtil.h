#pragma once

struct VipUtil {
    static int getVipLevel(long long points);                // 1 is the lowest; 0 without configuration
    static int getCurVipValueByKey(const std::string& key);  // of the player's own level
};
