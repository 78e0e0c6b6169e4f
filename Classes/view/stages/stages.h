#pragma once
// The windows of the last line's stages. Its map is a scene, scene/stages/TDStageSelectScene.h.
#include <string>
#include <vector>

class Node;
class PopupBaseView;
struct TurretCard;

// A window of this folder with buttons that the tutorial points to. Null: there is none such.
//     a stage, and what begins the city's defence: any name; a district: "attack", "instant"; what tells of one: "close"
struct GuidedStageWindow {
    virtual Node* getGuideNode(const std::string& name) = 0;

protected:
    ~GuidedStageWindow() = default;
};

PopupBaseView* openStageDetail(int stage);
PopupBaseView* openStageBox(int stage);
PopupBaseView* openStageResult(int stage, int stars);                    // reports the battle that has just ended; 0 stars: it is lost
PopupBaseView* openZombieHint(int kind);                                 // the battle goes on when it closes, as after the next
PopupBaseView* openStagePause();                                         // the battle goes on when it closes
PopupBaseView* openStagePlot(const std::vector<std::string>& plot);      // what is said before a battle; then it goes on
PopupBaseView* openCardSelection(const std::vector<TurretCard>& cards);  // who comes, of more than there are places
