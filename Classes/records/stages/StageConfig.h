#pragma once
// What the configuration says of a stage of the last line. The game and its server read the same.
#include "engine/base/geometry.h"
#include "records/core/Reward.h"
#include <string>

constexpr int kChaptersOfDifficulty = 1000;  // chapter 1003: the third of the hard ones
constexpr int kStagesOfChapter = 100;
constexpr int kMostSweeps = 10;
constexpr int kFirstZoneChapter = 101, kLastZoneChapter = 199;  // their stages free the city's districts
constexpr int kFirstZonesEnd = 10002;                           // the districts up to this one belong to a newcomer's first days
constexpr int kGuideStage = 10101, kDemoStage = 20001;          // the first district; a battle that counts for nothing, with heroes on loan

inline bool isZoneChapter(int chapter) { return chapter >= kFirstZoneChapter && chapter <= kLastZoneChapter; }

// One or two roads to the base, and the places for turrets beside them: points of a field that is 640 wide and 852 high. Roads begin
// beyond it.
struct TowerMap {
    std::string ground;  // its picture
    std::vector<std::vector<Vec2>> roads;
    std::vector<Vec2> places;
    float scale = 1;  // all that moves does so this much faster and further: the city's map has more points

    static TowerMap of(const Dictionary& record);
};

struct StageConfig {
    using Wave = std::vector<std::pair<int, int>>;  // kind of zombie, how many

    StageConfig() = default;
    explicit StageConfig(const Dictionary& record);
    bool exists() const { return id > 0; }

    int chapter = 0, stage = 0, id = 0;  // 100301: the first stage of chapter 1003
    Vec2 position, boxPosition;          // on the chapter's map
    std::string icon, title, description;
    int energy = 0, battlesADay = 0;
    int baseLevel = 0;          // the headquarters' that a first victory takes
    Rewards first, again, box;  // the box opens once, after a victory; most stages have none
    std::string map;
    std::vector<std::string> plot;  // what is said before it
    std::vector<std::string> lent;  // heroes who fight in place of the player's own
    std::vector<Wave> waves;
    double toughness = 1;  // of its zombies
    int heroLevel = 1;     // whom it is made for

    static constexpr double kReadySeconds = 3, kWaveSeconds = 20;
    // Zombies are numbered from 1, wave by wave.
    int zombies() const;
    int kindOf(int zombie) const;      // 0: there is none of that number
    double comesAt(int zombie) const;  // with its wave: seconds from the start
    double lastWaveAt() const { return kReadySeconds + kWaveSeconds * (double(waves.size()) - 1); }
    static constexpr int kTopSpeed = 2;  // players may let a battle run so much faster
};

int starsFor(int health);  // of a battle that is won
int damageOf(int kind);    // what a zombie that arrives costs the base

// --- the city's defence: its health is in per cent
constexpr int kCityHealth = 100, kDamageInCity = 5;  // the second: as much as in a stage, times this
constexpr int kFirstDefence = 30001;                 // a new player's, which can't be lost
constexpr int kRepairSeconds = 300, kFreeRepair = 50;
inline int priceOfRepair(int health) { return health >= kCityHealth ? 0 : (kCityHealth - health + 1) / 2; }  // gold
inline std::string recordOfStage(int id) { return "stage" + std::to_string(id); }
inline std::string recordOfChapter(int id) { return "tower_chapter" + std::to_string(id); }
