#include "FriendInfo.h"
#include "records/fillRecord.h"

// Of two keys for one field the later holds.
constexpr Field<FriendInfo> friendFields[] = {
    SAME_NAMES(FriendInfo, pic, picVer, serverId, relation),
    {"stat", &FriendInfo::relation},
    SAME_NAMES(FriendInfo, vipEndTime, allianceId, vipLevel, uid),
    {"friendUid", &FriendInfo::uid},
    SAME_NAMES(FriendInfo, crossFightSrcServerId, offLineTime, gmFlag, name, online, rank, power, abbr, lang, mainBuildingLevel),
    SAME_NAMES(FriendInfo, description),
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
