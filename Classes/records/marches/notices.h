#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char staminaChanged[] = "msg_currentStamine";
constexpr char marchUpdated[] = "msg_march_update";  // with its uuid
constexpr char firstKill[] = "world.first.kill";     // with the push's params
constexpr char vipWanted[] = "world.open.vip";
constexpr char researchWanted[] = "world.open.research";  // with the science's id
constexpr char enemiesChanged[] = "enemy_info_list_change";
constexpr char warningChanged[] = "enemy_info_change";
constexpr char missileChanged[] = "missile.changed";
constexpr char formationsChanged[] = "msg.troops.format.update";
}
