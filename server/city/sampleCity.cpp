#include "city.h"
#include "records/troops/soldierIds.h"
#include "server/stock.h"

namespace server {

// Sites 29 to 31, 45 to 51 and 103 to 105 stay empty.
// clang-format off
constexpr struct { int type; std::initializer_list<int> sites; } sampleCity[] = {
    {kHeadquarters, {0}},             {kMarket, {12}},                {kEmbassy, {14}},
    {kInstitute, {6}},                {kDepot, {7}},                  {kWarRoom, {15}},
    {kSoldierCamp, {17, 18}},         {kHospital, {19, 20}},          {kAlloyMine, {21, 22, 37, 38}},
    {kOilWell, {23, 24, 32, 39, 40}}, {kSteelMill, {25, 26, 41, 42}}, {kFarm, {27, 28, 33, 34, 35, 36, 43, 44}},
    {kTrapWorks, {16}},               {kRadar, {5}},                  {kWatchtower, {2, 3}},
    {kWall, {1}},                     {kChapel, {4}},                 {kInfantryBarracks, {10}},
    {kVehicleFactory, {8}},           {kGunneryRange, {9}},           {kZombiePens, {13}},
    {kLogisticsService, {52}},        {kAssistanceCentre, {53}},      {kArmory, {54}},
    {kDiner, {11}},                   {kPrison, {55}},                {kChipWorks, {100, 101, 102}},
    {kMissileSilo, {106}},            {kAirDefence, {108}},           {kRescueStation, {110}},
    {kHireCamp, {107}},               {kCloneLab, {60}},
};
// clang-format on

void growBuildings(Player& player, int level, double now) {
    for (auto& [type, sites] : sampleCity) {
        int highest = std::min(level, highestPossible(type));
        while (highest > 1 && configRecord(std::to_string(type + highest))->count() == 0) --highest;
        for (int site : sites) placeBuilding(player, type, site, highest, now);
    }
    std::string opened;
    for (auto& [id, tile] : *configGroup("position_unlock")) opened += (opened.empty() ? "" : ",") + std::string(id.view());
    player.section("user").set("openedPos", opened);
}

void growCity(Player& player, int level, double now) {
    growBuildings(player, level, now);
    for (int resource = 0; resource < 4; ++resource) addAmount(player, resource, 80'000'000);
    addGold(player, 200'000);
    for (int unit : soldierIds::kFirstOfClasses) player.section("_units").set(std::to_string(unit), 3000);
    for (auto [unit, lost] : {std::pair("107000", 640), {"107101", 380}, {"107202", 1250}}) player.section("_lost").set(unit, lost);
}

}  // namespace server
