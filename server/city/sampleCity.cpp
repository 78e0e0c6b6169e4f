#include "city.h"
#include "server/stock.h"

namespace server {

// Sites 29 to 31, 45 to 51 and 103 to 105 stay empty.
// clang-format off
constexpr struct { int type; std::initializer_list<int> sites; } sampleCity[] = {
    {400000, {0}},          {401000, {12}},         {402000, {14}},         {403000, {6}},              {404000, {7}},
    {407000, {15}},         {410000, {17, 18}},     {411000, {19, 20}},     {412000, {21, 22, 37, 38}}, {413000, {23, 24, 32, 39, 40}},
    {414000, {25, 26, 41, 42}}, {415000, {27, 28, 33, 34, 35, 36, 43, 44}}, {416000, {16}},             {417000, {5}},
    {418000, {2, 3}},       {419000, {1}},          {421000, {4}},          {423000, {10}},             {424000, {8}},
    {425000, {9}},          {426000, {13}},         {427000, {52}},         {428000, {53}},             {429000, {54}},
    {460000, {11}},         {461000, {55}},         {464000, {100, 101, 102}}, {467000, {106}},         {468000, {108}},
    {470000, {110}},        {471000, {107}},         {462000, {60}},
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
    for (const char* unit : {"107000", "107100", "107200", "107300"}) player.section("_units").set(unit, 3000);
    for (auto [unit, lost] : {std::pair("107000", 640), {"107101", 380}, {"107202", 1250}}) player.section("_lost").set(unit, lost);
}

}  // namespace server
