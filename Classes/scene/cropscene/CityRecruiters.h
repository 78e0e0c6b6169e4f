#pragma once
// Members of alliances that take in everybody: they walk the streets until the player has joined one. A tap shows whose they are.
#include "DozizedoScene.h"

class CityRecruiters : public CityPart {
public:
    explicit CityRecruiters(DozizedoScene& city);
    void onBuildingsUp() override;  // asks which alliances send somebody

private:
    void initAllianceMC(const Dictionary& reply);
    std::vector<WeakObject<Node>> m_recruiters;
};
