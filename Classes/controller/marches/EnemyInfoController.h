#pragma once
// The marches that come for the player, and the one warning that the HUD makes of them. Gone at logout.
#include "records/marches/EnemyInfo.h"
#include <set>

class EnemyInfoController {
public:
    static EnemyInfoController* getInstance();

    std::vector<EnemyInfo> enemies;
    int warningLevel = -1;  // the kind of march that matters most; -1: none

    void initEnemyData(const Dictionary& world);
    void pushEnemyData(Dictionary& march);
    const EnemyInfo* firstOfType(int march) const;  // null: none
    void removeEnemiesAt(int index);                // the player has left that tile
    void clearEnemies();
    static bool isFriend(const EnemyInfo& enemy);

    bool isIgnored(const std::string& uuid) const { return m_ignored.contains(uuid); }
    void onIgnoreEnemy(const std::string& uuid);
    void onUnIgnoreEnemy(const std::string& uuid);
    void onInitIgnoreList(const std::string& uuid);
    void onEnterFrame();  // each second

    // --- for features to come; nobody uses these yet
    const EnemyInfo* getEnemyInfo(const std::string& uuid) const;  // null: none

private:
    std::set<std::string> m_ignored;
};

inline EnemyInfoController& enemyInfo() { return *EnemyInfoController::getInstance(); }
