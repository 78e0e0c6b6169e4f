#pragma once
// The ground of the world map, and the node that the camera moves. A view point is a place in it; a tile point is a tile's x and y in
// its kingdom. Nine kingdoms lie side by side, the one that is looked at in the middle: they are laid anew when the camera crosses a
// border.
#include "Ext/GUI/VQTMXTiledMap.h"
#include "engine/scene/scene.h"

class WorldMapView;

// Shades a kingdom in which the player can do nothing.
class VQMapMaskLayer : public LayerColor {
public:
    static VQMapMaskLayer* create(int serverId);

    // --- for features to come; nobody uses these yet
    int getserverId() const { return m_serverId; }

private:
    int m_serverId = 0;
};

class DynamicTiledMap : public VQTMXTiledMap {
public:
    static constexpr const char *kFile = "WorldMap.tmx", *kWasteLandFile = "WorldMap1.tmx";
    static DynamicTiledMap* create(WorldMapView& view, Vec2 centre);  // null: its file can't be read

    // Of the tile's middle. Server -1: the kingdom that is looked at.
    Vec2 getViewPointByTilePoint(Vec2 tile, int serverId = -1) const;
    Vec2 getTilePointByViewPoint(Vec2 point) const;  // in whatever kingdom lies there; beyond 0 to 1200 in the waste land
    int getServerIdByViewPoint(Vec2 point) const;    // -1: none
    int indexAt(Vec2 point) const;                   // 0: no tile
    // Of a point that is measured from its kingdom's corner.
    static Vec2 getTileMapPointByViewPoint(Vec2 point);
    static Vec2 getTileMapPointByViewPointF(Vec2 point);

    Vec2 viewCentre() const;  // what the middle of the window shows
    Vec2 centreTile() const { return m_lastCentre; }
    Vec2 shownTile() const;  // the same, or over waste land the kingdom's nearest
    Vec2 positionFor(Vec2 viewPoint) const;
    void centreOn(Vec2 viewPoint) { setPosition(positionFor(viewPoint)); }
    bool staysInKingdom(Vec2 slide) const;  // when it moves so far over the window
    // Within the ground that is laid out, or so many times as far from its middle.
    bool isLaidOut(Vec2 viewPoint, float times = 1) const;
    std::vector<Vec2> laidOutTiles() const;

    using Node::setPosition;
    void setPosition(const Vec2& position) override;
    void updateDynamicMap(Vec2 tile = {-1, -1}, int type = -1);  // without a tile: lays the ground out anew, too
    void askAgainAtNextMove() { m_isStale = true; }
    void coverGround(Vec2 tile, bool covered);  // no tree stands where something else does

    void showCoordinates() const;
    void onShowMapMask();

private:
    explicit DynamicTiledMap(WorldMapView& view) : m_view(view) {}
    Vec2 blockAt(Vec2 point) const;
    Vec2 originOf(int serverId) const;
    bool keepInLaunchCentre();
    bool crossBorder();
    bool isNeedUpdate();
    void askBorders();

    WorldMapView& m_view;
    VQTMXTiledMap* m_wasteLand = nullptr;
    Vec2 m_lastCentre, m_requestCentre;
    bool m_isStale = false;
};
