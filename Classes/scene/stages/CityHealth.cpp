#include "CityHealth.h"
#include "records/data.h"
#include "records/stages/StageConfig.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/FunBuild.h"
#include "view/hud/UIComponent.h"

void CityHealth::updateHealth(int damage) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->updateHealth();
    if (FunBuild* main = m_city.getFunBuildByBuild(buildingIds::kHeadquarters)) main->refreshHealthValue(damage);
}

// A city that the zombies have destroyed wins a point back every five minutes.
void CityHealth::regainHealth() {
    QHTowerDefenseInfo& health = stageState().towerDefenseInfo;
    if (health.healthValueState != 1 || health.lastHealthTime <= 0) return;
    const int points = int((data().getTimeStamp() - health.lastHealthTime) / kRepairSeconds);  // several after a while on the map
    if (points < 1) return;
    health.lastHealthTime += points * kRepairSeconds;
    health.healthValue = std::min(health.healthValue + points, kCityHealth);
    if (health.healthValue == kCityHealth) health.healthValueState = 0;
    updateHealth(0);
    updateTDDestroyState();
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
