// How the special buildings and the land plug in, and what other features ask the city about them.
#include "CityLand.h"
#include "CitySpecials.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/tell.h"
#include "RescueHelicopter.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "view/city/TileOpenView.h"

void DozizedoScene::closeRings() {
    DozizedoBaseScene::closeRings();
    part<CitySpecials>().closeRing();
}

bool DozizedoScene::onShowSpeBtnsView(float x, float y, int id) {
    DozizedoBaseScene::closeRings();
    return part<CitySpecials>().onShowSpeBtnsView({x, y}, id);
}

void DozizedoScene::onMoveToSpeBuildAndPlay(int id, bool keep) { part<CitySpecials>().onMoveToSpeBuildAndPlay(id, keep); }
void DozizedoScene::setShowSpeBuildNameLayer(bool shown) { part<CitySpecials>().onNamesShown(shown); }
void DozizedoScene::updateCityZone() { part<CityLand>().updateCityZone(); }
void DozizedoScene::onMoveWarCityZone(int clickId) { part<CityLand>().onMoveWarCityZone(clickId); }

void DozizedoScene::unlockCityZoneReward(int blockId) {
    if (CityZoneBuild* building = part<CityLand>().zoneBuilding(blockId)) building->unlockCityZoneReward();
}

void DozizedoScene::helicopterCall() {
    RescueHelicopter* helicopter = part<CitySpecials>().helicopter();
    if (!helicopter) return;
    helicopter->addFlyCount();
    helicopter->launch();
}

void DozizedoScene::signboardCallBack() {
    if (buildings().getMainCityLv() < buildings().getFuDaoOpenLv()) toast("102118", buildings().getFuDaoOpenLv());
    else sceneSwitch().gotoScene(kIslandScene);
}

constexpr WindowRow windows[] = {
    {"TileOpenView",
     []() -> PopupBaseView* {
         PopupBaseView* view = TileOpenView::create(9994);
         openPanel(view);
         return view;
     }},
};

void registerSpecialBuildings() { features::add(windows); }
