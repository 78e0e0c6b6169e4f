/*
 * Keeps the list of blocked players, looked up by the player's uid or by the entry's uuid. `parse`
 * replaces the list and sends each entry through addToList, which keeps every uid single; the
 * searches and the removal rely on that and stop at the first match.
 */
#include "ChatShieldInfo.h"

using B = ShieldInfo;
constexpr Field<B> shieldFields[] = {
    {"name", &B::name},
    {"uuid", &B::uuid},
    {"other", &B::uid},
    SAME_NAMES(B, power, pic, abbr, repLevel, picVer),
};

void ChatShieldInfo::parse(const Array& entries) {
    list.clear();
    eachDictionary(&entries, [&](Dictionary& dict) { addToList(dict); });
}
void ChatShieldInfo::addToList(const Dictionary& dict) {
    // For a uid already listed the older entry stays as it is; the new data is dropped.
    if (isShield(dict.getString("other"))) return;
    list.push_back(CCSafeObject<ShieldInfo>::adopt(new ShieldInfo()));
    fillRecord(*list.back(), shieldFields, dict);
}
// Holds the uid by reference, so use the result only while that string lives.
static auto byUid(const std::string& uid) {
    return [&uid](const CCSafeObject<ShieldInfo>& entry) { return entry->uid == uid; };
}
bool ChatShieldInfo::isShield(const std::string& uid) const { return std::any_of(list.begin(), list.end(), byUid(uid)); }
// The list owns the entry: don't keep the bare pointer past a removal or a new parse.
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
