#pragma once
// The kinds of work queues, a row each: what the queue table, lists, notices, collection, speed-ups and cancelled jobs need to know.
#include <array>

enum class QueueEnd {  // what the second's tick does with a job that is over
    forgets,           // the queue is idle again
    waits,             // until the player collects it
    building,          // the building controller ends it
    healing,
    research,
    forging,  // waits, but is collected at once while the equipment list is open
    hiring,
    quiet,  // idle again, and nobody is told
};

struct QueueType {
    int type = -1;
    int rank = 0;  // place in lists; a part of the queue ids
    const char* icon = "";
    int building = 0;    // type of the building that does the work
    bool keyed = false;  // the queue's key names the thing that is made: item id x 100 + type
    QueueEnd end = QueueEnd::forgets;
    const char* noticeText = "";  // of the device's notice that the job is done; its argument is the name of the thing
    const char* noticeKind = "";
    const char* harvestSound = "harvest_soldier";
    const char* harvestScreen = "";  // reported when the player collects
    const char* cancelText = "";
};

namespace queueTypes {
using enum QueueEnd;
constexpr int kBuilding = 0, kHealing = 3, kAffairs = 4, kMarch = 5, kResearch = 6, kForging = 11, kHelicopter = 13, kHireArmy = 26,
              kSynthesis = 27;

// clang-format off
constexpr auto rows = std::to_array<QueueType>({
    // type, rank, icon,            building, keyed, end,    notice,   kind, sound,                screen,        cancelled
    {0, 1, "building_icon.png",     0,        true,  building, "102116", "5"},
    {1, 4, "force_icon.png",        423000,   true,  waits,    "102117", "6", "harvest_infantry",   "Pop_ClctInf",  "135001"},
    {2, 8, "fort_icon.png",         416000,   true,  waits,    "102116", "7", "harvest_soldier",    "",             "135002"},
    {3, 5, "hospital_icon.png",     411000,   true,  healing,  "",       "",  "harvest_soldier",    "",             "135004"},
    {4, 6, "affairs_icon.png",      0,        true},
    {5, 2, "march_icon.png"},
    {6, 3, "science_icon.png",      403000,   true,  research, "105660", "8", "harvest_soldier",    "",             "135003"},
    {7, 9, "affairs_icon.png",      0,        true},
    {8, 10, "force_icon.png",       424000,   true,  waits,    "102117", "6", "harvest_cavalryman", "Pop_ClctVeh",  "135001"},
    {9, 11, "force_icon.png",       425000,   true,  waits,    "102117", "6", "harvest_bowman",     "Pop_ClctShtr", "135001"},
    {10, 12, "force_icon.png",      426000,   true,  waits,    "102117", "6", "harvest_chariot",    "",             "135001"},
    {11, 13, "science_icon.png",    429000,   true,  forging},
    {12, 0, "science_icon.png",     430000},
    {13, 15, "",                    0,        true},
    {14, 0, "march_icon.png"},
    {15, 0, "march_icon.png"},
    {16, 0, "march_icon.png"},
    {17, 0, "jijie.png"},
    {18, 0, "march_icon.png"},
    {19, 0, "tile_pop_icon23.png"},
    {20, 0, "tile_pop_icon25.png"},
    {21, 0, "tile_pop_icon24.png"},
    {22, 0, "territory_destroy.png"},
    {23, 0, "tile_pop_icon27.png"},
    {24, 0, ""},
    {25, 0, "tile_pop_icon29.png"},
    {26, 0, "",                     471000,   true,  hiring},
    {27, 14, "",                    430000,   true,  waits},
    {28, 0, "",                     470000,   true,  quiet},
    {29, 0, "",                     467000,   true,  waits,    "",       "",  "daodanfashe"},
});
// clang-format on

constexpr QueueType generic{};  // a type that isn't listed is a queue like any other

constexpr const QueueType& of(int type) {
    for (auto& row : rows)
        if (row.type == type) return row;
    return generic;
}
constexpr int ofBuilding(int buildingType) {  // -1: it has no queue
    for (auto& row : rows)
        if (row.building && row.building == buildingType) return row.type;
    return -1;
}
constexpr int idBase(int type) { return of(type).rank * 1000 + (type + 1) * 100; }
constexpr bool trains(int type) { return type == 1 || (type >= 8 && type <= 10); }  // soldiers, not traps
constexpr bool isMarch(int type) { return type == kMarch || (type >= 14 && type <= 23); }
}
