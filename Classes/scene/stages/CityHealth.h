#pragma once
// How much of the city the zombies have left standing: shown over the headquarters and in the HUD.
#include "scene/cropscene/DozizedoScene.h"

class CityHealth : public CityPart {
public:
    explicit CityHealth(DozizedoScene& city) : CityPart(city) {}
    void onBuildingsUp() override { updateTDDestroyState(); }

    void updateHealth(int damage);
    void updateTDDestroyState();

private:
    bool m_destroyed = false;
};
