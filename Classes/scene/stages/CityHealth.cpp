#include "CityHealth.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/FunBuild.h"
#include "view/hud/UIComponent.h"

void CityHealth::updateHealth(int damage) {
    if (FunBuild* main = m_city.getFunBuildByBuild(buildingIds::kHeadquarters)) main->refreshHealthValue(damage);
}

void CityHealth::updateTDDestroyState() {
    const bool destroyed = stageState().towerDefenseInfo.healthValueState == 1;
    if (m_destroyed == destroyed) return;
    m_destroyed = destroyed;
    UIComponent* hud = UIComponent::getInstance();
    if (!hud) return;
    if (destroyed) hud->onShowTDDestroyEff();
    else hud->onHideTDDestroyEff();
}
