#include "PeerPlace.h"

#include <algorithm>
#include <arpa/inet.h>
#include <tuple>

std::string machineOf(const std::string& host) {
    in6_addr address;
    char network[INET6_ADDRSTRLEN];
    if (inet_pton(AF_INET6, host.substr(0, host.find('%')).c_str(), &address) != 1 || IN6_IS_ADDR_LOOPBACK(&address)) return host;
    std::fill_n(address.s6_addr + 8, 8, 0);
    return inet_ntop(AF_INET6, &address, network, sizeof network);
}

// Whoever dials without end has this done for each datagram, so it goes through the places without a list of hosts.
uint64_t whoMakesRoom(const std::vector<std::pair<uint64_t, const PeerPlace*>>& places, uint32_t current) {
    // When each place of one machine cancels out a place of another, only the one that has more than half can be left.
    const std::string* machine = nullptr;
    size_t lead = 0;
    for (const auto& [id, place] : places) {
        if (lead == 0) machine = &place->machine;
        lead += place->machine == *machine ? 1 : -1;
    }
    const size_t held = std::ranges::count_if(places, [&](const auto& entry) { return entry.second->machine == *machine; });
    const bool hasMost = held > places.size() / 2;
    return std::ranges::min_element(places,
                                    {},
                                    [&](const auto& entry) {
                                        const PeerPlace& place = *entry.second;
                                        return std::tuple(
                                            hasMost && place.machine != *machine, place.standing, -int64_t(current - place.lastHeard));
                                    })
        ->first;
}
