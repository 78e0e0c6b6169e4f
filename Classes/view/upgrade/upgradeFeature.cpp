// How the build menu and the upgrade windows plug in.
#include "BuildListView.h"
#include "BuildUpgradeView.h"
#include "BuildUpgradeView2.h"
#include "Ext/GUI/WindowKit.h"
#include "UnlockViews.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"

using namespace buildingTypes;

// The buildings are those of the sample city; where the player has none of the type, nothing opens.
template <class View, int type> static PopupBaseView* ofBuilding() {
    const int id = FunBuildController::getInstance()->getMaxLvBuildByType(type);
    return id ? asPanel(View::create(id)) : nullptr;
}

constexpr WindowRow upgradeWindows[] = {
    {"BuildListView", [] { return asPanel(BuildListView::create(29)); }},
    {"BuildUpgradeView", ofBuilding<BuildUpgradeView, kHeadquarters>},
    {"BuildUpgradeView.new", [] { return asPanel(BuildUpgradeView::create(kFarm, 29)); }},
    {"BuildUpgradeView.panels", ofBuilding<BuildUpgradeView, kPrison>},
    {"BuildUpgradeView.rows", ofBuilding<BuildUpgradeView, kDepot>},
    {"BuildUpgradeView.unit", ofBuilding<BuildUpgradeView, kInfantryBarracks>},
    {"BuildUpgradeView2", ofBuilding<BuildUpgradeView2, kDepot>},
    {"BuildUpgradeView2.unit", ofBuilding<BuildUpgradeView2, kTrapWorks>},
    {"BuildUpgradeView2.words", ofBuilding<BuildUpgradeView2, kAssistanceCentre>},
    {"Show424000TipView", [] { return asDialog(Show424000TipView::create(kVehicleFactory)); }},
    {"Show424000TipView.land", [] { return asDialog(Show424000TipView::create(9994)); }},
    {"UpgradeUnlockDetailView", [] { return asDialog(UpgradeUnlockDetailView::create("403000", 0)); }},
    {"UpgradeUnlockDetailView.soldier", [] { return asDialog(UpgradeUnlockDetailView::create("107100", 1)); }},
};

void registerUpgrade() { features::add(upgradeWindows); }
