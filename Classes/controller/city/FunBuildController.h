#pragma once
// The buildings of the player's city: what stands where, what is being built, what it gives, and every request about it. The records are
// in GlobalData (buildingMap, nextLevelMap), by building id: type x 1000 + place. A request changes them at once; when it is refused or
// never answered they are put back, and "build.info" brings what is true.
#include "engine/base/find.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include "records/city/FunBuildInfo.h"
#include "records/city/ZoneWar.h"
#include "records/city/buildingTypes.h"
#include "records/city/cityTiles.h"
#include <array>
#include <functional>
#include <set>

class CityActors;
class CommandBase;
struct BuildingUndo;
struct buildBuffDate;

class FunBuildController : public Ref {
public:
    static FunBuildController* getInstance();
    static void purgeData();

    // === buildings

    // --- look-ups. Where several fit, the lowest building id is taken. Pointers are good until the next reply: keep ids.
    static int getBuildKey(int type, int pos) { return buildingIds::of(type, pos); }
    FunBuildInfo* getFunbuildById(int id) const;               // null: none
    FunBuildInfo* getUpFunbuildById(int id, bool next) const;  // `next`: what it will be when its running work ends
    FunBuildInfo* getBuildingInforByItemID(int type) const;
    FunBuildInfo* getFunbuildByHeroId(int heroId) const;
    int getBuildIdByPos(int pos) const;               // 0: none
    const std::string& getBuildByPos(int pos) const;  // types that may be built there: "415000;412000"
    bool canStand(int type, int pos) const;           // is it one of those?
    int getBuildLevelById(int type) const;
    int getMainCityLv() const;  // at least 1
    int getBuildNumByType(int type) const;
    bool hasRoomFor(int type) const;                           // for one more of it
    int getMaxLvBuildByType(int type, int limit = 999) const;  // id of the highest one below that level; 0: none
    bool isNormalStateBuildByType(int type) const;
    int getCanBoostBuild(int type) const;   // id; 0: none
    int isCreatedBuilding(int type) const;  // 1 for a building, 1 more when one is being worked on
    int getBuildPara1ByType(int type) const;
    int getBuildPara2ByType(int type) const;
    std::string getHeroIDByBuildId(int id) const;  // "": no hero
    bool hasHeroPost(int id) const;                // where one can be stationed now
    int getBuildIdWithoutHero() const;             // of those; -1: none
    int getFuDaoOpenLv() const { return 20; }

    // --- rules of the server's configuration ("building_base")
    enum Base {
        kMarchSize,
        kBatchSize,
        kIronLevel,
        kStoneLevel,
        kBase5,
        kBoostSeconds,
        kBoostPercent,
        kRentSeconds,
        kRentPrice,
        kBaseCount
    };
    std::array<int, kBaseCount> buildingBase{};
    int getIronOpenLv() const { return buildingBase[kIronLevel]; }  // of the main building
    int getStoneOpenLv() const { return buildingBase[kStoneLevel]; }
    int getBoostDuration() const { return buildingBase[kBoostSeconds] > 0 ? buildingBase[kBoostSeconds] : 86400; }
    int baseFreeSpeedUpTime = 0;  // seconds, without VIP
    int getFortBaseCount() const { return m_fortBaseCount; }
    void setFortBaseCount(int count) { m_fortBaseCount = count; }
    bool blockingTileSwitch = false;
    std::map<int, int> starTable;  // market at level 30: its second parameter by star rank

    struct Unlock {  // what a level of a building opens
        int itemId = 0, level = 0, type = 0, num = 0;
        std::string item, dialog, secondDialog;
    };
    std::map<int, Unlock> unlockTable;

    // --- data from the server
    void retDataFromServer(const Dictionary* init);
    void getDataFromServer();  // "build.info": gold, resources and items, and the buildings in doubt
    void retSetData(const Dictionary& params);
    void resetBuildHeroDate(const Dictionary& params);
    void pushBuildQueue(const Dictionary& next);  // what a building will be
    void initSetUpBuildingInfo(const Dictionary& next);
    static void setGold(const Dictionary& params, const char* key);  // when the reply has it
    bool dataLoaded = false;

    // --- work (FunBuildRequests.cpp). `gold` is the price shown to the player; `payMissing`: it buys what is short, else it finishes the
    // work at once.
    bool startOpenFunBuild(int type, int pos, int gold = 0, bool payMissing = false);  // true: sent
    bool startUpFunBuild(int id, int gold = 0, bool payMissing = false);
    bool startDestroyBuild(int id);
    int costCD(int id, const std::string& itemId, int count, int gold);  // one kind of item, gold, or free; 0: refused
    int NewcostCD(int id);                                               // the items picked in the speed-up window
    void cancelBuildState(int id);
    bool isProceedingQuest(const FunBuildInfo* record);

    void endOpenFunBuild(const Dictionary& params, int gold, int id);
    void endUpFunBuild(const Dictionary& params, int gold, int id);
    void endDestroyBuild(const Dictionary& params, int id);
    void workRefused(const BuildingUndo& undo);
    void confirmLater(int id);  // what is known of it may be wrong: ask
    void confirmStock();        // the same of what the player has, unless it is being asked for

    // --- moving (FunBuildMoving.cpp)
    void OpenMoveBuild();
    void SetMoveBuildPos(int pos);
    void CancelLastSetPos();
    void CancelMoveBuild();
    void endMoveMode();  // the same, and the HUD's bar goes
    void StartMoveBuild(int gold);
    void EndMoveBuild(const Dictionary& params);
    bool isMoveMode() const { return m_moveMode; }
    const std::vector<int>& getMovePositions() const { return m_movePositions; }

    // --- the city's tick, each half second (FunBuildTick.cpp)
    void refreshBuildState(float = 0);
    void refreshBuildState(CityActors& city);
    bool completeUnseen(int id);  // false: it isn't done, or the city on screen completes it
    bool completeUpOrCreate(int id, bool isCreate);
    bool completeDestroy(int id);
    void startFinish(int id);
    void clearUpBuildingInfo(int id);
    void updateDataAboutBuild(int id);

    // --- production (FunBuildOutput.cpp)
    int getOutPut(int id) const;
    int getMaxOutPut(int id) const;
    bool canShowOutPut(int id) const;  // enough for a bubble
    bool canShowMax(int id) const;
    bool isFullOutPut(int id) const { return canShowMax(id); }
    float getOutPutPerSecond(int id) const;
    int getFullCostTime(int id) const;  // seconds; 0: it is full
    bool startGetFunBuildProduct(int id);
    void endGetFunBuildProduct(const Dictionary& params);
    void addOutPut(int seconds);
    CommandBase* boost(FunBuildInfo& building, const std::string& itemUuid);  // shows at once; the caller sends what it answers
    void refreshResTime(const Dictionary& params);
    void updateAllOutPut();
    void updateHavestPush();
    void updateResPreSed(float);
    void checkFreeTime(bool force);
    double getHourlyOutPut(int resource) const { return m_hourly[resource]; }   // 0 wood, 1 stone, 2 iron, 3 food, 4 steel; without bonuses
    double getOutPutRate(int resource) const { return m_perSecond[resource]; }  // with them

    // --- advice, build lists and bonuses (cityAdvice.cpp)
    std::string getTalkTips() const;
    std::string orderBuild(const std::string& types) const;  // those that can be built come first
    std::vector<buildBuffDate> getBuffBybuildId(int id, const std::string& heroId) const;

    // === its districts (CityZones.cpp)

    // --- land that is bought: big tiles, each with some places for buildings
    std::map<int, TileInfo> tiles;  // by place
    std::map<int, BigTileInfo> bigTiles;
    void initOpenTile(const std::string& ids);
    bool startOpenTile(int bigTileId, int gold);
    void endOpenTile(const Dictionary& params, int bigTileId);

    // --- zones that are won from the zombies
    static constexpr int kAllZonesDone = 100000;
    std::map<int, CityZoneBlock> zoneBlocks;
    std::map<int, CityZone> zones;
    std::map<int, CityZoneUnit> zoneUnits;
    std::map<int, int> zoneIcons;  // by army id
    std::map<int, CityZoneExternal> zoneExternals;
    int zoneMaxCount = 0;
    int currentBlockId = 0;
    int currentZoneOrder = 10003;  // of the first zone that isn't won
    int loginZoneOrder = 0;
    bool blockComplete = false;  // all zones of the block are won
    bool comesFromZone = false;  // the player, out of its battle: the city shows what came of it
    int zonePower = 0;
    std::map<int, std::pair<int, int>> remainArmy;  // army id, count
    std::set<int> blockingFields;
    ZoneWar warResult;
    const CityZone* getCityZone(int id) const { return findIn(zones, id); }  // null: none
    bool isCityZoneUnlock(int zoneId) const;
    bool isCityZoneUnlocking(int zoneId) const;
    bool isCityZoneListUnlock(int listId) const;
    bool isCityZoneListUnlocking(int listId) const;
    bool isBlockNeedUnlockReward() const;
    CityZoneBlock getCityZoneListByPos(int pos) const;
    int findCityListId(int zoneId) const;
    void updateUnlockCityZone();
    void updateBlockId();
    void readField(const Dictionary* reply, bool atLogin = false);  // the next zone, and who holds it
    void endCityZoneWar(const Dictionary& params);
    void endUnlockBlock(const Dictionary& params);

    // --- for features to come; nobody uses these yet
    bool isExistBuildByTypeLv(int type, int level) const { return FunBuildInfo::stands(type, level); }
    int getNeedMainLv(int type) const;  // level of the main building that allows it; -1: any
    std::string getHeroIDByBuildType(int type) const;

private:
    FunBuildController();
    void readConfiguration();
    static int idOf(const Dictionary& building);  // 0, and a line in the log, when it can't be one
    void readServer(FunBuildInfo& record, const Dictionary& dict);
    FunBuildInfo* firstOf(const std::function<bool(const FunBuildInfo&)>& fits) const;
    void askAgain(float = 0);  // while what is known may be wrong
    void reactToMainLevel(int level);

    std::map<int, std::string> m_positionBuildings;
    std::array<std::vector<std::string>, 6> m_talkTips;  // by type
    int m_fortBaseCount = 200;
    bool m_needRefresh = false;  // until "build.info" is answered, each request asks for it again
    int m_loads = 0;             // of the whole table: what a request changed before it is gone
    bool m_moveMode = false;
    std::vector<int> m_movePositions;
    std::array<double, 5> m_hourly{}, m_perSecond{};
};
inline FunBuildController& buildings() { return *FunBuildController::getInstance(); }
