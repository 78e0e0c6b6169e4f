#pragma once
// The world map's scene. It is the entrance to its parts, each of which has a header of its own:
//     ground()     the land, the camera's place, and what tile lies where
//     streaming()  asks the server for tiles, and has them drawn
//     tiles()      what stands on them, and their marks
//     territory()  what alliances hold
//     marches()    lines and figures
//     effects()    cities that move, loot, bombs
//     taps()       what a finger opens
//     guide()      what the tutorial points to
#include "Ext/GUI/HFViewport.h"
#include "Ext/GUI/OnScreen.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"

class DynamicTiledMap;
class MapCompass;
class MapEffects;
class MapGuide;
class MapMarches;
class MapStreaming;
class MapTaps;
class MapTerritory;
class MapTiles;

// From the back to the front. Things of one sort lie together, so that they are drawn at once. All but the last are in view points.
struct MapLayers {
    Node *floor, *edges, *lines;  // flat on the ground
    Node* objects;                // what stands, ordered by `mapDepth`
    Node *items, *plates, *labels;
    Node *particles, *figures, *effects;
    Node *masks, *bars;
    Node* screen;  // in window points, and never tilted
};

class WorldMapView final : public Layer, public WorldMap, private ITouchDelegate {
public:
    static WorldMapView* create(Vec2 centre, MapType type, int serverId) { return createNode<WorldMapView>(centre, type, serverId); }
    static WorldMapView* instance() { return static_cast<WorldMapView*>(shown()); }  // null in any other scene
    WorldMapView();
    ~WorldMapView() override;
    using Layer::init;
    bool init(Vec2 centre, MapType type, int serverId);
    void onEnter() override;
    void onExit() override;
    void update(float seconds) override;

    const MapLayers& layers() const { return m_layers; }
    HFViewport& viewport() const { return *m_viewport; }
    DynamicTiledMap& ground() const { return *m_ground; }
    MapCompass& compass() const { return *m_compass; }
    MapStreaming& streaming() const { return *m_streaming; }
    MapTiles& tiles() const { return *m_tiles; }
    MapTerritory& territory() const { return *m_territory; }
    MapMarches& marches() const { return *m_marches; }
    MapEffects& effects() const { return *m_effects; }
    MapTaps& taps() const { return *m_taps; }
    MapGuide& guide() const { return *m_guide; }

    void glideTo(Vec2 tile, std::function<void()> then = nullptr);  // in a second
    void onFocusMyCity();
    void goHome();  // also from the launch centre, whose land is another
    void gotoMonsterAndOpen(Vec2 tile);
    void changeServer(int serverId);
    static bool isExplained();  // an ally has said what the land is good for
    bool isExplaining() const { return m_words.isRunning(); }
    void clearPopupView();  // the back key: closes what is open on the map, else leaves it

    void updateDynamicMap(Vec2 tile = {-1, -1}, int type = -1) override;
    void followNews(Vec2 tile = {-1, -1}, int type = -1) override;
    void redrawAll() override;
    void createCity(WorldCityInfo& tile) override;
    bool updateMarchTarget(MarchInfo& march, double now, float seconds) override;
    void showTroopInfo(const std::string& uuid, bool open) override;
    void autoFollowZombieMarch() override;
    void afterMonsterDead(int index) override;
    void addBombAction(int index) override;
    void trebuchetAttack(int index) override;
    void doTeleport(int arrives, int index, const std::string& ownerName) override;
    void doAllianceArea(int placed, int index, int tileType) override;
    void doAddResTile(int index, int tileType, int resourceType) override;
    void resetAAreaInfo(int centre, int size) override;
    void onRefreshAAreaBuilding(int index, int state, bool isResourcePoint) override;
    worldGrid::Place middle() const override;
    Vec2 getViewPointByTilePoint(Vec2 tile, int server = -1) const override;
    void gotoTilePoint(Vec2 tile, bool forceRequest = false, int server = -1) override;
    void setLocked(bool locked) override;
    void onExperienceAni(int stamina) override;
    void leaveWorld() override;

    // --- for features to come; nobody uses these yet
    bool isCityType(Touch* touch) const;

private:
    void explainLand();
    void addLayers();
    void addViewport();
    void lean();
    void fitFog();
    void visitKingdom(int serverId);
    void setScrolling(bool scrolling);

    bool onBeginScroll(const Vec2&) override;
    void onEndScroll(const Vec2&) override;
    void autoMoveEnd() override { setScrolling(false); }
    void onSingleTouchBegin(const Vec2& point) override;
    void onSingleTouchEnd(const Vec2& point) override;
    void onSetScale(float) override { fitFog(); }
    void onEndZoom(float scale) override;
    using ITouchDelegate::onSingleTouchBegin, ITouchDelegate::onSingleTouchEnd;

    MapLayers m_layers{};
    Node* m_table = nullptr;  // what leans away from the eye
    Node* m_fog = nullptr;
    HFViewport* m_viewport = nullptr;
    DynamicTiledMap* m_ground = nullptr;
    MapCompass* m_compass = nullptr;
    std::unique_ptr<MapStreaming> m_streaming;
    std::unique_ptr<MapTiles> m_tiles;
    std::unique_ptr<MapTerritory> m_territory;
    std::unique_ptr<MapMarches> m_marches;
    std::unique_ptr<MapEffects> m_effects;
    std::unique_ptr<MapTaps> m_taps;
    std::unique_ptr<MapGuide> m_guide;
    bool m_scrolls = false;
    Observers m_observers{this};
    Timer m_buttonsBack{this}, m_opening{this}, m_words{this};
};
