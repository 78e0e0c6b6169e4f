#pragma once
// What lies in the game's folder and is the player's own: his receipts, his settings. Whoever runs a server sends packs to those who join
// it; none may replace or delete any of this, nor what it is first written as, and "Clear" leaves it too.
#include <algorithm>
#include <string_view>

// By its path within the game's folder.
inline bool isPlayersOwn(std::string_view path) {
    constexpr std::string_view all[] = {"LocalDeviceUid.bin", "receipts", "settings"};
    while (path.starts_with("./") || path.starts_with('/')) path.remove_prefix(1);
    std::string_view first = path.substr(0, path.find('/'));
    if (first.ends_with(".new")) first.remove_suffix(4);
    return std::ranges::count(all, first) > 0;
}
inline bool mayBeDownloaded(std::string_view path) { return !isPlayersOwn(path); }
