#pragma once
// The windows of the troops, as other features open them. Each answers the window, or null when there is nothing to show.
#include <string>

class Node;
class PopupBaseView;
struct MarchSetUp;

// Of a barracks or the trap works. The tutorial gives a limit for the food to spend, and has the button lit.
PopupBaseView* openTraining(int buildingId, int guideValue = 0, bool guideHighlight = false);
PopupBaseView* openBatchProgress(int buildingId);
PopupBaseView* openUnit(const std::string& unitId, int buildingId);
PopupBaseView* openHospital(int buildingId);  // the wounded, or the healing while one runs
PopupBaseView* openRefit(int soldierClass);
PopupBaseView* openRefitSkill(int soldierClass, int pointType, bool leadsToRefit = true);
PopupBaseView* openSkillTexts(const std::string& name, const std::string& description, const std::string& icon);
PopupBaseView* openTroops();
PopupBaseView* openFormation(int index);

PopupBaseView* openMarchSetUp(const MarchSetUp& setUp);  // the map asks `world().openMarchDeploy`, which checks first
PopupBaseView* openCityZoneMarch(int zoneId);

// A window of these with buttons that the tutorial points to. Null: there is none such, or it is off.
//     training: any name, and "immediate"; hospital: any name; march: "attack", "quick"
struct GuidedTroopsWindow {
    virtual Node* getGuideNode(const std::string& name) = 0;

protected:
    ~GuidedTroopsWindow() = default;
};
