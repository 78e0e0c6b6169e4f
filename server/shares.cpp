#include "shares.h"
#include <map>

namespace server {

size_t whichMakesRoom(const std::vector<Id>& authors, size_t share) {
    struct House {
        size_t entries = 0, lords = 0, mostOfOne = 0;
    };
    std::map<Id, size_t> ofLord;
    std::map<std::string, House> houses;
    for (const Id& author : authors)
        if (!author.empty()) ++ofLord[author];
    for (const auto& [lord, entries] : ofLord) {
        House& house = houses[houseOf(lord)];
        house.entries += entries;
        house.mostOfOne = std::max(house.mostOfOne, entries);
        ++house.lords;
    }
    const auto found = std::ranges::max_element(houses, {}, [](const auto& each) { return each.second.entries; });
    if (found == houses.end() || found->second.entries <= share) return 0;
    const auto& [name, house] = *found;
    const auto hasMuch = [&](const Id& lord) {
        if (lord.empty() || houseOf(lord) != name) return false;
        return house.mostOfOne > share ? ofLord[lord] == house.mostOfOne : 2 * ofLord[lord] * house.lords >= house.entries;
    };
    return std::ranges::find_if(authors, hasMuch) - authors.begin();
}

}  // namespace server
