#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char armyChanged[] = "armyNumChange";
constexpr char armyDataChanged[] = "msg_update_army_data";
constexpr char troopsShownChanged[] = "msg_troops_change";
constexpr char troopsBack[] = "msg_troops_back";
constexpr char troopsReady[] = "msg_quick_troops";  // String "building;0"
constexpr char troopsHarvested[] = "msg_quick_troops_harvest";
constexpr char specialTroopsChanged[] = "special_solder_update";
constexpr char chosenTroopsChanged[] = "msg_troops_soldier_update";
constexpr char armyTypeChanged[] = "msg.army.user.refresh";
constexpr char healingBegun[] = "go.to.healthing";
constexpr char promotionDone[] = "msg_soldier_transfrom_update";
constexpr char promotionUpgraded[] = "msg_soldier_transfrom_levelup";  // Integer: the kind of its random points
constexpr char promotionGift[] = "msg_soldier_transfrom_firstlevelup";
}
