#pragma once
// The city's defence: what it has to do with the server. The battle itself is a TowerBattle, played in the city's streets; each zombie that
// falls or arrives there is told by its number, and counts once.
#include "TowerBattle.h"
#include "records/stages/StageState.h"

class CommandBase;
class FunBuildInfo;

class QHTDGameController {
public:
    static QHTDGameController* getInstance() { return &GlobalData::state<QHTDGameController>(); }

    const StageConfig* stage() const;   // of the battle that the city is in; null: there is none
    static int energyNeeded();          // for another one
    static std::string everydayHero();  // as whom a building shoots where nobody is posted
    bool hasStrength() const;
    bool isFirst() const { return stageState().towerDefenseInfo.isNewState; }
    static double repairReadyAt() { return stageState().towerDefenseInfo.restoreTime + kRepairSeconds; }
    TurretCard cardOf(const FunBuildInfo& building) const;  // what it shoots with: its own level, and the hero who is posted there

    CommandBase* begin();  // these aren't sent yet
    CommandBase* repair(bool free);
    void tellKill(int zombie, const std::string& hero, Vec2 at);
    void tellArrival(int zombie);
    static void regainHealth();  // a city that the zombies have destroyed wins a point back every five minutes
    CommandBase* enterCity();    // a prize may wait
    static void takeRewards(const Dictionary& section);
    static void onRefreshMonster(Dictionary* params);

private:
    static void readHealth(const Dictionary& reply);
};

inline QHTDGameController& cityDefenceGame() { return *QHTDGameController::getInstance(); }
