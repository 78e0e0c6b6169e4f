#pragma once
// The player's flag on its pole in the middle of the city. A tap on it opens his troops.
#include "DozizedoScene.h"

class CityFlag : public CityPart {
public:
    explicit CityFlag(DozizedoScene& city);
    void onBuildingsUp() override;

    void showFlag();
    void hideFlag() { m_flag->removeAllChildren(); }

    // --- for the tutorial, which hears when they are over
    void raisingFlag();
    void moveToFlag();

private:
    CCSafeObject<Node> m_flag;
    Timer m_step{this};
};
