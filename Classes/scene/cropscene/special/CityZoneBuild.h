#pragma once
// The two special buildings of a city that is won zone by zone: the cover over a block that is still locked, and the cloud of the block
// that is being fought for, with its zones, the enemy's strength and at last the reward. They lie over everything, in layers of their own.
#include "SpeBuild.h"
#include "records/city/cityTiles.h"

class CityLand;

class CityZoneBuild : public SpeBuild {
public:
    static CityZoneBuild* create(DozizedoBaseScene& city, CityLand& land, int itemId);
    void onExit() override;

    Node* getMovePosition() const override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void addZombieAction();
    void unlockCityZoneReward();
    void tapCloud();  // leads to the zone and opens its window

private:
    CityZoneBuild(DozizedoBaseScene& city, CityLand& land, int itemId) : SpeBuild(city, itemId), m_land(land) {}
    bool isCloud() const { return m_itemId >= specialIds::kZoneClouds; }
    bool isMarkTouched(Touch* touch) const;
    Node* ofZone(const char* prefix, int zone) const { return member(prefix + std::to_string(zone)); }
    void onClickThis() override;
    void tint(Color3B color) override;

    void setUpCloud();
    void showRewardBox(Node* box);
    void showCover(Node* cover);
    void showStrength(Node* plate);
    void pointToNextZone();
    void openZoneWindow();
    void onCityZoneWar();
    void onCityZoneWarReturn();
    void onCityZoneWarEnd();
    void createUnlockCityUnit(int number);
    void holdHud(bool held);
    void endWar();

    CityLand& m_land;
    CityZoneBlock m_block;
    CCSafeObject<Node> m_zoneEffect;
    bool m_holdsHud = false;
    int m_fallen = 0;
    Timer m_window{this}, m_return{this}, m_falling{this};
};
