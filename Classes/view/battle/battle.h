#pragma once
// The windows of battles. For the replay see BattleManager, for battles over the city scene/battle/ScriptedBattles.h.
class PopupBaseView;

PopupBaseView* openBattleResult();  // of the replay's fight
PopupBaseView* openHatredRank();    // the graveyard
