#pragma once
// Somebody in the city who leads to customer support.
#include "DozizedoScene.h"

class CCLabelVQ;
class SpeBuild;

class HelpDesk : public CityPart {
public:
    explicit HelpDesk(DozizedoScene& city);
    ~HelpDesk() override;
    void onBuildingsUp() override;
    void onTick(int count) override;

private:
    void typeOffer(int letters);
    void onElvaChatClick();

    CCSafeObject<SpeBuild> m_desk;
    CCSafeObject<CCLabelVQ> m_offer;
    Timer m_typing{this};
};
