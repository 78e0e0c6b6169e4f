// What an alliance gets from its land: fields in its station's range, and mines. Mines come only from the driver, finished.
#include "records/core/effectIds.h"
#include "server/items/states.h"
#include "server/rewards.h"
#include "territory.h"
#include "territoryStore.h"
#include <cmath>

namespace server::territories {

// --- fields

constexpr int kTilePrice = 20;
constexpr int kinds[] = {Reward::kFood, Reward::kWood, Reward::kIron, Reward::kStone};  // as clients number them here

bool isOwnField(const Site* site, const Id& alliance) {
    return site && site->type == kResourceTile && site->more && site->more->getString("af_al") == alliance;
}

static int countFields(const Id& alliance, int resource) {
    return int(std::ranges::count_if(territoryOf(alliance).tiles, [&](Place place) {
        const Site* site = siteAt(place);
        return isOwnField(site, alliance) && toInt(site->subject) == resource;
    }));
}

static int mainLevelOf(const Id& alliance) { return buildingOf(alliance, kMain) ? buildingOf(alliance, kMain)->level : 0; }

static Dictionary* tellFields(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    Array* list = Array::create();
    for (int i = 0; i < int(std::size(kinds)); ++i)
        list->addObject(wireOf({{"type", i},
                                {"level", mainLevelOf(alliance->uid) + 1},
                                {"buildNum", countFields(alliance->uid, kinds[i])},
                                {"buildNumLimit", mainLevelOf(alliance->uid)},
                                {"costStone", kTilePrice}}));
    return wireOf({{"alliacneResourceInfo", list}, {"warehouseItemList", stockOf(alliance->uid)}});
}

static Dictionary* placeField(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    const Place place{call.player.kingdom(), call.params.getInt("point")};
    const int kind = call.params.getInt("buildType", -1);
    Dictionary* reply = wireOf("point", place.index);
    if (!alliance || kind < 0 || kind >= int(std::size(kinds))) return merged(refusal(alliance ? kOddRequest : kNoAlliance), reply);
    if (const char* why = whyNoOfficer(call.player, kStation)) return merged(refusal(why), reply);
    const Building* station = buildingOf(alliance->uid, kStation);
    if (!station || station->level < 1 || station->stage == kTornDown) return merged(refusal("115481"), reply);
    if (!covers(*station, kStation, place) || !isFree(place, 1)) return merged(refusal("march_place_taken"), reply);
    if (countFields(alliance->uid, kinds[kind]) >= mainLevelOf(alliance->uid)) return merged(refusal("115478"), reply);
    if (territoryOf(alliance->uid).stones < kTilePrice) return merged(refusal("115479"), reply);
    Territory& territory = edit(kTerritories, alliance->uid);
    territory.stones -= kTilePrice;
    std::erase_if(territory.tiles, [&](Place old) { return !isOwnField(siteAt(old), alliance->uid); });
    territory.tiles.push_back(place);
    Site field = makeField(place, kinds[kind], mainLevelOf(alliance->uid) + 1);
    field.more = wireOf({{"af_al", alliance->uid}, {"al_pt", field.end}});
    putSite(field);
    tell(watchersOf(place),
         "push.create.alliance.resource.point",
         wireOf({{"point", place.index}, {"serverId", place.kingdom}, {"type", kResourceTile}, {"resType", kinds[kind]}}));
    return reply;
}

// --- mines

static double mineSpeed(Player& lord, const Site& mine) {
    return fieldSpeed(makeField(mine.place, toInt(mine.more->getString("resource")), 3)) *
           std::max(0.01, 1 + (effect(lord, effectIds::kGathering) + territoryGathering(lord, mine.place)) / 100);
}

static long long minedBy(const March& march) {
    return std::min(march.stay.load, (long long)((turnTime() - march.stay.since / 1000) * march.stay.speed + 1e-6));
}

static long long leftInMine(const Site& mine) {
    long long left = mine.stock.begin()->second;
    for (const March* march : marchesAt(mine)) left -= minedBy(*march);
    return left;
}

static void describeMine(const Site& mine, Dictionary& tile) {
    const Alliance* alliance = findAlliance(mine.subject);
    if (!alliance) return;
    for (const char* name : {"o", "ai", "asn", "afn", "aic"}) tile.removeObjectForKey(name);
    double speed = 0;
    for (const March* march : marchesAt(mine)) speed += march->stay.speed;
    setAll(tile,
           {{"taid", alliance->uid},
            {"tname", alliance->name},
            {"tabbr", alliance->tag},
            {"ticon", alliance->flag},
            {"truid", mine.subject},
            {"trstat", mine.marches.empty() ? kUnguarded : kTornDown},
            {"tres", mine.more->getInt("resource")},
            {"trstime", std::floor(turnTime())},
            {"tq", leftInMine(mine)},
            {"trdef", 1},
            {"trdefmax", 1}});
    tile.set("trspd", speed / 1000);
}

static const char* checkMine(Departure& departure) {
    if (departure.site->subject != allianceIdOf(departure.lord)) return "135010";
    for (const March* march : marchesAt(*departure.site))
        if (march->owner == departure.lord.uid) return "march_held_by_friend";
    return nullptr;
}

constexpr int kMineInReports = -1;  // in place of a field's level

static void arriveAtMine(March& march, Site& mine) {
    const int resource = mine.more->getInt("resource");
    if (mine.subject != allianceIdOf(lord(march.owner)) || leftInMine(mine) <= 0) return turnRound(march);
    const double load = loadOf(march) / weightOf(resource);
    march.stay = {.speed = mineSpeed(lord(march.owner), mine), .load = std::clamp((long long)load, 1LL, leftInMine(mine))};
    march.goods.clear();
    march.gathering = March::kGathered;
    march.fieldLevel = kMineInReports;
    if (!march.more) march.more = Dictionary::create();
    setAll(*march.more, {{"territoryStat", int(kTornDown)}, {"territoryStartTime", marchNow()}});  // at work, for clients
    stayAt(march, mine);
    planStay(march, std::ceil(march.stay.since + double(march.stay.load) / march.stay.speed * 1000));
    tellTileChanged(mine.place);
}

static void leaveMine(March& march, Site& mine) {
    forgetStage(march);
    const int resource = mine.more->getInt("resource");
    const long long taken = march.goods[resource] = std::min(minedBy(march), mine.stock.begin()->second);
    if ((mine.stock.begin()->second -= taken) <= 0 && mine.marches.empty()) removeSite(mine.place);
    tellTileChanged(march.target);
}

static Dictionary* giveUpMine(Call& call) {
    const Site* mine = siteAt({call.player.kingdom(), call.params.getInt("point")});
    Dictionary* reply = wireOf("point", call.params.getInt("point"));
    if (!mine || mine->type != kTerritoryMineTile || mine->subject != allianceIdOf(call.player)) return merged(refusal(kNoBuilding), reply);
    if (const char* why = whyNoOfficer(call.player, kStation)) return merged(refusal(why), reply);
    const Place place = mine->place;
    logAllianceEvent(
        mine->subject, kTerritoryGivenUp, {call.player.name(), std::to_string(kTerritoryMineTile), mine->more->getString("resource")});
    recallFrom(*mine);
    removeSite(place);
    tellTileChanged(place);
    return reply;
}

constexpr HandlerRow fieldRequests[] = {
    {"alliance.build.resource", placeField},
    {"get.alliance.resource.stat", tellFields},
    {"territory.resource.cancel", giveUpMine},
    {"territory.resource.create", [](Call&) { return refusal("115286"); }},  // nobody may: mines are found, not built
};

void addFieldRules(Rules& rules) {
    addTileKind({kTerritoryMineTile, describeMine, checkMine, arriveAtMine, nullptr, nullptr, leaveMine});
    rules.add(fieldRequests);
}

}  // namespace server::territories
