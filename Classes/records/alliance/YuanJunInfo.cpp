#include "YuanJunInfo.h"

constexpr Field<YuanJunInfo> reinforcementFields[] = {
    {"allianceId", &YuanJunInfo::allianceId},
    {"arrivalTime", &YuanJunInfo::arrivalTime, worldSeconds},
    SAME_NAMES(YuanJunInfo, heroId, heroLevel, name, pic, picVer, power),
    {"startTime", &YuanJunInfo::startTime, worldSeconds},
    {"state", &YuanJunInfo::state},
    {"totalTroops", &YuanJunInfo::num},
    {"uid", &YuanJunInfo::uid},
    {"uuid", &YuanJunInfo::uuid},
};

void YuanJunInfo::parseInfo(const Dictionary& dict) {
    fillRecord(*this, reinforcementFields, dict);
    if (pic.empty() || pic == "0") pic = "g044";
    if (heroId == "0") heroId.clear();
    if (Array* list = dict.getArray("soldiers")) soldiers = list;
    if (Array* list = dict.getArray("generals")) generals = list;
}
