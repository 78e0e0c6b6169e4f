#pragma once
// Who may stay on a port that more dial than it has places for.
#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>

struct PeerPlace {
    // Whoever has left the game, or was put out of it, may come back; till then he is the first to make room.
    enum Standing { kLeft, kStranger, kClient, kPlayer };
    static constexpr size_t kMost = 250;  // on each port; a process may often have no more than 1,024 files

    std::string host;        // where the other end is, without its port
    uint32_t lastHeard = 0;  // milliseconds
    Standing standing = kStranger;

    // The least one makes room: who doesn't play, and of equals who has been silent longest.
    std::pair<Standing, int64_t> worth(uint32_t current) const { return {standing, -int64_t(current - lastHeard)}; }
};
