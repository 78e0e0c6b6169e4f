#include "neighbours.h"
#include "engine/base/convert.h"
#include "records/troops/soldierIds.h"
#include "server/city/city.h"
#include "server/stock.h"
#include <random>

namespace server {

// clang-format off
constexpr const char* neighbourFirstNames[] = {
    "Ash", "Briar", "Cinder", "Dust", "Ember", "Flint", "Grim", "Hollow", "Iron", "Juniper",
    "Kestrel", "Lark", "Moss", "North", "Onyx", "Pine", "Quill", "Rust", "Slate", "Thorn"};
constexpr const char* neighbourLastNames[] = {"walker", "fox", "ward", "hawk", "smith", "runner", "wolf", "born", "keeper", "jack", "crow"};
// clang-format on
constexpr const char* neighbourFaces[] = {"g044", "g026", "g061", "g062", "g063"};
constexpr const char* neighbourFlags[] = {"US", "GB", "DE", "FR", "CN", "JP", "BR", "CA"};

void makeNeighbour(Player& player, int index, double now) {
    constexpr int kLevels = 31, kHour = 3600;  // no divisor in common with the names: lords of one level differ
    std::mt19937 dice(index + 1);
    const int level = 1 + index * 7 % kLevels;  // every level comes, and any run of lords is mixed
    // The two lists have no common divisor, so no name comes twice.
    const std::string name = std::string(neighbourFirstNames[index % std::size(neighbourFirstNames)]) +
                             neighbourLastNames[index % std::size(neighbourLastNames)];
    // Where a player has it already, the lord keeps his first one.
    rename(player, name);

    Dictionary& user = player.section("user");
    user.set("serverId", index < kNeighbourCount - kNeighboursAbroad ? kFirstKingdom : kSecondKingdom);
    user.set("level", level + int(dice() % (1 + level / 2)));
    user.set("countryflag", neighbourFlags[dice() % std::size(neighbourFlags)]);
    user.setObject(number(inMilliseconds(now - (3 + level) * 24 * kHour)), "regTime");
    player.state->setObject(number(std::floor(now) - 60 - dice() % (20 * kHour)), "_logout");
    player.state->removeObjectForKey("effectState");  // no newcomer's shield

    growBuildings(player, level, now);
    restock(player);
    for (int firstOfClass : soldierIds::kFirstOfClasses)
        player.section("_units").set(std::to_string(firstOfClass + (level - 1) / 4), level * int(40 + dice() % 120));
    user.set("pic", neighbourFaces[dice() % std::size(neighbourFaces)]);
}

void restock(Player& neighbour) {
    std::mt19937 dice(toInt(neighbour.uid));  // some are always richer than others
    const int level = highestLevel(neighbour, kHeadquarters);
    for (int resource = 0; resource < 4; ++resource) {
        const int plenty = level * level * int(1500 + dice() % 3000);
        const double whole = hiddenInDepot(neighbour, resource) + (resource == 0 || resource == 3 ? plenty : plenty / 20);
        addAmount(neighbour, resource, std::max(0., whole - amountOf(neighbour, resource)));
    }
}

}  // namespace server
