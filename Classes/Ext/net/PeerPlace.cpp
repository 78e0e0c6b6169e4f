#include "PeerPlace.h"

#include <algorithm>
#include <tuple>

uint64_t whoMakesRoom(const std::map<uint64_t, const PeerPlace*>& places, uint32_t current) {
    std::map<std::string, size_t> held;  // by host
    for (const auto& [id, place] : places) ++held[place->host];
    return std::ranges::min_element(places,
                                    {},
                                    [&](const auto& entry) {
                                        const PeerPlace& place = *entry.second;
                                        return std::tuple(
                                            held[place.host] <= places.size() / 2, place.standing, -int64_t(current - place.lastHeard));
                                    })
        ->first;
}
