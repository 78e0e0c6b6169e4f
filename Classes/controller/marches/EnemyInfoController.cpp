#include "EnemyInfoController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/shorthands.h"
#include "engine/base/find.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/marches/notices.h"
#include "records/world/worldGrid.h"

EnemyInfoController* EnemyInfoController::getInstance() { return &GlobalData::state<EnemyInfoController>(); }

void EnemyInfoController::initEnemyData(const Dictionary& world) {
    if (!world.getArray("enemy")) return;
    enemies.clear();
    eachDictionary(world.getArray("enemy"), [this](Dictionary& march) { onInitIgnoreList(enemies.emplace_back(march).uuid); });
    postNotification(notice::enemiesChanged);
}

static bool isOfOwnAlliance(const EnemyInfo& enemy) { return !enemy.allianceId.empty() && enemy.allianceId == player().allianceId; }

void EnemyInfoController::pushEnemyData(Dictionary& march) {
    const EnemyInfo enemy(march);
    if (isOfOwnAlliance(enemy) && enemy.defenceType == kTrebuchetTile) return;
    const auto known = std::ranges::find(enemies, enemy.uuid, &EnemyInfo::uuid);
    if (march.has("et")) {
        if (known != enemies.end()) known->setArrival(march.getDouble("et"));
        else if (march.has("arrivalTime")) enemies.push_back(enemy);
    } else {
        if (known != enemies.end()) enemies.erase(known);
        enemies.push_back(enemy);
    }
    postNotification(notice::enemiesChanged);
}

const EnemyInfo* EnemyInfoController::getEnemyInfo(const std::string& uuid) const {
    return uuid.empty() ? nullptr : firstWith(enemies, uuid, &EnemyInfo::uuid);
}

const EnemyInfo* EnemyInfoController::firstOfType(int march) const { return firstWith(enemies, march, &EnemyInfo::type); }

static bool hasArrived(const EnemyInfo& enemy) { return enemy.lastArrival() <= data().getWorldTime(); }

void EnemyInfoController::removeEnemiesAt(int index) {
    if (std::erase_if(enemies, [index](const EnemyInfo& enemy) { return enemy.defenceIndex == index; }))
        postNotification(notice::enemiesChanged);
}

void EnemyInfoController::clearEnemies() {
    enemies.clear();
    postNotification(notice::enemiesChanged);
}

bool EnemyInfoController::isFriend(const EnemyInfo& enemy) {
    return player().isInAlliance() && !enemy.allianceTag.empty() && enemy.allianceTag == player().allianceInfo->abbr;
}

void EnemyInfoController::onIgnoreEnemy(const std::string& uuid) {
    settings().setBoolForKey(uuid, true);
    settings().flush();
    m_ignored.insert(uuid);
}

void EnemyInfoController::onUnIgnoreEnemy(const std::string& uuid) {
    m_ignored.erase(uuid);
    if (!settings().getBoolForKey(uuid)) return;
    settings().setBoolForKey(uuid, false);
    settings().flush();
}

void EnemyInfoController::onInitIgnoreList(const std::string& uuid) {
    if (settings().getBoolForKey(uuid)) m_ignored.insert(uuid);
}

void EnemyInfoController::onEnterFrame() {
    for (const EnemyInfo& enemy : enemies)
        if (hasArrived(enemy)) onUnIgnoreEnemy(enemy.uuid);
    // All at once: a crowd of called-off marches must not hide the one that comes.
    if (std::erase_if(enemies, hasArrived)) postNotification(notice::enemiesChanged);
    int level = -1;
    for (const EnemyInfo& enemy : enemies) {
        if (isIgnored(enemy.uuid) || (isOneOf(enemy.defenceType, {kTerritoryTile, kTerritoryMineTile}) && isOfOwnAlliance(enemy))) continue;
        const int kind = enemy.type == kAttackMarch && isFriend(enemy) ? -1 : enemy.type;
        const bool isWorst = isOneOf(kind, {kAttackMarch, kRallyMarch, kKnightMarch});
        if (isWorst || level != kZombieMarch) level = kind;
        if (isWorst) break;
    }
    if (warningLevel != level) {
        warningLevel = level;
        postNotification(notice::warningChanged);
    }
}
