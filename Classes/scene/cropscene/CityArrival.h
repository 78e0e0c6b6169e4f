#pragma once
// What features ask of the server, and tell the player, as soon as the city stands.
#include "DozizedoScene.h"

class CityArrival : public CityPart {
public:
    using CityPart::CityPart;
    void onBuildingsUp() override;

private:
    Timer m_rename{this};
};
