/*
 * Turns the configuration's records of the city's ground into places, big tiles, zones and lists
 * of zones. Plain values go through field tables; lists packed into one text are split here, and
 * states are derived from the "unlock" number.
 */
#include "cityTiles.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/fillRecord.h"

// Empty parts are dropped, so "12,,13" gives 12 and 13, and an empty text gives an empty list.
static std::vector<int> numbers(const std::string& text, const char* separator) {
    std::vector<int> list;
    for (auto part : splitText(text, separator))
        if (!part.empty()) list.push_back(toInt(part));
    return list;
}

// "close", or a list of the stores whose players may build there.
static bool isClosedHere(const std::string& platforms) {
    // No text means open to all. A list closes the place unless one of its names is exactly
    // "market_global".
    if (platforms.empty()) return false;
    if (platforms == "close") return true;
    auto names = splitText(platforms, ";");
    return std::find(names.begin(), names.end(), "market_global") == names.end();
}

void TileInfo::fill(const Dictionary& record) {
    position = record.getInt("position");
    unlock = record.getInt("unlock");
    state = unlock == 1 ? 2 : 1;
    platformClosed = isClosedHere(record.getString("plat"));
}

constexpr Field<BigTileInfo> bigTileFields[] = {
    SAME_NAMES(BigTileInfo, id, unlock, silver, wood, stone, food, iron, lv),
    {"position", &BigTileInfo::positions},
    {"pos", &BigTileInfo::pos},
};
void BigTileInfo::fill(const Dictionary& record) {
    fillRecord(*this, bigTileFields, record);
    // Unlike a building place, a big tile has a third state: unlock 1 gives 2, unlock 2 gives 16,
    // and other values give 1.
    state = unlock == 1 ? 2 : unlock == 2 ? 16 : 1;
}

constexpr Field<CityZoneBlock> blockFields[] = {
    SAME_NAMES(CityZoneBlock, id, order, position),
    {"reward", &CityZoneBlock::reward, isOne},
};
void CityZoneBlock::fill(const Dictionary& record) {
    fillRecord(*this, blockFields, record);
    cities = numbers(record.getString("city"), ",");
    units = numbers(record.getString("unit"), ",");
}

constexpr Field<CityZone> zoneFields[] = {
    {"id", &CityZone::id},
    {"order", &CityZone::order},
    {"stageid", &CityZone::stageId},
    SAME_NAMES(CityZone, chapter, name, dialog),
    {"victory_rate", &CityZone::victoryRate},
    {"map_id", &CityZone::mapId},
    {"describe", &CityZone::describe},
    {"edge", &CityZone::edge},
    {"area_describe", &CityZone::areaDescribe},
    {"before_dialog", &CityZone::beforeDialog},
    {"after_dialog", &CityZone::afterDialog},
};
void CityZone::fill(const Dictionary& record) {
    fillRecord(*this, zoneFields, record);
    unlockIds = numbers(record.getString("unlock"), ",");
    // Starts from zero so that filling the record again doesn't add to the old total. Only the
    // second value of an entry counts: "7;50|8;30" gives 80, and an entry without one adds
    // nothing.
    armyTotal = 0;
    const std::string army = record.getString("army");
    for (auto entry : splitText(army, "|"))
        if (auto parts = splitText(entry, ";"); parts.size() > 1) armyTotal += toInt(parts[1]);
}

void QJAddResInfo::parse(const Dictionary& dict) {
    using R = QJAddResInfo;
    static constexpr Field<R> fields[] = {SAME_NAMES(R, type, level, buildNum, buildNumLimit, costStone)};
    fillRecord(*this, fields, dict);
}
