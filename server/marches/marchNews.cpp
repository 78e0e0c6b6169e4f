// What clients are told of marches, and who hears of them.
#include "marchStore.h"
#include "server/alliancewar/territory.h"
#include "server/items/states.h"
#include "server/lord/commander.h"

namespace server {

static int fromIndex(const March& march) {
    return march.state == kMarchReturning ? march.turnedAt : march.from.index ? march.from.index : march.home.index;
}
static int toIndex(const March& march) { return march.state == kMarchReturning ? march.home.index : march.target.index; }

static long long firstDigitOf(long long count) {
    long long unit = 1;
    while (count / unit >= 10) unit *= 10;
    return count / unit * unit;
}

// By class, for the figures on the map.
static Array* armyOf(const March& march, bool isExact) {
    std::map<int, std::pair<long long, long long>> classes;  // all, and the fallen
    const auto classOf = [](const std::string& unit) { return std::clamp(configRecord(unit)->getInt("arm_1"), 1, 4); };
    for (auto& [unit, count] : march.troops) classes[classOf(unit)].first += count;
    for (auto& [unit, count] : march.fallen) {
        classes[classOf(unit)].first += count;
        classes[classOf(unit)].second += count;
    }
    Array* army = Array::create();
    for (auto& [soldierClass, counts] : classes) {
        const long long total = isExact ? counts.first : firstDigitOf(counts.first);
        if (total > 0)
            army->addObject(wireOf({{"armId", soldierClass - 1}, {"total", total}, {"dead", counts.second * total / counts.first}}));
    }
    return army;
}

Array* soldierList(const Troops& troops) {
    Array* list = Array::create();
    for (auto& [unit, count] : troops) list->addObject(wireOf({{"armyId", unit}, {"count", count}}));
    return list;
}

// A missile that flies to another State does so in two steps. Its lord has a row of one: that in the State where he is.
static bool isOtherStep(const March& march) {
    const Player* owner = march.more && march.more->has("attackInfo") ? lookAt(march.owner) : nullptr;
    return owner && owner->kingdom() != march.target.kingdom;
}

static MarchOwner relationTo(const March& march, const Id& address) {
    if (march.owner == address) return isOtherStep(march) ? kForeignMarch : kOwnMarch;
    return areAllies(march.owner, address) ? kAlliedMarch : kForeignMarch;
}

Dictionary* toWire(const March& march, const Id& address) {
    const MarchOwner relation = relationTo(march, address);
    Dictionary* wire = wireOf({{"uuid", march.uuid},
                               {"ouid", march.owner},
                               {"oType", relation},
                               {"mType", march.method},
                               {"tType", march.targetType},
                               {"sType", march.state},
                               {"sp", fromIndex(march)},
                               {"dp", toIndex(march)},
                               {"st", march.start},
                               {"et", march.end},
                               {"mt", march.end - march.start},
                               {"serverId", march.target.kingdom},
                               {"army", armyOf(march, relation != kForeignMarch)},
                               {"heroId", march.hero.id},
                               {"hasLeader", int(march.hero.id != 0)}});
    if (const Player* owner = lookAt(march.owner)) {
        const Dictionary& user = owner->section("user");
        setAll(*wire,
               {{"o", owner->name()},
                {"asn", allianceTagOf(*owner)},
                {"officer", user.getString("officer")},
                {"countryFlag", user.getString("countryflag", "UN")}});
        if (const int skin = stateOfKind(*owner, kSkinKind)) wire->set("sid", skin);
    }
    if (march.pieces.size() > 1) {
        Array* pieces = Array::create();
        for (int piece : march.pieces) pieces->addObject(wireOf("mt", piece));
        wire->setObject(pieces, "mt2");
    }
    if (isOneOf(march.targetType, {kTerritoryTile, kAllianceResourceTile})) wire->set("tali", allianceOfBuilding(march.subject));
    else if (const Player* target = march.warned.empty() ? nullptr : lookAt(*march.warned.begin()))
        wire->set("tali", allianceIdOf(*target));
    if (!march.team.empty()) wire->set("team", march.team);
    if (const March* leader = march.team.empty() ? nullptr : findMarch(march.team);
        leader && isGathering(*leader) && (leader == &march || march.state == kMarchStaying))
        setAll(*wire, {{"sType", kMarchStaying}, {"tct", leader->start - leader->gathers}, {"st", leader->start}, {"et", leader->end}});
    const March::Stay& stay = march.stay;
    if (march.state == kMarchStaying && stay.load > 0 && relation == kOwnMarch)
        setAll(*wire,
               {{"q", stay.load},
                {"spd", stay.speed},
                {"sdt", stay.since},
                {"collected", stay.collected},
                {"changeCollectSpdTime", stay.changed}});
    else if (march.state == kMarchStaying && stay.until > 0)
        setAll(*wire, {{"exploreSt", stay.since}, {"exploreTime", stay.until - stay.since}});
    return merged(wire, march.more);
}

Dictionary* detailOf(const March& march) {
    Dictionary* member = wireOf(
        {{"uuid", march.uuid}, {"uid", march.owner}, {"soldiers", soldierList(march.troops)}, {"totalTroops", sizeOf(march.troops)}});
    if (const Player* owner = lookAt(march.owner))
        setAll(*member,
               {{"name", owner->name()},
                {"pic", owner->section("user").getString("pic")},
                {"picVer", owner->section("user").getInt("picVer")},
                {"power", totalPowerOf(*owner)}});
    if (march.hero.id) setAll(*member, {{"heroId", std::to_string(march.hero.id)}, {"heroLevel", march.hero.level}});
    return member;
}

static bool passesNear(const March& march, Place centre) {
    if (centre.kingdom != march.target.kingdom) return false;
    const Tile a = worldGrid::tileOf(fromIndex(march)), b = worldGrid::tileOf(toIndex(march)), middle = centre.tile();
    double enter = march.state == kMarchStaying ? 1 : 0, leave = 1;
    for (const auto axis : {&Tile::x, &Tile::y}) {
        const double start = a.*axis - middle.*axis, way = b.*axis - a.*axis, reach = kSightReach + 1;
        if (way == 0 && std::abs(start) > reach) return false;
        if (way == 0) continue;
        enter = std::max(enter, std::min((-reach - start) / way, (reach - start) / way));
        leave = std::min(leave, std::max((-reach - start) / way, (reach - start) / way));
    }
    return enter <= leave;
}

Array* marchesAround(Place centre, const std::vector<const Site*>& sites, const Id& address, std::set<Id>& told) {
    std::vector<const March*> near = movingMarches(centre.kingdom);
    std::erase_if(near, [&](const March* march) { return !passesNear(*march, centre); });
    for (const Site* site : sites)
        for (const March* march : marchesAt(*site)) near.push_back(march);
    Array* list = Array::create();
    for (const March* march : near) {
        list->addObject(toWire(*march, address));
        told.insert(march->uuid);
    }
    return list;
}

// The owner, those it comes for, and whoever has it on his map. One who sees its way for the first time hears of the whole march.
void tellOfMarch(const March& march, const char* push, const Dictionary* news, const Dictionary* spoils) {
    std::set<Id> hearers = march.warned;
    hearers.insert(march.owner);
    if (const March* leader = findMarch(march.team)) hearers.insert(leader->owner);
    const bool isWhole = std::string_view(push) == "push.world.march";
    for (const Id& address : idsOf(kWatches)) {
        const Watch& watch = *read(kWatches, address);
        if (watch.marches.contains(march.uuid)) {
            hearers.insert(address);
        } else if (passesNear(march, watch.centre)) {
            edit(kWatches, address).marches.insert(march.uuid);
            if (isWhole) hearers.insert(address);
            else if (!hearers.contains(address)) tell(address, "push.world.march.add", toWire(march, address));
        }
    }
    for (const Id& address : hearers)
        if (isOnline(address)) tell(address, push, merged(merged(toWire(march, address), news), address == march.owner ? spoils : nullptr));
}

}  // namespace server
