#pragma once
// The ground that isn't the player's yet. The server's switch decides how he gets it: as big tiles that he buys when the main building
// allows, or as zones that he wins from the zombies, the gate and its towers moving outwards with him.
#include "CityZoneBuild.h"
#include "scene/cropscene/DozizedoScene.h"

class CityLand : public CityPart {
public:
    explicit CityLand(DozizedoScene& city);
    void onBuildingsUp() override;
    void onTick(int) override { refreashTile(); }

    SpeBuild* tile(int bigTileId) const;             // null: open, or none
    CityZoneBuild* zoneBuilding(int blockId) const;  // the cloud of the block that is fought for, else its cover
    CityZoneBuild* front() const;                    // the cloud of the block that is fought for; null: there is none
    Node* touchAreaOf(int zone) const;               // null: the zone isn't fought for
    void refreashTile();
    void updateCityZone();
    void onMoveWarCityZone(int clickId);
    void pointAtNext();                // the zone that is next, or the box of its block
    void searchCurrent();              // as if the player had tapped the zone that is next
    void leaveZone();                  // its window has closed
    void openTileSoon(int bigTileId);  // gold buys what is missing

    int selectedZone = -1;  // the one that was last touched
    bool warRunning = false;

private:
    bool takeTap(Touch* touch);
    void unLockTile(int bigTileId);
    bool openIfBuiltOn(const CityZoneBlock& block);
    CityZoneBuild* addCover(const CityZoneBlock& block, bool foughtFor);
    void moveDefences(const CityZoneBuild* front);
    void claimWithoutReward();

    std::map<int, CCSafeObject<SpeBuild>> m_tiles;
    std::map<int, CCSafeObject<CityZoneBuild>> m_zones;
    std::vector<CCSafeObject<CityZoneBuild>> m_zoneBuildings;  // with the cover under the cloud
    std::map<int, Vec2> m_homes;                               // of the gate's and the towers' sites, as the map has them
    CCSafeObject<Node> m_coverLayer, m_cloudLayer, m_signLayer;
    Timer m_opening{this}, m_return{this};
    int m_shownZone = 0;  // the one that was next when the zones were drawn
    int m_claimed = 0;    // the block that was asked for
};
