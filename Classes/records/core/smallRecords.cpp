#include "smallRecords.h"
#include "Ext/utils/textUtils.h"

constexpr Field<PushSettingInfo> pushSettingFields[] = {SAME_NAMES(PushSettingInfo, type, status, audio)};
void PushSettingInfo::parse(const Dictionary& dict) { fillRecord(*this, pushSettingFields, dict); }

constexpr Field<PlayerSearchInfo> searchFields[] = {
    SAME_NAMES(PlayerSearchInfo, lang, name, pic, power, uid),
    {"alliancename", &PlayerSearchInfo::allianceName},
    SAME_NAMES(PlayerSearchInfo, level, serverId, abbr),
};
PlayerSearchInfo::PlayerSearchInfo(const Dictionary* dict) {
    if (dict) fillRecord(*this, searchFields, *dict);
}

constexpr Field<ServerInfo> serverFields[] = {
    {"name", &ServerInfo::name},
    {"bRecommend", &ServerInfo::recommended},
    {"bNew", &ServerInfo::isNew},
    SAME_NAMES(ServerInfo, zone, ip, platformId, nickName, gameUid),
};
ServerInfo::ServerInfo(const Dictionary* dict) {
    if (!dict) return;
    auto number = [&](const char* key) { return dict->getString(key).empty() ? -1 : dict->getInt(key); };
    fillRecord(*this, serverFields, *dict);
    id = number("id");
    port = number("port");
    level = number("level");
}

std::string RewardItem::getItemName() const {
    switch (type) {
        case 0: return lang("105003");
        case 2: return lang("105005");
        case 4: return lang("105002");
        case 6: return lang("105115");
        default: return "";
    }
}
