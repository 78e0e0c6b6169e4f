#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char replayBattle[] = "battle_replay_battle";
constexpr char battleRound[] = "battle_sequence_index";
constexpr char battleRoundResult[] = "battle_sequence_result";
constexpr char moveCamera[] = "msg_move_to_position";  // Dictionary
constexpr char battleEnds[] = "guide_battle_end";
constexpr char battleBegins[] = "guide_begin1";
constexpr char battleGoesOn[] = "guide_begin2";
constexpr char collectTroops[] = "guide_collect_troops";
constexpr char soldiersShoot[] = "guide_soldier_shoot";
constexpr char zombiesFlee[] = "guide_zombie_escape";
constexpr char hideOuterSoldiers[] = "hide_outwall_soldier";
constexpr char kaAppears[] = "ka_appear";
constexpr char kaGone[] = "msg_guide_remove_kaAppearView";
constexpr char tankAppears[] = "tank_appear";
}
