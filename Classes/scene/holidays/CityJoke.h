#pragma once
// April's joke: zombies seem to break into the city, as the player sees in a battle that is played over it.
#include "scene/cropscene/DozizedoScene.h"

class CityJoke : public CityPart {
public:
    explicit CityJoke(DozizedoScene& city);
    void onBuildingsUp() override;  // asks whether he is to be fooled

    static void onFoolGetFinish();     // the joke is over
    static void onFoolBattleFinish();  // likewise, but the city has really fallen
};
