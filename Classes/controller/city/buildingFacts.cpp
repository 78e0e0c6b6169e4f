#include "buildingFacts.h"
#include "Ext/CCCommonUtils.h"
#include "records/GlobalData.h"
#include "records/city/FunBuildInfo.h"
#include "records/city/buildingTypes.h"
#include "records/core/effectIds.h"

int maxBuildLevel(int type) {
    constexpr int kHighest = 30;
    const GlobalData& data = *GlobalData::shared();
    const int limit = type == buildingTypes::kMissileSilo ? data.playerMaxK6 : std::min(kHighest, data.playerMaxK3);
    return limit > 0 ? limit : kHighest;
}

int buildSeconds(const FunBuildInfo& building) {
    const int seconds = int(building.time / (1 + CCCommonUtils::getEffectValueByNum(effectIds::kBuildingSpeed) / 100));
    return building.time > 0 ? std::max(1, seconds) : 0;  // 0 seconds couldn't be bought
}

std::string buildingPicture(int type) {
    const int art = GlobalData::shared()->cityArtSet;
    return CCCommonUtils::getPropById(std::to_string(type), "pic") + (art ? "_" + std::to_string(art) : "") + ".png";
}
