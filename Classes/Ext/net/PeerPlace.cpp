#include "PeerPlace.h"

#include <algorithm>
#include <tuple>

// Whoever dials without end has this done for each datagram, so it goes through the places without a list of hosts.
uint64_t whoMakesRoom(const std::vector<std::pair<uint64_t, const PeerPlace*>>& places, uint32_t current) {
    // When each place of one host cancels out a place of another, only the one that has more than half can be left.
    const std::string* host = nullptr;
    size_t lead = 0;
    for (const auto& [id, place] : places) {
        if (lead == 0) host = &place->host;
        lead += place->host == *host ? 1 : -1;
    }
    const size_t held = std::ranges::count_if(places, [&](const auto& entry) { return entry.second->host == *host; });
    const bool hasMost = held > places.size() / 2;
    return std::ranges::min_element(places,
                                    {},
                                    [&](const auto& entry) {
                                        const PeerPlace& place = *entry.second;
                                        return std::tuple(
                                            hasMost && place.host != *host, place.standing, -int64_t(current - place.lastHeard));
                                    })
        ->first;
}
