#pragma once
// The windows of the last line's stages. Its map is a scene, scene/stages/TDStageSelectScene.h.
#include <string>
#include <vector>

class PopupBaseView;
struct TurretCard;

PopupBaseView* openStageDetail(int stage);
PopupBaseView* openStageBox(int stage);
PopupBaseView* openStageResult(int stage, int stars);                    // reports the battle that has just ended; 0 stars: it is lost
PopupBaseView* openZombieHint(int kind);                                 // the battle goes on when it closes, as after the next
PopupBaseView* openStagePause();                                         // the battle goes on when it closes
PopupBaseView* openStagePlot(const std::vector<std::string>& plot);      // what is said before a battle; then it goes on
PopupBaseView* openCardSelection(const std::vector<TurretCard>& cards);  // who comes, of more than there are places
