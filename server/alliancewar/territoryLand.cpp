// Whose land a tile is: that of the oldest building in whose range it lies.
#include "records/core/effectIds.h"
#include "territory.h"
#include "territoryStore.h"

namespace server::territories {

int rangeOf(const std::string& id) { return recordOf(id).getInt("range"); }

// The square of its land; of an even side the middle lies between four tiles.
static bool isWithin(Tile tile, Tile middle, int range) {
    const int x = tile.x - middle.x + range / 2, y = tile.y - middle.y + range / 2;
    return x >= 0 && y >= 0 && x < range && y < range;
}

bool covers(const Building& building, const std::string& id, Place place) {
    return building.place.index && building.place.kingdom == place.kingdom && isWithin(place.tile(), building.place.tile(), rangeOf(id));
}

struct Land {
    Id alliance;
    std::string id;
    Tile middle;
    int range;
    double placed;
};

static std::vector<Land> landsNear(Place centre, int reach) {
    std::vector<Land> lands;
    for (const Id& alliance : idsOf(kTerritories))
        for (auto& [id, building] : territoryOf(alliance).buildings)
            if (building.place.index && building.place.kingdom == centre.kingdom)
                if (const int range = rangeOf(id); worldGrid::stepsBetween(building.place.tile(), centre.tile()) <= reach + range)
                    lands.push_back({alliance, id, building.place.tile(), range, building.placed});
    return lands;
}

// Where ranges overlap, the oldest has the land. Null: nobody has.
static const Land* oldestOver(const std::vector<Land>& lands, Tile tile) {
    const Land* oldest = nullptr;
    for (const Land& land : lands)
        if (isWithin(tile, land.middle, land.range) && (!oldest || land.placed < oldest->placed)) oldest = &land;
    return oldest;
}

static bool isClaimed(Place place) {
    for (const Id& alliance : idsOf(kTerritories))
        for (auto& [id, building] : territoryOf(alliance).buildings)
            if (covers(building, id, place)) return true;
    return false;
}

bool isOpenGround(Place place, int side) {
    return isFree(place, side) && !worldGrid::isInCentre(place.tile()) &&
           std::ranges::none_of(worldGrid::footprint(place.tile(), side),
                                [&](Tile tile) { return isClaimed({place.kingdom, worldGrid::indexOf(tile)}); });
}

}  // namespace server::territories

namespace server {

using namespace territories;

// An edge carries its alliance and the sides where its land ends.
void addBorders(Place centre, Array& tiles) {
    const std::vector<Land> lands = landsNear(centre, kSightReach);
    if (lands.empty()) return;
    std::map<int, Dictionary*> known;
    for (Dictionary* tile : rows(tiles)) known[tile->getInt("i")] = tile;
    for (const Land& land : lands) {
        const int range = land.range, number = numberOf(land.id);
        for (int i = 0; i < range * range; ++i) {
            const int x = i % range, y = i / range;
            if (x > 0 && y > 0 && x < range - 1 && y < range - 1) continue;
            const Tile tile{land.middle.x - range / 2 + x, land.middle.y - range / 2 + y};
            const int index = worldGrid::indexOf(tile);
            if (!index || worldGrid::stepsBetween(tile, centre.tile()) > kSightReach || oldestOver(lands, tile)->alliance != land.alliance)
                continue;
            const std::string sides = fmt::format(
                "{}_{}{}{}{}", number, x == 0 ? "l" : "", x == range - 1 ? "r" : "", y == 0 ? "t" : "", y == range - 1 ? "b" : "");
            Dictionary*& edge = known[index];
            if (!edge) tiles.addObject(edge = wireOf({{"i", index}, {"t", kEmptyTile}}));
            setAll(*edge, {{"taid", land.alliance}, {"tid", number}, {"tdirection", sides}});
        }
    }
}

Id ownerOfLand(Place place) {
    const std::vector<Land> lands = landsNear(place, 0);
    const Land* owner = oldestOver(lands, place.tile());
    return owner ? owner->alliance : "";
}

bool isInOwnTerritory(Player& lord, Place place) { return !allianceIdOf(lord).empty() && ownerOfLand(place) == allianceIdOf(lord); }

double territoryGathering(Player& lord, Place field) {
    return isInOwnTerritory(lord, field) ? territoryEffect(lord, effectIds::kGathering) : 0;
}

}  // namespace server
