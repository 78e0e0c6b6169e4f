// The world controller's favourite tiles.
#include "WorldController.h"
#include "commands/world/PlaceCommands.h"

void WorldController::initFavoriteInfo() {
    // A player who has no favourites asks again at each call, because an empty list is the sign
    // that none have come yet.
    if (favorites.empty()) (new WorldGetFavoriteCommand)->sendAndRelease();
}

bool WorldController::isInFavorite(const WorldCityInfo& tile, int server) const {
    // An object with a main index covers two tiles by two, and one marked tile among them is
    // enough.
    return std::ranges::any_of(worldGrid::footprint(worldGrid::tileOf(tile.objectIndex()), tile.mainIndex > 0 ? 2 : 1),
                               [&](worldGrid::Tile each) { return favorites.contains(getFavoriteKey(worldGrid::indexOf(each), server)); });
}
