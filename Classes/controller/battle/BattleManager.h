#pragma once
// The door to the replay of a fight. It keeps the last good report until the logout.
#include "Ext/sceneIds.h"
#include "engine/base/values.h"

class BattleManager {
public:
    static BattleManager* shared();

    // Reads the "report" of a reply into `BattleObjectManager` and keeps it; null: the kept one anew. False: it is bad, nothing changes.
    bool parseBattleReport(const Dictionary* params);
    // Plays the kept report; without one, the player's latest fight. The energy is taken when it begins.
    void requestBattleInfo(int = 0, int = 0, int energyCost = 0);
    void requestTestBattle(int id, int energyCost = 0);
    static void goToBattle();

    int getReturnScene() const { return m_returnScene; }

    // --- for features to come; nobody uses these yet
    void mailFightReport(const std::string& reportUid);  // for game masters only

private:
    bool accepts(const Dictionary& reply);  // else says so
    void begin(int energyCost);

    std::string m_report;
    int m_returnScene = kCityScene;
};
inline BattleManager& battles() { return *BattleManager::shared(); }
