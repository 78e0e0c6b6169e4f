#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char missionsChanged[] = "request_init_rescue_infor";
constexpr char prisonChanged[] = "msg_prison_state_changed";
constexpr char captiveRenamed[] = "msg_change_convict_NAME";
constexpr char prisonLoot[] = "prison.loot";  // posted when a lash has paid
}
