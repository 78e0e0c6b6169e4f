#pragma once
// Above the city: sun, rain, birds and the plane.
#include "DozizedoScene.h"

class CitySky : public CityPart {
public:
    explicit CitySky(DozizedoScene& city);
    static bool checkDayTime();  // by the device's clock
    void onBuildingsUp() override;
    void onTick(int count) override;

    void showSunshine();
    void showRain();
    void onDragonFly();
    void onCrowOnFly();
    bool isRaining() const { return m_rainEnd.isRunning(); }

    // --- for features to come; nobody uses these yet
    void showSnow();

private:
    void strike();
    void setSunAngle();
    void checkCalendar();
    void showGlassEffect(bool shown);

    CCSafeObject<Node> m_sun, m_shower, m_glass, m_dragon, m_crows[2];
    int m_dayOfMonth = 0;
    Timer m_sunTurns{this}, m_rainEnd{this}, m_strikes{this};
};
