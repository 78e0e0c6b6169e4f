#pragma once
// Turns the records of soldiers, traps and wounded into the numbers that the game shows: totals, room, costs, upkeep and load. It is gone
// at logout. `hero` is the one posted in the building, or "".
#include "records/troops/TroopState.h"
#include "records/troops/UnitCost.h"

// What the server charged for one unit when it was asked. That holds while our own sums come out as they did then: a bonus may end.
struct ArmyServerInfo {
    UnitCost cost, ownCost;
    int maxTrainNum = 0, ownBatch = 0;
};

class ArmyController {
public:
    static ArmyController* getInstance() { return &GlobalData::state<ArmyController>(); }

    // --- totals
    int getTotalArmy() const;  // at home and away
    int getTotalFree() const;
    int getTotalFortNum() const;
    int getTotalTreat() const;
    int getTotalDead() const;
    int getTotalFreeByType(int kind) const;  // 1 to 4, as "arm_1"

    // --- look-ups; null: none. None adds a record.
    ArmyInfo* getArmyInfo(const std::string& id) const { return troopState().getArmyInfo(id); }
    ArmyInfo* getUnit(const std::string& id) const;  // a soldier or a trap
    TreatInfo* getTreatInfo(const std::string& id) const;
    const ArmyServerInfo* getArmyServerInfo(const std::string& id, int costTable) const;
    int getArmyTypeById(const std::string& id) const;
    bool isHeroBeCaptured() const;
    // "1;107000|4;107001": those that the player knows, the highest first. Notes each one's `unlockLevel`.
    std::vector<std::string> getCreateSoldierIds(const std::string& openArms, bool traps);
    void noteUnlockLevels();  // of all types

    // --- room
    enum Room { kBatch = 0, kTrapRoom = 1, kBeds = 2 };
    int getMaxNumByType(Room kind, bool buildingsOnly = false, const std::string& hero = "") const;
    int getTrainMax(const ArmyInfo& type, const std::string& hero) const;  // in one batch; 0: there is no room

    // --- costs: the server's where it has told them, else by the same rules here
    UnitCost getTrainCost(const ArmyInfo& type, const std::string& hero) const;
    UnitCost getTreatCost(const std::string& id, const std::string& hero) const;
    int getTreatData(const std::string& hero, UnitBill& bill) const;  // adds up each record's `toHeal`; answers how many they are
    int getTreatSolidierMaxNum(const std::string& hero);              // sets `toHeal` to what the stock pays for, highest tier first
    std::vector<std::string> getWoundedIds() const;                   // highest tier first

    int getTotalUpKeep() const;  // less what the diner saves
    double getLoad(const ArmyInfo& type, int count, const std::string& hero = "", bool withHero = false, bool gathers = false) const;

    // --- what the server tells
    void refreshArmyFreeNum(const Dictionary& entry);  // these two post nothing: see `postTroopsChanged`
    void refreshFortFreeNum(const Dictionary& entry);
    void refreshTreat(const Dictionary& entry);
    void refreshTreatDeadNum(const Dictionary& entry);
    void refreshLeaderState(const Dictionary& params);
    void openUnit(const Dictionary& record, bool isArmy);
    void updateUnit(const Dictionary& record, bool isArmy);  // what it tells of one that may be new
    void readSpecialTotals(const Dictionary& params);
    void updateArmyServerInfo(int costTable, const Dictionary& reply);

    // --- the end of a job
    void startFinishForce(const std::string& id, const std::string& queueUuid, bool skipRequest);
    void startFinishFort(const std::string& id, const std::string& queueUuid);
    void startFinishHospital(const std::string& queueUuid);
    void setTreatFinishTime(double serverSeconds);
    void setTreatEndTime(double worldSeconds);  // 0: the treated are back
    void cancelTreate();
    bool costCD(int key, const std::string& itemId);  // speeds up the queue that works on the key; false: the item is missing

    int treatFinishTime = 0;  // world seconds; 0: nobody is treated

    // --- for features to come; nobody uses these yet
    int getStarlvById(const std::string& id) const;
    int getTrainTime(int count, const ArmyInfo& type, const std::string& hero) const {
        return UnitBill(getTrainCost(type, hero), count).seconds();
    }
    int getTreatSilver(int count, const std::string& id) const;
    int getUpKeep(const ArmyInfo& type, int count) const;  // food an hour
    int getUpKeep(const ArmyInfo& type) const { return getUpKeep(type, type.free + type.march); }
    void clearArmyServerInfo() { m_serverInfos.clear(); }

private:
    UnitCost ownTrainCost(const ArmyInfo& type, const std::string& hero) const;
    UnitCost ownTreatCost(const std::string& id, const std::string& hero) const;

    std::map<int, std::map<std::string, ArmyServerInfo>> m_serverInfos;  // by the type of "user.armys"
};

inline ArmyController& armies() { return *ArmyController::getInstance(); }

void postTroopsChanged();
void showSoldiersCame(const std::string& id, int count);  // the hint with their figure
void showHealed();
void showTrapsBuilt(const ArmyInfo& trap);
int goldForMissing(const UnitBill& bill);  // what the stock lacks of its resources
long long missingOf(const UnitBill& bill, int resource);
