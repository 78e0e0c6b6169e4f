#include "FriendInfo.h"
#include "records/fillRecord.h"

// Of two keys for one field the later holds.
constexpr Field<FriendInfo> friendFields[] = {
    {"pic", &FriendInfo::pic},
    {"picVer", &FriendInfo::picVer},
    {"serverId", &FriendInfo::serverId},
    {"relation", &FriendInfo::relation},
    {"stat", &FriendInfo::relation},
    {"vipEndTime", &FriendInfo::vipEndTime},
    {"allianceId", &FriendInfo::allianceId},
    {"vipLevel", &FriendInfo::vipLevel},
    {"uid", &FriendInfo::uid},
    {"friendUid", &FriendInfo::uid},
    {"crossFightSrcServerId", &FriendInfo::crossFightSrcServerId},
    {"offLineTime", &FriendInfo::offLineTime},
    {"gmFlag", &FriendInfo::gmFlag},
    {"name", &FriendInfo::name},
    {"online", &FriendInfo::online},
    {"rank", &FriendInfo::rank},
    {"power", &FriendInfo::power},
    {"abbr", &FriendInfo::abbr},
    {"lang", &FriendInfo::lang},
    {"mainBuildingLevel", &FriendInfo::mainBuildingLevel},
    {"description", &FriendInfo::description},
};

FriendInfo* FriendInfo::create(const Dictionary& dict) {
    FriendInfo* info = create();
    info->updateInfo(dict);
    return info;
}

void FriendInfo::updateInfo(const Dictionary& dict) { fillRecord(*this, friendFields, dict); }

std::string FriendInfo::nameWithServer() const {
    const std::string tag = allianceId.empty() || abbr.empty() ? "" : "(" + abbr + ")";
    return tag + name + "#" + std::to_string(serverId);
}
