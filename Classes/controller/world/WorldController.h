#pragma once
// What the client knows of the shared world: tiles, marches, favourites, kingdoms and stamina. Each frame it moves and ends the marches, in
// whatever scene. It is gone at logout: ask for it each time (`world()`), and keep indexes and uuids, not records. No lookup adds one.
#include "records/marches/MarchInfo.h"
#include "records/marches/marchRules.h"
#include "records/world/WorldCityInfo.h"
#include "records/world/place.h"
#include "records/world/worldRecords.h"
#include <deque>
#include <unordered_map>

enum MapType : int { kDefaultMap = 0, kNormalMap = 1, kCrossMap = 2, kOtherMap = 3 };

// `haveOwner`: whether somebody holds the target. For a ruin, how long it is searched: `kRuinTimes` is the first of four durations.
enum TargetOwner : int { kUnowned = 0, kOwned = 1, kRuinTimes = 2 };

// A march from the popup that wants it, through its set-up, to the order.
struct MarchSetUp {
    worldGrid::Place target;
    int haveOwner = kUnowned;
    int troopLimit = 0;
    int method = -1;  // -1: by the target
    int rallyWait = -1;
    std::string team;
    int targetType = 0;
    float timeFactor = 0;
    int bountyItem = 0;
    // What the player chooses there.
    Dictionary* soldiers = nullptr;  // counts by id
    int heroId = 0, itemId = 0;
};

class WorldController {
public:
    static WorldController* getInstance();
    void purge();  // the map is left

    // --- clock
    double getTime() const { return worldNow(); }
    void resetTime(double serverMilliseconds);
    void update(float seconds);

    // --- geometry
    static constexpr int kTileWidth = 256, kTileHeight = 128;
    static constexpr int kBlockWidth = 1204 * kTileWidth, kBlockHeight = 1204 * kTileHeight;  // a kingdom and its waste land
    static constexpr Vec2 kBlocksCentre{1.5f * kBlockWidth, 1.5f * kBlockHeight};             // of the 3 by 3 that are shown
    static Vec2 getPointByIndex(int index);                                                   // no tile: (1, 1)
    static Vec2 getPointByMapTypeAndIndex(int index, MapType) { return getPointByIndex(index); }
    static int getIndexByPoint(Vec2 point, int width = -1, int height = -1);  // 0: no tile
    static bool isInMap(Vec2 point) { return getIndexByPoint(point) != 0; }
    static Vec2 getChangePointByTypeNum(int number);  // the middle of 3 by 3, then its ring
    static std::string getCityUrlByLv(int) { return "29outcity.png"; }
    static bool isFourGrid(WorldCityType type);
    static bool isAboutResTile(WorldCityType type) { return isOneOf(type, {kResourceTile, kDiscoveryTile, kCostlyDiscoveryTile}); }
    int getSelfCityIndex() const;  // 0: it has fallen
    Vec2 getSelfPoint() const;     // then (-1, -1)

    // --- the map that is shown
    void enterMap(MapType type = kDefaultMap) { currentMapType = type ? type : getMapTypeByDefault(); }
    MapType getMapTypeByDefault() const;
    bool isInWorldScene() const;
    bool isFirstRebuild = false;  // of a city whose lord had never seen the world: his next visit counts as the first
    MapType currentMapType = kNormalMap;
    bool isAsyEnd = true;      // no answer of "world.get" is awaited or being drawn
    bool isMapActive = false;  // set by the map
    bool hasMapData = false;   // likewise, once tiles have come: from then on marches are drawn
    float mapScale = 1;
    std::deque<std::pair<int, Vec2>> borderRequests;  // kingdom and tile; they wait for `isAsyEnd`
    bool getCastleSkinSwitch() const;

    int refreshedResourceTile = -1;  // the map shows it once its tiles have come

    // --- tiles
    std::unordered_map<int, WorldCityInfo> tiles;
    static inline int m_cityInfoVersion = 0;     // counts how often they were cleared
    WorldCityInfo* getWorldCityInfo(int index);  // of whatever State; null: not known
    WorldCityInfo* getWorldCityInfo(const worldGrid::Place& place);
    WorldCityInfo tileOrLand(int index);  // then empty land with its terrain
    WorldCityInfo tileOrLand(const worldGrid::Place& place);
    void clearCityInfo();
    bool isInFresherForbidenArea(int index) const;
    bool isSelfThrone(const WorldCityInfo& tile) const { return isOurs(tile.throne); }
    bool isSelfTrebuchet(const WorldCityInfo& tile) const { return isOurs(tile.trebuchet); }
    void changeScoutStateByName(const std::string& ownerName);  // draws the mark that `detectMailMap` tells
    void initAleaderRangData(int index);
    bool isInALeaderRang(int index) const { return m_leaderRange.contains(index); }
    void initResBuildingRangData(int index, int size);
    bool isInResBuildingRang(int index) const { return m_resBuildingRange.contains(index); }
    struct Range {
        int minX = 0, maxX = 0, minY = 0, maxY = 0;
        bool contains(int index) const;
    };

    // --- marches (WorldMarches.cpp)
    std::map<std::string, MarchInfo> marches;  // by uuid
    void initMarchInfo(const Array* list, int serverId = -1);
    MarchInfo& takeMarch(const Dictionary& dict, int serverId = -1);  // one of them
    MarchInfo* getMarchInfo(const std::string& uuid);                 // null: none
    bool bHaveThisMarch(const std::string& uuid) const { return marches.contains(uuid); }
    MarchInfo* ownMarchStayingAt(int index);  // null: none
    int ownMarchesTo(int index, bool onlyGoing = false) const;
    bool isHasMonsterAttackMarch() const;  // an own one explores a ruin
    bool haveMarchToIndex(int index) const;
    bool bHaveMarchFocusByType(int index, MarchMethodType method) const;
    int getMarchTag() { return ++m_lastTag; }
    void clearMarchInfo();
    void removeAllQueue();
    bool checkOverTimeMarch(MarchInfo& march, float seconds);  // true: it is over
    void updateTroop(const std::string& marchUuid);
    void doWhenBackToGame(const Array* list, bool keepView);
    int activityMarchesToday = 0;

    // --- how long and how many (marchTimes.cpp). Times are milliseconds.
    float troopSpeed = 0;  // of the troops chosen in the set-up; 0: the slowest that there are
    float getMinSpeed() const;
    double getMarchTime(double distance, WorldCityType target, MarchMethodType method, float factor = 1) const;
    double getMarchTime(int from, int to, WorldCityType target, MarchMethodType method, bool targetBig = false,
                        bool targetThrone = false) const;
    double getMarchTime(const MarchInfo& march) const {
        return getMarchTime(march.startIndex, march.targetIndex, march.targetType, kAttackMarch);
    }
    static double getDistance(Vec2 from, Vec2 to, bool fromBig, bool toBig, bool toThrone);
    static double getDistance(const WorldCityInfo& from, const WorldCityInfo& to);
    double getDistance(Vec2 to, bool toBig, bool toThrone) const { return getDistance(getSelfPoint(), to, true, toBig, toThrone); }
    double getDistance(const WorldCityInfo& tile) const;
    int getMaxMarchCount() const;
    int getCurrentMarchCount() const;
    void showMarchAlert(int maxCount);
    bool mayMarchTo(const worldGrid::Place& place) const;  // if not, a hint says why
    void openMarchDeploy(const MarchSetUp& wanted);
    int wantToFight = -1;  // set by the popups, sent with the set-up's check

    // --- where a march is drawn (marchLines.cpp): view points of the map, which must be shown
    Vec2 viewMiddle(int serverId = -1) const;                                 // of the throne
    int getArmyDirectionByInfo(const MarchInfo& march) const;                 // 0 to 7
    Vec2 getCrossPointAtCity(const MarchInfo& march, float size = -1) const;  // (-1, -1): the line doesn't meet its target's edge

    // --- the tutorial's marches, which no server knows (tutorialMarches.cpp)
    void addGuideData();
    void addGuideData1(int startIndex);
    void addTestData(int targetIndex);
    void startVIPGuide();
    std::string tutorialMarchUuid;
    bool isInScriptedLesson = false;  // the tutorial sets it: the server isn't asked for marches, which would end these

    // --- stamina and monsters (stamina.cpp)
    marchRules::Stamina stamina;
    void resetStaime(int points, double time);
    void addStamina(int points);                 // or takes it
    void readStamina(const Dictionary& params);  // "stamina" and "lastStaminaTime", where they are
    void autoAddStamine();
    bool canAttackMonster() const;
    int getMonsterUsePower(int index);
    int pveLevel = 0;                   // of the strongest horde beaten
    std::map<int, int> firstKillItems;  // of the tutorial's horde: counts by item
    void syncTDStrength(double time, int strength);
    int getStageStrengthIntervalTime() const;
    int getStageStrengthIntervalNum() const { return 1; }
    void autoAddStageStrength();

    // What the player's troops have found in a ruin.
    struct Findings {
        std::vector<CCSafeObject<MonsterSearchResultInfo>> results;
        bool isLoaded = false;
        int start = 0, end = 0;  // seconds
    } findings;
    void addMonsetResearchInfo(const Dictionary& dict, bool notify);
    void getExplorePoint(std::function<void()> answered = {});
    std::vector<Vec2> explorePoints;

    // --- wars
    WorldActivityState getKingActivityStateByType(WorldActivityType type) const;
    void updateWorldActivityTime(const Dictionary& activity);
    int kuafuKillOpen = 0, kuafuTargetServer = -1;
    bool canBattle_kill() const;
    void onMissileAttack(int index, const std::string& missileId, int serverId);  // launches it
    void addMissileMarch(const Dictionary&) {}

    // --- favourites, of all kingdoms (favourites.cpp)
    std::map<double, FavoriteTile> favorites;
    static double getFavoriteKey(int index, int server) { return index + server * 1e7; }
    void initFavoriteInfo();
    bool isInFavorite(const WorldCityInfo& tile, int server) const;

    // --- kingdoms (kingdoms.cpp)
    int getCurrentServerId() const;
    int getSelfServerId() const;
    bool isInSelfServer(int id) const { return id == getSelfServerId(); }
    std::vector<ServerListInfo> serverList;
    ServerListInfo kingdomServer;  // the launch centre
    const ServerListInfo* findServer(int id) const;
    void getServerList();
    void parseServerList(const Dictionary& reply);
    static Vec2 getServerPosById(int id);
    static int getServerIdByServerPoint(Vec2 block);  // -1: none
    Vec2 getChangeViewPosByServerPos(Vec2 block, bool gapped) const;
    Vec2 getServerViewPosByPos(Vec2 block) const;
    bool isInGreatLaunchCenter() const;
    int getGreatLaunchCenterServerId() const;
    int getGreatLaunchCenterRange() const { return switches.launchCentreSize; }
    int getGreatLaunchCenterRangeMinX() const { return worldGrid::kMiddle - switches.launchCentreSize / 2; }
    int getGreatLaunchCenterRangeMaxX() const { return worldGrid::kMiddle + switches.launchCentreSize / 2; }
    int gotoX = -1, gotoY = -1, gotoServer = -1;  // as last typed

    struct Switches {
        int launchCentreSize = 0, leaderRange = 0, kuafuKillLvLimit = 15, killReportOpen = 0;
        int scoutMarkMinutes = 10, territoryValue = 0, resourceStation = 0, missileLevel = 0;
        bool crossOpen = false, isDiscoveryOpen = false, hasTerritories = false;
    } switches;
    void readSwitches(const Dictionary& init);

    // --- for features to come; nobody uses these yet
    static Vec2 getPointByIndexNew(int index, int width = -1, int height = -1);
    bool isInCrossMap() const { return getMapTypeByDefault() == kCrossMap; }
    void setCastleSkinSwitch(bool on);
    bool isSelfPrison(const WorldCityInfo&) const { return false; }
    int getWalkTime(float distance) const;
    int getMissileMarchCount() const;
    std::vector<Vec2> getCrossPointAtRelicGround(Vec2 from, Vec2 to) const { return lineThroughCentre(from, to, viewMiddle()); }
    int getStatmineIntervalTime() const { return staminaRule().interval(); }
    void callMissMarchCmd(const std::string& marchUuid, int serverId);
    static int getRoundServer(int id, int neighbour);
    int getGreatLaunchCenterRangeMinY() const { return getGreatLaunchCenterRangeMinX(); }
    int getGreatLaunchCenterRangeMaxY() const { return getGreatLaunchCenterRangeMaxX(); }
    bool isCityCanSettle(int index);
    void addZombieData();
    int getVirtualPlayerPower(int index);

private:
    bool isOurs(const WorldCityInfo::Hold& hold) const;
    bool waitsForLeader(const MarchInfo& march);
    void turnBack(MarchInfo& march, double start);
    void watchThrone();
    marchRules::Pace pace() const;
    marchRules::StaminaRule staminaRule() const;

    Range m_leaderRange, m_resBuildingRange{0, -1, 0, -1};
    int m_lastTag = 0, m_scriptedMarches = 0;
    bool m_isClockSet = false, m_holdsNoticeBack = true;
};

inline WorldController& world() { return *WorldController::getInstance(); }
