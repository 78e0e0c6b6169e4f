#include "land.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "server/exploration/prison.h"
#include "server/marches/marchStore.h"
#include "server/stock.h"
#include <cmath>
#include <random>

namespace server {
namespace {

constexpr int kBlockSide = 16, kBlocksAcross = worldGrid::kSide / kBlockSide + 1;
constexpr double kRegrowingSeconds = 3600;

struct Regrowth {
    WorldCityType type = kEmptyTile;
    double time = 0;
    void fields(auto& field) {
        field("type", type);
        field("time", time);
    }
};
struct Block {
    std::map<int, Site> sites;  // by their main tiles, which lie in it
    std::vector<Regrowth> regrowing;
    unsigned draws = 0;
    void fields(auto& field) {
        field("sites", sites);
        field("regrowing", regrowing);
        field("draws", draws);
    }
};
constexpr Kind<Block> kBlocks{"land"};

struct BlockId {
    int kingdom, x, y;
    static BlockId of(int kingdom, Tile tile) { return {kingdom, tile.x / kBlockSide, tile.y / kBlockSide}; }
    int number() const { return (kingdom * kBlocksAcross + y) * kBlocksAcross + x; }
    Id key() const { return std::to_string(number()); }
};

bool covers(const Site& site, Tile tile) {
    const Tile main = site.place.tile();
    const int side = worldGrid::sideOf(site.type), before = side > 1, behind = side > 2;
    return tile.x >= main.x - before && tile.x <= main.x + behind && tile.y >= main.y - before && tile.y <= main.y + behind;
}

const Site* siteIn(const Block& block, Tile tile) {
    for (auto& [index, site] : block.sites)
        if (covers(site, tile)) return &site;
    return nullptr;
}

// A large site reaches into the blocks before its own. The throne, which also reaches beyond, lies well inside one.
template <class Take> void eachBlockOver(int kingdom, Tile tile, Take take) {
    for (int y = tile.y / kBlockSide; y <= (tile.y + 1) / kBlockSide; ++y)
        for (int x = tile.x / kBlockSide; x <= (tile.x + 1) / kBlockSide; ++x) take(BlockId{kingdom, x, y});
}

bool isGround(int kingdom, Tile tile) {
    constexpr int kThroneSquare = 3;
    const int away = worldGrid::fromMiddle(tile);
    if (kingdom == kLaunchCentre && away > switchOf("kingdomServerMapSize") / 2) return false;
    return away > kThroneSquare && worldGrid::terrainAt(tile).type != worldGrid::Terrain::stop;
}

Site drawSite(WorldCityType type, Place place, std::minstd_rand& dice) {
    constexpr int resources[] = {0, 0, 0, 0, 0, 3, 3, 3, 3, 3, 2, 2, 2, 1, 1, kGoldField};
    const int zone = zoneOf(place.tile());
    if (type == kResourceTile) return makeField(place, resources[dice() % std::size(resources)], zone);
    if (type == kMonsterTile) return makeHorde(place, 5 * zone - int(dice() % 5));
    if (isOneOf(type, {kDiscoveryTile, kCostlyDiscoveryTile})) return makeSpot(place, type, dice());
    return type == kRuinTile ? makeRuin(place) : makeVirtualPlayer(place, zone);
}

// Wholly inside the block. A crowded block goes without.
bool grow(Block& block, BlockId id, WorldCityType type, double start, std::minstd_rand& dice) {
    constexpr int kTries = 12;
    const int side = worldGrid::sideOf(type);
    const auto isOpen = [&](Tile tile) {
        bool isTaken = siteIn(block, tile);
        eachBlockOver(id.kingdom, tile, [&](BlockId other) {
            const Block* kept = other.number() == id.number() ? nullptr : read(kBlocks, other.key());
            isTaken |= kept && siteIn(*kept, tile);
        });
        return !isTaken && isGround(id.kingdom, tile);
    };
    for (int i = 0; i < kTries; ++i) {
        const auto within = [&](int number) { return number * kBlockSide + side - 1 + int(dice() % (kBlockSide - side + 1)); };
        const Tile tile{within(id.x), within(id.y)};
        if (!std::ranges::all_of(worldGrid::footprint(tile, side), isOpen)) continue;
        Site site = drawSite(type, {id.kingdom, worldGrid::indexOf(tile)}, dice);
        site.start = start;
        site.end = start + kSiteSeconds;
        site.growsAgain = true;
        block.sites[site.place.index] = site;
        return true;
    }
    return false;
}

std::minstd_rand diceOf(BlockId id, unsigned round) {
    std::seed_seq seed{unsigned(id.number()), round};
    return std::minstd_rand(seed);
}

// As it is while nobody has changed it: all of it is new every twelve hours, each block at an hour of its own.
const Block& untouchedBlock(BlockId id) {
    constexpr int kFields = 8, kHordes = 6;
    constexpr size_t kRemembered = 1000;
    // Only spares the work: a block depends on nothing else.
    static std::map<std::pair<int, double>, Block> made;
    static double madeFor = 0;
    if (madeFor != turnTime() && made.size() > kRemembered) made.clear();
    madeFor = turnTime();

    const double shift = id.number() * 7919 % int(kSiteSeconds), round = std::floor((turnTime() - shift) / kSiteSeconds);
    const double start = round * kSiteSeconds + shift;
    const auto [entry, isNew] = made.try_emplace({id.number(), start});
    if (!isNew) return entry->second;
    std::minstd_rand dice = diceOf(id, unsigned(round));
    if ((id.x + 2 * id.y) % 4 == 0)
        for (const WorldCityType type : {kRuinTile, kVirtualPlayerTile}) grow(entry->second, id, type, start, dice);
    for (int i = 0; i < kFields + kHordes; ++i) grow(entry->second, id, i < kFields ? kResourceTile : kMonsterTile, start, dice);
    for (const WorldCityType type : {kDiscoveryTile, kCostlyDiscoveryTile}) grow(entry->second, id, type, start, dice);
    return entry->second;
}

bool hasRunOut(const Site& site) { return site.end > 0 && site.end <= turnTime() && site.marches.empty(); }

// Catches up with the time: nobody has to be there when a site's time ends.
const Block& blockAt(BlockId id) {
    const Block* kept = read(kBlocks, id.key());
    if (!kept) return untouchedBlock(id);
    const auto isDue = [](const Regrowth& each) { return each.time <= turnTime(); };
    if (std::ranges::none_of(kept->regrowing, isDue) &&
        std::ranges::none_of(kept->sites, [](auto& entry) { return hasRunOut(entry.second); }))
        return *kept;

    Block& block = edit(kBlocks, id.key());
    for (auto& [index, site] : block.sites)
        if (hasRunOut(site) && site.growsAgain) block.regrowing.push_back({site.type, site.end});
    std::erase_if(block.sites, [](auto& entry) { return hasRunOut(entry.second); });
    std::minstd_rand dice = diceOf(id, ++block.draws);
    for (Regrowth& each : block.regrowing)
        if (isDue(each) && !grow(block, id, each.type, std::floor(turnTime()), dice)) each.time = turnTime() + kRegrowingSeconds;
    std::erase_if(block.regrowing, isDue);
    return block;
}

Block& editBlock(BlockId id) {
    const Block& present = blockAt(id);
    return read(kBlocks, id.key()) ? edit(kBlocks, id.key()) : edit(kBlocks, id.key()) = present;
}

Site lasting(Site site) {
    site.start = std::floor(turnTime());
    site.end = site.start + kSiteSeconds;
    return site;
}

}

const Site* siteAt(Place place) {
    const Site* found = nullptr;
    if (worldGrid::isIndex(place.index))
        eachBlockOver(place.kingdom, place.tile(), [&](BlockId id) { found = found ? found : siteIn(blockAt(id), place.tile()); });
    return found;
}

Site* editSite(Place place) {
    const Site* site = siteAt(place);
    return site ? &editBlock(BlockId::of(place.kingdom, site->place.tile())).sites.at(site->place.index) : nullptr;
}

Site& putSite(const Site& site) {
    for (const Tile tile : worldGrid::footprint(site.place.tile(), worldGrid::sideOf(site.type))) {
        // So that nothing grows under it later.
        editBlock(BlockId::of(site.place.kingdom, tile));
        removeSite({site.place.kingdom, worldGrid::indexOf(tile)});
    }
    return editBlock(BlockId::of(site.place.kingdom, site.place.tile())).sites[site.place.index] = site;
}

void removeSite(Place place) {
    const Site* site = editSite(place);
    if (!site) return;
    Block& block = editBlock(BlockId::of(place.kingdom, site->place.tile()));
    if (site->growsAgain) block.regrowing.push_back({site->type, turnTime() + kRegrowingSeconds});
    block.sites.erase(int(site->place.index));
}

std::vector<Place> changedSites() {
    std::vector<Place> places;
    for (const Id& id : idsOf(kBlocks))
        for (auto& [index, site] : read(kBlocks, id)->sites) places.push_back(site.place);
    return places;
}

std::vector<const Site*> sitesAround(Place centre, int reach) {
    const Tile middle = centre.tile();
    const auto blockOf = [](int place) { return std::clamp(place, 0, worldGrid::kSide - 1) / kBlockSide; };
    std::vector<const Site*> found;
    for (int y = blockOf(middle.y - reach - 1); y <= blockOf(middle.y + reach + 1); ++y)
        for (int x = blockOf(middle.x - reach - 1); x <= blockOf(middle.x + reach + 1); ++x)
            for (auto& [index, site] : blockAt({centre.kingdom, x, y}).sites) {
                const Tile main = site.place.tile();
                const Tile nearest{std::clamp(main.x, middle.x - reach, middle.x + reach),
                                   std::clamp(main.y, middle.y - reach, middle.y + reach)};
                if (covers(site, nearest)) found.push_back(&site);
            }
    return found;
}

bool isFree(Place place, int side, int except) {
    if (!worldGrid::isIndex(place.index)) return false;
    return std::ranges::all_of(worldGrid::footprint(place.tile(), side), [&](Tile tile) {
        if (!isGround(place.kingdom, tile) || worldGrid::isInCentre(tile) != worldGrid::isInCentre(place.tile())) return false;
        const Site* site = siteAt({place.kingdom, worldGrid::indexOf(tile)});
        return !site || site->place.index == except;
    });
}

int nearestFree(Place around, int side, int least, int most) {
    const Tile middle = around.tile();
    for (int ring = least; ring <= most; ++ring)
        for (int aside = 0; aside <= ring; ++aside)  // the middles of a ring's sides are nearest
            for (const auto [x, y] : {Tile{ring, aside},
                                      {-aside, ring},
                                      {-ring, -aside},
                                      {aside, -ring},
                                      {ring, -aside},
                                      {aside, ring},
                                      {-ring, aside},
                                      {-aside, -ring}})
                if (const int index = worldGrid::indexOf({middle.x + x, middle.y + y}); isFree({around.kingdom, index}, side)) return index;
    return 0;
}

int zoneOf(Tile tile) {
    constexpr int kZones = 6, kZoneWidth = 100;
    return std::max(1, kZones - worldGrid::fromMiddle(tile) / kZoneWidth);
}

// --- what grows

double weightOf(int resource) {
    const Dictionary* weights = switches().getDictionary("resources_weight");
    return weights ? std::max(0.01, weights->getDouble(fmt::format("k{}", resource + 1), 1)) : 1;
}

double fieldSpeed(const Site& field) {
    const Dictionary& rule = *configRecord("fields");
    const int resource = toInt(field.subject);
    return rule.getDouble("speed") * std::pow(rule.getDouble("growth"), field.level - 1) /
           (resource == kGoldField ? rule.getDouble("gold") : weightOf(resource));
}

Site makeField(Place place, int resource, int level) {
    Site field{place, kResourceTile, std::to_string(resource), level};
    field.stock[resource] = std::llround(fieldSpeed(field) * configRecord("fields")->getDouble("seconds"));
    return lasting(field);
}

Site makeHorde(Place place, int level) {
    level = std::clamp(level, 1, kHordeLevels);
    return lasting({place, kMonsterTile, std::to_string(kFirstHorde + level - 1), level});
}

Site makeSpot(Place place, WorldCityType type, unsigned which) {
    constexpr unsigned kOfAType = 3;
    return lasting({place, type, std::to_string((type == kDiscoveryTile ? 830101 : 830201) + which % kOfAType), zoneOf(place.tile())});
}

Site makeRuin(Place place) { return lasting({place, kRuinTile, "", zoneOf(place.tile())}); }

Site makeVirtualPlayer(Place place, int zone) {
    constexpr int kFirstVirtualPlayer = 9450;
    const Dictionary& record = *configRecord(std::to_string(kFirstVirtualPlayer + std::clamp(zone, 1, 6) - 1));
    Site site{place, kVirtualPlayerTile, record.getString("id"), record.getInt("level")};
    for (int resource = 0; resource < 4; ++resource) site.stock[resource] = record.getLong(resourceNames[resource]);
    return lasting(site);
}

Troops troopsOfRecord(const std::string& id) {
    Troops troops;
    for (auto [unit, count] : pairs(configRecord(id)->getString("troops"))) troops[std::to_string(unit)] = count;
    return troops;
}

Troops troopsAt(const Site& site) { return site.troops.empty() ? troopsOfRecord(site.subject) : site.troops; }

// --- cities

Place cityOf(const Player& lord) { return {lord.kingdom(), lord.section("world").getInt("point")}; }

void liftCity(Player& lord) {
    if (const Site* site = siteAt(cityOf(lord)); site && site->type == kCityTile && site->subject == lord.uid) removeSite(site->place);
    lord.section("world").set("point", 0);
}

void putCity(Player& lord, Place place) {
    if (place.kingdom != lord.kingdom()) releaseConvicts(lord);
    liftCity(lord);
    putSite({place, kCityTile, lord.uid});
    lord.section("user").set("serverId", place.kingdom);
    lord.section("world").set("point", place.index);
    lord.section("world").set("gridType", worldGrid::isInCentre(place.tile()) ? 0 : 2);
}

static bool isCrowded(Place place) {
    constexpr int kReach = 4, kCities = 10;
    return std::ranges::count(sitesAround(place, kReach), kCityTile, &Site::type) >= kCities;
}

// In the outermost zone, on the side where the neighbours live. As it fills, newcomers settle further along that side: a search for
// the edge of one crowd would take longer with each of them.
Place placeForNewcomer(int kingdom, unsigned seed) {
    constexpr int kDepth = 40, kStretch = 80, kMostStretches = 14;
    std::minstd_rand dice = diceOf({kingdom, 0, 0}, seed);
    const bool isSmall = kingdom == kLaunchCentre;
    const auto draw = [&](int length) {
        const Tile tile{(isSmall ? 650 : 1125) + int(dice() % kDepth), 600 - length / 2 + int(dice() % length)};
        return Place{kingdom, worldGrid::indexOf(tile)};
    };
    Place around = draw(kStretch);
    for (int stretches = 2; !isSmall && stretches <= kMostStretches && isCrowded(around); ++stretches) around = draw(stretches * kStretch);
    return {kingdom, nearestFree(around, 2)};
}

// --- who looks

std::vector<Id> watchersOf(Place place) {
    std::vector<Id> found;
    for (const Id& address : idsOf(kWatches)) {
        const Place centre = read(kWatches, address)->centre;
        if (centre.kingdom == place.kingdom && worldGrid::stepsBetween(centre.tile(), place.tile()) <= kSightReach + 1)
            found.push_back(address);
    }
    return found;
}

void tellTileChanged(Place place) { tell(watchersOf(place), "world.refresh", Dictionary::create()); }

}  // namespace server
