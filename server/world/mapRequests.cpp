// What the world map asks: the tiles around a point, one tile in detail, and where the nearest of something is.
#include "engine/base/convert.h"
#include "server/alliancewar/territory.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "server/marches/marchStore.h"
#include "server/texts.h"

namespace server {

void describeLord(const Player& lord, Dictionary& tile) {
    setAll(tile, {{"o", lord.name()}, {"ai", allianceIdOf(lord)}, {"asn", allianceTagOf(lord)}});
    if (const Dictionary* alliance = lord.state->getDictionary("alliance"))
        setAll(tile, {{"afn", alliance->getString("alliancename")}, {"aic", alliance->getString("icon")}});
}

Dictionary* describeSite(const Site& site) {
    Dictionary* tile = wireOf({{"i", site.place.index}, {"t", site.type}});
    if (const March* holder = holderOf(site); holder && site.type != kCityTile && lookAt(holder->owner))
        describeLord(*lookAt(holder->owner), *tile);
    if (const TileKind* kind = tileKindOf(site.type)) kind->describe(site, *tile);
    return merged(tile, site.more);
}

static int kingdomAskedFor(Call& call) {
    const int id = call.player.isVisitor ? call.player.kingdom() : call.params.getInt("serverId", -1);
    return id == -1 ? call.player.kingdom() : id;
}

int leaderPointOf(Player& member) {
    const Id alliance = allianceIdOf(member);
    if (alliance.empty()) return 0;
    const Dictionary* own = member.state->getDictionary("alliance");
    if (const Player* named = own ? lookAt(own->getString("learderUid")) : nullptr)
        return named->kingdom() == member.kingdom() ? cityOf(*named).index : 0;
    for (const Player* other : lookAtAll(member.kingdom()))
        if (allianceIdOf(*other) == alliance && leadsAlliance(*other)) return cityOf(*other).index;
    return 0;
}

// A lord hears of his own kingdom on this connection, and of another on his visitor's.
static Dictionary* tellArea(Call& call) {
    const Tile tile{call.params.getInt("x", -1), call.params.getInt("y", -1)};
    const Place centre{kingdomAskedFor(call), worldGrid::indexOf(tile)};
    Dictionary* reply =
        wireOf({{"x", tile.x}, {"y", tile.y}, {"timeStamp", call.params.getLong("timeStamp")}, {"serverId", centre.kingdom}});
    if (!centre.index || !isKingdom(centre.kingdom)) return merged(refusal(kOddRequest), reply);

    const std::vector<const Site*> sites = sitesAround(centre, kSightReach);
    const Id address = call.player.address();
    Watch watch{centre};
    if (const Watch* before = read(kWatches, address); before && before->centre.kingdom == centre.kingdom) watch.marches = before->marches;
    Array* marches = marchesAround(centre, sites, centre.kingdom == call.player.kingdom() ? address : "", watch.marches);
    if (const March* followed = findMarch(call.params.getString("extendMarchUuid"));
        followed && followed->target.kingdom == centre.kingdom && watch.marches.insert(followed->uuid).second)
        marches->addObject(toWire(*followed, address));
    if (centre.kingdom == call.player.kingdom()) edit(kWatches, address) = watch;
    if (call.player.isVisitor) return reply;

    Array* tiles = Array::create();
    for (const Site* site : sites) tiles->addObject(describeSite(*site));
    addBorders(centre, *tiles);
    std::string points;
    writeObject(points, tiles);
    setAll(*reply, {{"points", points}, {"m", marches}, {"leaderWorldPoint", leaderPointOf(call.player)}});
    describeVisits(call.player, *reply);
    return reply;
}

static Dictionary* stopWatching(Call& call) {
    erase(kWatches, call.player.address());
    return Dictionary::create();
}

static Dictionary* tellTileDetail(Call& call) {
    const Place place{kingdomAskedFor(call), call.params.getInt("point")};
    Dictionary* reply = wireOf("point", place.index);
    if (!isKingdom(place.kingdom) || !worldGrid::isIndex(place.index)) return merged(refusal(kOddRequest), reply);
    const Site* site = siteAt(place);
    if (!site) {
        setAll(*reply, "tq", 0);
        return reply;
    }
    if (const std::vector<Id> lords = lordsAt(*site); !lords.empty() && lookAt(lords[0]))
        setAll(*reply, {{"uid", lords[0]}, {"targetTooStrong", totalPowerOf(*lookAt(lords[0])) >= 3 * totalPowerOf(call.player)}});
    if (const TileKind* kind = tileKindOf(site->type); kind && kind->detail) kind->detail(*site, call.player, *reply);
    return reply;
}

static Dictionary* tellOccupiers(Call& call) {
    const Site* site = siteAt({call.player.kingdom(), call.params.getInt("pointId")});
    const std::vector<Id> lords = site ? lordsAt(*site) : std::vector<Id>();
    if (lords.empty()) return Dictionary::create();
    if (!areFriends(lords[0], call.player.uid)) return refusal(kNoSuchMarch);
    Array* members = Array::create();
    for (const March* march : marchesAt(*site)) members->addObject(detailOf(*march));
    return wireOf({{"uuid", site->marches.empty() ? "" : site->marches[0]},
                   {"uid", lords[0]},
                   {"ownerUid", lords[0]},
                   {"name", lookAt(lords[0])->name()},
                   {"members", members}});
}

// --- searches

// Of those that will still be there when troops have got there.
static std::vector<int> nearestSites(Player& lord, int reach, const std::function<bool(const Site&)>& fits) {
    constexpr double kLeastLife = 1800;
    const Place city = cityOf(lord);
    std::vector<int> found;
    for (const Site* site : sitesAround(city, reach))
        if ((site->end == 0 || site->end > turnTime() + kLeastLife) && fits(*site)) found.push_back(site->place.index);
    std::ranges::sort(
        found, {}, [&](int index) { return std::pair(worldGrid::distance(city.tile(), 2, worldGrid::tileOf(index), 1), index); });
    return found;
}
constexpr int kSearchReach = 50;

static Dictionary* findHorde(Call& call) {
    const int level = std::min(pveLevelOf(call.player) + 1, kHordeLevels);
    const Place city = cityOf(call.player);
    if (!city.index) return wireOf("point", -1);
    const auto near = nearestSites(call.player, kSightReach, [&](const Site& site) {
        return site.type == kMonsterTile && site.subject == std::to_string(kFirstHorde + level - 1);
    });
    if (!near.empty()) return wireOf("point", near[0]);
    const Place place{city.kingdom, nearestFree(city, 1, 5, kSightReach)};
    if (!place.index) return wireOf("point", -1);
    putSite(makeHorde(place, level));
    tellTileChanged(place);
    return wireOf("point", place.index);
}

static Dictionary* findField(Call& call) {
    const auto near = nearestSites(call.player, kSearchReach, [&](const Site& site) {
        return site.type == kResourceTile && site.marches.empty() && mayGather(call.player, toInt(site.subject));
    });
    return wireOf("point", near.empty() ? -1 : near[0]);
}

static Dictionary* findDiscoveries(Call& call) {
    std::vector<int> near = nearestSites(
        call.player, kSearchReach, [](const Site& site) { return isOneOf(site.type, {kDiscoveryTile, kCostlyDiscoveryTile}); });
    near.resize(2, -1);
    return wireOf("point", Array::create({String::create(std::to_string(near[0])), String::create(std::to_string(near[1]))}));
}

static Dictionary* findFreePlace(Call& call) {
    const Place around{kingdomAskedFor(call), call.params.getInt("point", cityOf(call.player).index)};
    if (!isKingdom(around.kingdom) || !worldGrid::isIndex(around.index)) return refusal(kOddRequest);
    return wireOf("point", nearestFree(around, 2));
}

static Dictionary* findLords(Call& call) {
    constexpr int kPage = 8;
    const auto small = [](std::string text) {
        for (char& letter : text) letter = char(std::tolower(uint8_t(letter)));
        return text;
    };
    const std::string wanted = small(call.params.getString("name"));
    std::vector<std::tuple<bool, std::string, const Player*>> found;  // the very name first
    // Whoever is there, and his own people, wherever they are guests.
    for (const Player* each : lookAtAll())
        if (each->kingdom() == call.player.kingdom() || homeKingdomOf(*each) == homeKingdomOf(call.player))
            if (const std::string name = small(each->name()); name.find(wanted) != name.npos)
                found.emplace_back(name != wanted, name, each);
    std::ranges::sort(found);
    Array* list = Array::create();
    const size_t first = size_t(std::max(1, call.params.getInt("page")) - 1) * kPage;
    for (size_t i = first; i < std::min(found.size(), first + kPage); ++i) {
        const Player& each = *std::get<const Player*>(found[i]);
        const Dictionary& user = each.section("user");
        list->addObject(wireOf({{"uid", each.uid},
                                {"name", each.name()},
                                {"pic", user.getString("pic")},
                                {"picVer", user.getInt("picVer")},
                                {"lang", languageCodeOf(each)},
                                {"level", user.getInt("level")},
                                {"power", totalPowerOf(each)},
                                {"abbr", allianceTagOf(each)},
                                {"allianceId", allianceIdOf(each)},
                                {"mainCityLv", highestLevel(each, kHeadquarters)}}));
    }
    return wireOf({{"list", list}, {"total", found.size()}});
}

constexpr HandlerRow mapRequestRows[] = {
    {"get.act.discovery.point", findDiscoveries},
    {"get.act.res.point", findField},
    {"get.near.monster.point", findHorde},
    {"point.nearest.find", findFreePlace},
    {"world.get", tellArea},
    {"world.get.cross", tellArea, kVisitorsToo},
    {"world.get.detail", tellTileDetail},
    {"world.get.occupied.troops", tellOccupiers},
    {"world.leave", stopWatching},
    {"world.leave.cross", stopWatching, kVisitorsToo},
    {"world.search.user", findLords},
};

void addMapRequests(Rules& rules) {
    rules.add(mapRequestRows);
    rules.add(PresenceRow{nullptr, [](Player& player, double) { erase(kWatches, player.address()); }});
    rules.add(OpeningRow{[](double) {
        eraseAll(kWatches);  // of a server that was killed
    }});
}

}  // namespace server
