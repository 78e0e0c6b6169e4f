#include "smallRecords.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/resourceUtils.h"
#include "Ext/utils/textUtils.h"
#include "ResourceInfo.h"
#include "records/core/notices.h"

// clang-format off
constexpr Field<ResourceInfo> resourceFields[] = {
    {"silver", &ResourceInfo::silver}, {"food", &ResourceInfo::food}, {"wood", &ResourceInfo::wood},       {"iron", &ResourceInfo::iron},
    {"stone", &ResourceInfo::stone},   {"chip", &ResourceInfo::chip}, {"diamond", &ResourceInfo::diamond},
};
// clang-format on

void ResourceInfo::fill(const Dictionary& dict) {
    for (auto& field : resourceFields)
        if (!dict.getString(field.key).empty()) storeField(*this, field, dict.objectForKey(field.key));
}

void ResourceInfo::setResourceData(const Dictionary* dict) {
    if (!dict) return;
    for (const char* key : {"wood", "iron", "stone", "food"})
        if (dict->has(key)) CCCommonUtils::amountChange(key, dict->getInt(key));
    fill(*dict);
    postNotification(notice::resourcesChanged);
}

constexpr Field<PushSettingInfo> pushSettingFields[] = {
    {"type", &PushSettingInfo::type}, {"status", &PushSettingInfo::status}, {"audio", &PushSettingInfo::audio}};
void PushSettingInfo::parse(const Dictionary& dict) { fillRecord(*this, pushSettingFields, dict); }

constexpr Field<PlayerSearchInfo> searchFields[] = {
    {"lang", &PlayerSearchInfo::lang},
    {"name", &PlayerSearchInfo::name},
    {"pic", &PlayerSearchInfo::pic},
    {"power", &PlayerSearchInfo::power},
    {"uid", &PlayerSearchInfo::uid},
    {"alliancename", &PlayerSearchInfo::allianceName},
    {"level", &PlayerSearchInfo::level},
    {"serverId", &PlayerSearchInfo::serverId},
    {"abbr", &PlayerSearchInfo::abbr},
};
PlayerSearchInfo::PlayerSearchInfo(const Dictionary* dict) {
    if (dict) fillRecord(*this, searchFields, *dict);
}

constexpr Field<ServerInfo> serverFields[] = {
    {"name", &ServerInfo::name},
    {"bRecommend", &ServerInfo::recommended},
    {"bNew", &ServerInfo::isNew},
    {"zone", &ServerInfo::zone},
    {"ip", &ServerInfo::ip},
    {"platformId", &ServerInfo::platformId},
    {"nickName", &ServerInfo::nickName},
    {"gameUid", &ServerInfo::gameUid},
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
