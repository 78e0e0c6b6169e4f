#include "EnemyInfo.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/log.h"
#include "engine/host/settings.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/place.h"

constexpr Field<EnemyInfo> enemyFields[] = {
    {"name", &EnemyInfo::name},
    {"createTime", &EnemyInfo::created, worldSeconds},
    {"xy", &EnemyInfo::positionIndex},
    {"xy", &EnemyInfo::attackIndex},
    {"attXy", &EnemyInfo::attackIndex},
    {"xy", &EnemyInfo::defenceIndex},
    {"defXy", &EnemyInfo::defenceIndex},
    SAME_NAMES(EnemyInfo, missileId, type, level),
    {"monsterLevel", &EnemyInfo::level},
    {"totalTroops", &EnemyInfo::totalTroops},
    {"power", &EnemyInfo::power},
    {"abbr", &EnemyInfo::allianceTag},
    SAME_NAMES(EnemyInfo, pic, allianceId, picVer),
    {"marchTime", &EnemyInfo::marchTime, wholeSeconds},
    {"monsterCount", &EnemyInfo::monsterCount},
    {"monsterArmyInfo", &EnemyInfo::monsterArmy},
    {"zombieTotalPower", &EnemyInfo::zombieTotalPower},
    {"teamId", &EnemyInfo::teamId},
};

static std::string enemyPlaceText(int index) { return " " + lang("105521", worldGrid::tileOf(index).x, worldGrid::tileOf(index).y); }

EnemyInfo::EnemyInfo(Dictionary& dict)
    : uuid(dict.getString("uuid")), uid(dict.getString("uid")), heroId(dict.getString("heroId")), heroLevel(dict.getInt("heroLevel")) {
    setArrival(dict.getDouble("arrivalTime"));
    if (const Dictionary* attack = dict.getDictionary("attackInfo")) readSteps(*attack);
    if (!dict.has("name")) return;
    isKnown = true;
    readDetails(dict);
}

void EnemyInfo::setArrival(double milliseconds) {
    arrivalSeconds = int(std::clamp(milliseconds / 1000, 0., double(INT_MAX)));
    arrival = stepArrival = data().changeTime(arrivalSeconds);
}

void EnemyInfo::readSteps(const Dictionary& attack) {
    using E = EnemyInfo;
    constexpr Field<E> fields[] = {{"srcServerId", &E::srcServerId},
                                   {"pointId1", &E::stepPoint},
                                   {"marchUUid1", &E::stepUuid1},
                                   {"marchUUid2", &E::stepUuid2},
                                   {"cross", &E::twoStep, isOne},
                                   {"marchTime1", &E::stepTime1, wholeSeconds},
                                   {"marchTime2", &E::stepTime2, wholeSeconds}};
    fillRecord(*this, fields, attack);
    stepArrival = uuid == stepUuid1 ? arrival + stepTime2 : uuid == stepUuid2 ? arrival + stepTime1 : 0;
}

void EnemyInfo::readDetails(const Dictionary& dict) {
    fillRecord(*this, enemyFields, dict);
    if (const int tileType = dict.getInt("defType")) defenceType = tileType;
    if (type == kKnightMarch) pic = "tile_pop_icon21";
    if (type == kZombieMarch) {
        name = lang(name);
        UserDefault::getInstance().setStringForKey("ZombieAttack", "1");
    }
    positionText = enemyPlaceText(positionIndex);
    attackText = twoStep ? " " + placeText(placeAt(stepPoint, srcServerId)) : enemyPlaceText(attackIndex);
    defenceText = enemyPlaceText(defenceIndex);
    eachDictionary(dict.getArray("soldiers"), [this](const Dictionary& row) { soldiers[row.getInt("armyId")] += row.getInt("count"); });
    eachDictionary(dict.getArray("generals"), [this](const Dictionary& row) { generals[row.getString("genId")] = row.getInt("level"); });
    eachDictionary(dict.getArray("science"), [this](const Dictionary& row) { sciences[row.getInt("id")] = row.getInt("level"); });
    eachDictionary(dict.getArray("talent"), [this](const Dictionary& row) { talents[row.getInt("id")] = row.getInt("level"); });
    eachDictionary(dict.getArray("ability"), [this](const Dictionary& row) { abilities.push_back(row.getInt("id")); });
}
