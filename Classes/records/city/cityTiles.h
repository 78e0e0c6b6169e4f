#pragma once
// The city's ground as the configuration has it: building places under big tiles that are bought, and zones that are won.
#include "engine/base/values.h"
#include <map>

struct TileInfo {  // a building place
    int position = 0;
    int unlock = 0;
    int state = 1;  // 2: open
    bool platformClosed = false;

    void fill(const Dictionary& record);
};

struct BigTileInfo {
    int id = 0;
    int unlock = 0;
    int silver = 0, wood = 0, stone = 0, food = 0, iron = 0;  // price
    int lv = 0;
    std::string positions;  // of its places: "12;13"
    int state = 1;          // 2: open
    int pos = 0;

    void fill(const Dictionary& record);
};

struct CityZoneBlock {  // a list of zones
    int id = 0, order = 0;
    std::vector<int> cities, units;
    int position = -1;
    bool reward = false;

    void fill(const Dictionary& record);
};

struct CityZone {
    int id = 0, order = 0;
    int stageId = 0, chapter = 0;  // of the tower defence: what must be won
    int victoryRate = 0, mapId = 0;
    std::string name, dialog, describe, edge, areaDescribe, beforeDialog, afterDialog;  // text keys
    int armyTotal = 0;
    std::vector<int> unlockIds;
    int listId = -1;

    void fill(const Dictionary& record);
};

struct CityZoneUnit {
    int id = 0, position = 0;
    int status = 1;  // 2: open
};

struct CityZoneExternal {
    int id = 0, zone = 0;
    std::string build;
};

struct QJAddResInfo : Ref {  // a kind of resource building that an alliance may add to its territory
    static QJAddResInfo* create() { return autoreleased(new QJAddResInfo()); }
    int type = 0, level = 0, buildNum = 0, buildNumLimit = 0, costStone = 0;

    void parse(const Dictionary& dict);
};
