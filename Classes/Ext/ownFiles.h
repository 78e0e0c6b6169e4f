#pragma once
// What lies in the game's folder and is the player's own: his kingdom, his receipts, his settings. Whoever runs a server sends packs
// to those who join it; none may replace or delete any of this, and "Clear" leaves it too.
#include <algorithm>
#include <string_view>

// By its path within the game's folder.
inline bool isPlayersOwn(std::string_view path) {
    constexpr std::string_view all[] = {"LocalDeviceUid.bin", "clock", "packages", "players", "receipts", "settings"};
    while (path.starts_with("./") || path.starts_with('/')) path.remove_prefix(1);
    return std::ranges::count(all, path.substr(0, path.find('/'))) > 0;
}
inline bool mayBeDownloaded(std::string_view path) { return !isPlayersOwn(path); }
