#pragma once
// How the city shows that it is threatened or hit.
#include "DozizedoScene.h"

class CityAlarms : public CityPart {
public:
    explicit CityAlarms(DozizedoScene& city);
    void onTick(int count) override;
    void onTouched() override { removeAlarmArrow(false); }

    void showAlarmLight();  // a lamp jumps up in the middle and flies to the HUD
    static void alarmLightFlyEnd();
    void removeAlarmArrow(bool clearSetting);
    void showBlinkRed(float seconds);
    void shake(int type, float seconds);  // 1 nods, 2 a short jolt, 3 trembles that long
    void moveToWatchTowerCrash();
    FunBuild* getWatchTowerNode() const;

    // --- for features to come; nobody uses these yet
    void initAlarmArrow();
    void addDefenseFailEffect();

private:
    void showMissileEffect();
    void showFireBuild(bool burns);

    CCSafeObject<Node> m_gas, m_rubble, m_arrow;
    bool m_burns = false;
    Timer m_arrowTime{this}, m_gasTime{this};
};
