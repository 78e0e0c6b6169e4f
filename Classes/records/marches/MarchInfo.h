#pragma once
// One march: on its way, staying at its target, or coming back. It always goes from `startIndex` to `targetIndex`, also on the way home.
// Times are milliseconds of the world clock.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include "records/world/worldGrid.h"
#include <map>

struct MarchSoldierInfo {
    int id = 0;  // the class of soldier, from 1
    int total = 0, dead = 0;
};

// What the map does with a march's drawing at its next update.
enum MarchDrawState : int {
    kDrawMoving = -1,
    kDrawBattle = 0,
    kDrawBattleShown = 1,
    kDrawRemove = 2,
    kDrawArrived = 3,
    kDrawLeft = 4,
    kDrawCleared = 5
};

class MarchInfo {
public:
    std::string uuid, parentUuid, team;  // `team`: the march that leads the rally
    std::string ownerUid, ownerName, allianceTag, targetAlliance, officer, countryFlag = "UN";
    std::string skinId, skinEnd;  // "sid", "set"
    int serverId = 0;             // whose map it was read for
    int startIndex = 0, targetIndex = 0;
    MarchOwner owner = kForeignMarch;
    WorldCityType targetType = kEmptyTile;
    MarchMethodType method = kAttackMarch;
    MarchState state = kMarchGoing;
    int color = 0;
    double startTime = 0, endTime = 0, duration = 0;
    double rallyTime = -1;    // "tct"
    std::vector<int> pieces;  // durations of a broken line's parts
    int sat = 0, spt = 0, spl = 0, teamMarchType = 0, reinforceLock = 0;
    bool speedLimited = false, returnLimited = false;
    double returnTime = 0;

    std::map<int, MarchSoldierInfo> soldiers, leaderSoldiers;  // by class
    int heroId = 0, monsterLevel = 0, monsterCount = 0;
    bool hasLeader = false;
    std::string missileId;
    struct Window {
        double start = 0, end = 0;
    };
    std::map<std::string, Window> statuses;

    // A missile to another kingdom flies in two steps, each a march.
    struct Steps {
        bool cross = false;
        std::string uuid1, uuid2;
        int time1 = 0, time2 = 0, point1 = 0, point2 = 0, srcServerId = 0, serverId = 0;
        double endTime = 0;  // of both
    } steps;

    // While it stays.
    int load = 0, collected = 0;
    float gatherSpeed = 0;  // a second
    double gatherStart = 0, speedChangeTime = 0, exploreStart = 0, exploreEnd = 0;
    std::string discoveryId;
    int territoryState = 0, territoryLevel = 0;
    double territoryStartTime = 0, territoryUpdateTime = 0;

    // Of its drawing.
    int tag = 0;
    MarchDrawState drawState = kDrawMoving;
    bool redraw = false;          // the route has changed
    bool provisionalEnd = false;  // the server gave none
    double velocityX = 0, velocityY = 0;
    float heading = 0;

    void fill(const Dictionary& dict);         // from a list or a push that tells the whole march
    void updateRoute(const Dictionary& dict);  // "sp", "dp" and the times
    void updateInfo(const Dictionary& dict);
    void updateStay(const Dictionary& dict);
    void updateStatuses(const Dictionary* windows);
    void updateSoldiers(const Dictionary& dict);
    void parseMarchTime(const Array* pieces);
    void updateHeroInfo(const Dictionary& dict);

    bool isOwn() const { return owner == kOwnMarch; }
    bool hasFallen() const;                                                               // only a messenger comes home
    int farIndex() const { return state == kMarchReturning ? startIndex : targetIndex; }  // the end that isn't home
    Vec2 getStartPoint() const;
    Vec2 getEndPoint() const;
    bool isStep1March() const { return uuid == steps.uuid1; }
    bool isStep2March() const { return uuid == steps.uuid2; }
    bool isStep1Over() const;
    double lastEndTime() const { return steps.cross ? steps.endTime : endTime; }
    double getDigEndTime() const;
    Color3B getMarchColor() const;

    // The piece of the line that it is on now. `from` and `to` are view points; `middle` is the throne's, around which the line breaks.
    int getCurrentLineIndex() const;
    double getCurrentLineTotalTime() const;
    double getCurrentLineTimeLeft() const;
    void calculateCurrentLine(Vec2 from, Vec2 to, Vec2 middle, Vec2& start, Vec2& end) const;
    Vec2 calculateCurrentLineLeft(Vec2 from, Vec2 to, Vec2 middle, Vec2 position) const;  // from there to the piece's end
    Vec2 getCurrentPos(Vec2 from, Vec2 to, Vec2 middle) const;

    // --- for features to come; nobody uses these yet
    bool isStatus(const std::string& name) const;
    bool isDelay() const { return isStatus("501010"); }
    bool isLightning() const { return isStatus("501000"); }
};

// Where a line crosses the diamond of half-size `half` around `middle`, nearest to `from` first.
std::vector<Vec2> crossingsOfDiamond(Vec2 from, Vec2 to, Vec2 middle, Vec2 half);
std::vector<Vec2> lineThroughCentre(Vec2 from, Vec2 to, Vec2 middle);  // its ends, and where it meets the centre's border
