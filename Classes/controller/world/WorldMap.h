#pragma once
// What requests, pushes and the world's clock ask of the map while it is shown. `WorldMapView` answers.
//     if (WorldMap* map = WorldMap::shown()) map->createCity(tile);
// Tiles are given by index or by point, in the kingdom that is looked at; server -1 is that kingdom too.
#include "engine/base/geometry.h"
#include "records/world/place.h"
#include <string>

class Dictionary;
class MarchInfo;
class WorldCityInfo;

class WorldMap {
public:
    static WorldMap* shown() { return s_shown; }  // null in any other scene

    // Data. The map sends "world.get" itself and hears of its end.
    virtual void updateDynamicMap(Vec2 tile = {-1, -1}, int type = -1) = 0;  // asks again, around a tile or the map's middle
    virtual void followNews(Vec2 tile = {-1, -1}, int type = -1) = 0;        // likewise for a push, at a pace of its own
    virtual void redrawAll() = 0;                                            // marches and tiles, as after a time in the background
    virtual void createCity(WorldCityInfo& tile) = 0;                        // draws a tile anew

    // Marches.
    virtual bool updateMarchTarget(MarchInfo& march, double now, float seconds) = 0;  // true: it got a new figure
    virtual void showTroopInfo(const std::string& uuid, bool open) = 0;
    virtual void autoFollowZombieMarch() = 0;

    // What happens on tiles.
    virtual void afterMonsterDead(int index) = 0;
    virtual void addBombAction(int index) = 0;
    virtual void trebuchetAttack(int index) = 0;
    virtual void doTeleport(int arrives, int index, const std::string& ownerName) = 0;  // 1: the city lands there; else it leaves
    virtual void doAllianceArea(int placed, int index, int tileType) = 0;               // 1: placed; else withdrawn
    virtual void doAddResTile(int index, int tileType, int resourceType) = 0;
    virtual void resetAAreaInfo(int centre, int size) = 0;
    virtual void onRefreshAAreaBuilding(int index, int state, bool isResourcePoint) = 0;

    // The camera.
    virtual worldGrid::Place middle() const = 0;  // what the middle of the window shows
    virtual Vec2 getViewPointByTilePoint(Vec2 tile, int server = -1) const = 0;
    virtual void gotoTilePoint(Vec2 tile, bool forceRequest = false, int server = -1) = 0;  // changes the kingdom, if need be
    virtual void setLocked(bool locked) = 0;                                                // neither drags nor taps
    virtual void onExperienceAni(int stamina) = 0;                                          // shows what a march has cost
    virtual void leaveWorld() = 0;

protected:
    ~WorldMap() = default;
    static inline WorldMap* s_shown = nullptr;
};

// What the map opens once it stands and its tiles have come: one of these. It outlives a change of scene.
struct AwaitedOnMap {
    int tile = 0;                                                          // its popup
    std::string march;                                                     // its panel, and the map follows it
    int moveTo = 0;                                                        // the offer to move the player's city there,
    std::string invitationMail;                                            // if a letter invites to it
    int placeAt = 0;                                                       // the window that places something there:
    std::string territory;                                                 // a territory's building, or else
    int field = 0;                                                         // an alliance's field of that kind
    int place() const { return tile ? tile : moveTo ? moveTo : placeAt; }  // 0: wherever the march is
    bool operator==(const AwaitedOnMap&) const = default;
};
void awaitOnMap(AwaitedOnMap wanted);  // in place of what was awaited before
const AwaitedOnMap& awaitedOnMap();
AwaitedOnMap takeAwaited();  // by the map alone

// Shows a tile, from whatever scene; `open`: with its popup, once its data are there.
void showOnWorldMap(worldGrid::Place place, bool open = false);
void showOnWorldMap(worldGrid::Place place, AwaitedOnMap wanted);
void showState(int kingdom);  // the player's city there, or else its Capitol
void showOwnState();          // wherever in it the map is already
