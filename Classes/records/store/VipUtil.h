#pragma once
// VIP levels and what they give. The benefits count only while the player's VIP time runs.
#include <string>

class Dictionary;

struct VipUtil {
    static void read(const Dictionary& vip);  // "vip" of the init data, of a used item and of the push
    static constexpr int kTopLevel = 10;
    static int getVipLevel(long long points);  // 1 is the lowest; 0 without configuration
    static int getVipItemValueByKey(const std::string& id, const std::string& key);
    static int getCurVipValueByKey(const std::string& key);  // of the player's own level; 0 while it isn't active
    static int valueAtLevel(int level, const std::string& key);
    static int ownLevel();
    static bool isActive();
    static bool wasEverActive();
};

struct VipConstants {
    static constexpr int VIP_DATA_ID_OFFSET = 7000;  // the record of level 1
};
