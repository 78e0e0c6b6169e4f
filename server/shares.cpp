#include "shares.h"
#include <map>

namespace server {

size_t whichMakesRoom(const std::vector<Id>& authors, size_t share) {
    struct House {
        size_t entries = 0, lords = 0;
    };
    std::map<Id, size_t> ofLord;
    std::map<Id, House> houses;
    for (const Id& author : authors)
        if (!author.empty()) ++ofLord[author];
    for (const auto& [lord, entries] : ofLord) {
        House& house = houses[houseOf(lord)];
        house.entries += entries;
        ++house.lords;
    }
    const auto hasMuch = [&](const Id& lord) { return ofLord[lord] > share; };
    const auto sharesMuch = [&](const Id& lord) {
        const House& house = houses[houseOf(lord)];
        return house.entries > share && 2 * ofLord[lord] * house.lords >= house.entries;
    };
    auto found = std::ranges::find_if(authors, hasMuch);
    if (found == authors.end()) found = std::ranges::find_if(authors, sharesMuch);
    return found == authors.end() ? 0 : found - authors.begin();
}

}  // namespace server
