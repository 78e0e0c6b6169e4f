#pragma once
// What alliances hold on the map: buildings, borders and areas. Also the edges of the land itself.
#include "MapTiles.h"
#include "engine/base/weak.h"

class MapTerritory {
public:
    explicit MapTerritory(WorldMapView& view) : m_view(view) {}

    void drawBorder(const TileBrush& brush) const;
    void drawBuilding(const TileBrush& brush);
    void drawEdges();  // of the kingdom or the launch centre, where the ground is laid out

    void doAllianceArea(bool placed, int index, int tileType);
    void resetAAreaInfo(int centre, int size);
    void onRefreshAAreaBuilding(int index, int state, bool isResourcePoint);

    void addAllianceArea(int centre, bool own);  // a square of eleven tiles, whose names show while a finger is down
    void onShowAAreaLb(bool shown);
    void addConflictArea();  // how far the influence of the cities in sight reaches

private:
    void addOutline(const TileBrush& brush) const;
    void addTip(const TileBrush& brush) const;

    WorldMapView& m_view;
    WorldGroundItem m_edges, m_conflicts;
    std::vector<WeakObject<Node>> m_areaNames;
};
