// Records that the client state owns and that need only a few lines.
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/chat/ChatShieldInfo.h"
#include "records/equipment/MaterialMakeInfo.h"
#include "records/holidays/HalloweenActivityInfo.h"
#include "records/marches/QJMissileInfo.h"

constexpr Field<MaterialMakeInfo> forgingFields[] = {
    {"makeMaxNum", &MaterialMakeInfo::makeMaxNum},
    {"unlockCostGold", &MaterialMakeInfo::unlockCostGold},
    {"unlockMaterialNum", &MaterialMakeInfo::unlockMaterialNum},
    {"remainSpeedQueueTimes", &MaterialMakeInfo::remainSpeedQueueTimes},
};
void MaterialMakeInfo::setData(const Dictionary& dict) { fillRecord(*this, forgingFields, dict); }

float MaterialMakeInfo::getCostByunlockMaterialNum() const {
    auto costs = splitText(unlockCostGold, ";");
    if (unlockMaterialNum < 0 || unlockMaterialNum >= int(costs.size())) return -1;
    auto parts = splitText(costs[unlockMaterialNum], "|");
    return parts.size() == 2 ? float(toDouble(parts[1])) : -1;
}

constexpr Field<QJMissileInfo> missileFields[] = {{"id", &QJMissileInfo::missileId}, {"count", &QJMissileInfo::num}};
void QJMissileInfo::setMissileInfo(const Dictionary& dict) { fillRecord(*this, missileFields, dict); }

using W = HalloweenActivityInfo;
// clang-format off
constexpr Field<W> halloweenFields[] = {
    {"startTime", &W::startTime, worldSeconds},    {"endTime", &W::endTime, worldSeconds}, {"allianceMarchST", &W::allianceMarchST},
    {"allianceMarchED", &W::allianceMarchED},      {"nextOpenTime", &W::nextOpenTime},     {"marchLeaveTime", &W::marchLeaveTime},
};
// clang-format on
void HalloweenActivityInfo::parse(const Dictionary& params) { fillRecord(*this, halloweenFields, params); }

// --- blocked players

using B = ShieldInfo;
// clang-format off
constexpr Field<B> shieldFields[] = {
    {"name", &B::name}, {"uuid", &B::uuid}, {"other", &B::uid}, {"power", &B::power},
    {"pic", &B::pic},   {"abbr", &B::abbr}, {"repLevel", &B::repLevel}, {"picVer", &B::picVer},
};
// clang-format on

void ChatShieldInfo::parse(const Array& entries) {
    list.clear();
    eachDictionary(&entries, [&](Dictionary& dict) { addToList(dict); });
}
void ChatShieldInfo::addToList(const Dictionary& dict) {
    if (isShield(dict.getString("other"))) return;
    list.push_back(CCSafeObject<ShieldInfo>::adopt(new ShieldInfo()));
    fillRecord(*list.back(), shieldFields, dict);
}
static auto byUid(const std::string& uid) {
    return [&uid](const CCSafeObject<ShieldInfo>& entry) { return entry->uid == uid; };
}
bool ChatShieldInfo::isShield(const std::string& uid) const { return std::any_of(list.begin(), list.end(), byUid(uid)); }
ShieldInfo* ChatShieldInfo::getShieldInfo(const std::string& uuid) const {
    for (auto& entry : list)
        if (entry->uuid == uuid) return entry;
    return nullptr;
}
std::string ChatShieldInfo::getUuid(const std::string& uid) const {
    auto found = std::find_if(list.begin(), list.end(), byUid(uid));
    return found == list.end() ? "" : (*found)->uuid;
}
void ChatShieldInfo::removeFromList(const std::string& uid) {
    if (auto found = std::find_if(list.begin(), list.end(), byUid(uid)); found != list.end()) list.erase(found);
}
