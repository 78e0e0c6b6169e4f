#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char stagesOfLineChanged[] = "TDStageSelectScene::refreshView";  // stars, boxes
constexpr char lineEnergyChanged[] = "notice_update_strength";
constexpr char lineRewards[] = "TD_STAGE_RESULT";  // what a victory gave has come
constexpr char lineSwept[] = "msg_refresh_tdstage_detailview";
constexpr char cityHealthChanged[] = "qhTDHealth";  // the city's, or what is left of its battle
constexpr char defencePrize[] = "qhTDPrize";        // it has come: the lists of the records
constexpr char defenceKill[] = "qhTDKillZombie";    // Dictionary: the reply, with what it gave
constexpr char defenceStart[] = "startTDBattle";    // String: "pushBattle"
constexpr char defenceEntered[] = "msg_quest_vaz_enter";
constexpr char defenceLeft[] = "msg_quest_vaz_cancel";
}
