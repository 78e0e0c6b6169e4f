#pragma once
// Who may stay on a port that more dial than it has places for.
#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// What counts as one machine: by IPv6 each has a whole network of addresses, told by their first half.
std::string machineOf(const std::string& host);

struct PeerPlace {
    // Whoever has left the game, or was put out of it, may come back; till then he is the first to make room.
    enum Standing { kLeft, kStranger, kClient, kPlayer };
    static constexpr size_t kMost = 250;  // on each port; a process may often have no more than 1,024 files

    std::string host;        // where the other end is, without its port
    uint32_t lastHeard = 0;  // milliseconds
    Standing standing = kStranger;
    std::string machine = machineOf(host);
};

// Who has been silent longest, first of a machine that has more than half of the places, then of the lowest standing.
uint64_t whoMakesRoom(const std::vector<std::pair<uint64_t, const PeerPlace*>>& places, uint32_t current);
