// What members ask of their alliance's buildings: to see them, to give for them, to place and to give them up.
#include "server/allianceservices/allianceservices.h"
#include "server/stock.h"
#include "territoryStore.h"
#include <cmath>

namespace server::territories {

constexpr const char* kRankTooLow = "115286";

const char* whyNoOfficer(Player& lord, const std::string& id) {
    return !allianceOf(lord) ? kNoAlliance : allianceRankOf(lord) < recordOf(id).getInt("rank", kOfficerRank) ? kRankTooLow : nullptr;
}

Array* stockOf(const Id& alliance) {
    return Array::create({wireOf({{"itemId", itemIds::kBuildingStone}, {"count", territoryOf(alliance).stones}})});
}

static Dictionary* listBuildings(const Alliance& alliance) {
    Array *buildings = Array::create(), *given = Array::create();
    for (const std::string& id : buildingIds()) {
        const Building* building = buildingOf(alliance.uid, id);
        if (!building) continue;
        for (auto [item, count] : building->given)
            given->addObject(wireOf({{"towerId", id},
                                     {"itemId", std::to_string(item)},
                                     {"count", count},
                                     {"level", building->isUnlocked ? building->level + 1 : 1},
                                     {"allianceId", alliance.uid}}));
        if (!building->isUnlocked) continue;
        Dictionary* entry = wireOf({{"uid", Key(alliance.uid, id).text()},
                                    {"tItemId", id},
                                    {"type", recordOf(id).getInt("type")},
                                    {"stat", building->stage},
                                    {"level", building->level},
                                    {"curDef", int(defenceAt(defenceOf(*building, id), turnTime()))},
                                    {"pointId", building->place.index},
                                    {"cdTime", std::ceil(building->rests)},
                                    {"allianceAbbr", alliance.tag},
                                    {"allianceName", alliance.name},
                                    {"effectStatus", int(building->stage == kTornDown)}});
        if (!building->name.empty()) entry->set("name", building->name);
        buildings->addObject(entry);
    }
    return wireOf(
        {{"territory", buildings}, {"allianceItems", given}, {"warehouseItemList", stockOf(alliance.uid)}, {"power", powerOf(alliance)}});
}

static Dictionary* tellTerritory(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    review(alliance->uid);
    return listBuildings(*alliance);
}

static const Site* buildingAt(Call& call, const char* key = "point") {
    const Site* site = siteAt({call.player.kingdom(), call.params.getInt(key)});
    return site && isBuilding(*site) ? site : nullptr;
}

static Dictionary* tellBuildingDetail(Call& call) {
    const Site* site = buildingAt(call);
    if (!site) return refusal(kNoBuilding);
    const Key key(site->subject);
    const Building& building = *buildingOf(key.alliance, key.id);
    Dictionary* reply = describeState(*site);
    setAll(*reply,
           {{"point", site->place.index},
            {"allianceId", key.alliance},
            {"maxSoldier", garrisonOf(*site)},
            {"alreadySoldier", soldiersAt(*site)},
            {"plunderIntervalTime", kPlunderSeconds},
            {"plunderArmyNumLimit", kPlunderers}});
    if (isPlundered(*site)) setAll(*reply, "plunderRefreshTime", (building.since + kPlunderSeconds) * 1000);
    if (!building.name.empty()) reply->set("name", building.name);
    Array* army = Array::create();
    const bool isFriend = holderOf(*site) && areFriends(holderOf(*site)->owner, call.player.uid);
    for (const March* march : marchesAt(*site)) {
        Dictionary* row = detailOf(*march);
        setAll(*row,
               {{"allianceId", allianceIdOf(*lookAt(march->owner))}, {"arrivalTime", march->stay.since}, {"startTime", march->start}});
        if (!isFriend)
            for (const char* name : {"soldiers", "heroId", "heroLevel", "power", "totalTroops"}) row->removeObjectForKey(name);
        army->addObject(row);
    }
    reply->setObject(army, "army");
    return reply;
}

static Dictionary* answerGift(Player& lord, const Alliance& alliance) {
    review(alliance.uid);
    tellEffects(alliance.uid);  // who has the list open asks for it anew
    return merged(listBuildings(alliance), wireOf("itemLeftCnt", itemCount(lord, itemIds::kBuildingStone)));
}

static Dictionary* giveToStock(Call& call) {
    const Dictionary& stones = *configRecord("26001");  // what a piece earns
    const Alliance* alliance = allianceOf(call.player);
    const int count = call.params.getInt("count");
    if (!alliance) return refusal(kNoAlliance);
    if (call.params.getInt("itemId") != itemIds::kBuildingStone || count <= 0) return refusal(kOddRequest);
    if (count > kMostStones - territoryOf(alliance->uid).stones) return refusal("115450");
    if (const char* why = chargeItem(call.player, itemIds::kBuildingStone, count)) return refusal(why);
    edit(kTerritories, alliance->uid).stones += count;
    addContribution(call.player, *alliance, count * stones.getInt("schedule"), count * stones.getInt("contribution"));
    return merged(
        answerGift(call.player, *alliance),
        wireOf(
            {{"accPoint", contributionOf(call.player)}, {"point", contributionOf(call.player)}, {"alliancepoint", pointsOf(*alliance)}}));
}

static Dictionary* giveToBuilding(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    const std::string id = call.params.getString("towerId");
    const int count = call.params.getInt("count"), item = call.params.getInt("itemId");
    if (!alliance) return refusal(kNoAlliance);
    if (!configGroup("territory")->has(id) || item != itemIds::kBuildingStone || count <= 0) return refusal(kOddRequest);
    if (const char* why = whyNoOfficer(call.player, id)) return refusal(why);
    const Building* building = buildingOf(alliance->uid, id);
    const int level = building && building->isUnlocked ? building->goal + 1 : 1;
    if (building && building->isUnlocked && (!building->place.index || level > territoryRules::highestLevel(recordOf(id))))
        return refusal(kOddRequest);
    int missing = 0;
    for (const Need& need : needsOf(recordOf(id), level))
        if (need.kind == Need::kItem && need.what == item) missing += int(need.amount);
    if (building && building->given.contains(item)) missing -= building->given.at(item);
    if (count > missing) return refusal("territory_enough");
    if (count > territoryOf(alliance->uid).stones) return refusal("115461");
    Territory& territory = edit(kTerritories, alliance->uid);
    territory.stones -= count;
    territory.buildings[id].given[item] += count;
    territory.buildings[id].spent += count;
    return answerGift(call.player, *alliance);
}

static Dictionary* placeBuilding(Call& call) {
    const Key key(call.params.getString("uid"));
    const Alliance* alliance = allianceOf(call.player);
    const Place place{call.player.kingdom(), call.params.getInt("point")};
    Dictionary* reply = wireOf("point", place.index);
    if (!alliance || alliance->uid != key.alliance || !configGroup("territory")->has(key.id)) return merged(refusal(kNoBuilding), reply);
    if (const char* why = whyNoOfficer(call.player, key.id)) return merged(refusal(why), reply);
    const Building* building = buildingOf(key.alliance, key.id);
    if (!building || !building->isUnlocked || building->place.index) return merged(refusal(kNoBuilding), reply);
    if (building->rests > call.now) return merged(refusal("115448"), reply);
    if (place.kingdom != alliance->kingdom) return merged(refusal("territory_abroad"), reply);
    if (!isOpenGround(place, isMain(recordOf(key.id)) ? 3 : 2)) return merged(refusal("march_place_taken"), reply);
    Price price;
    constexpr int resources[] = {Reward::kWood, Reward::kFood, Reward::kIron, Reward::kStone};
    for (const Need& need : placingPrice(recordOf(key.id))) price.resources[resources[need.what]] = need.amount;
    if (const char* why = charge(call.player, price)) return merged(refusal(why), reply);
    putBuilding(key, place);
    tell(watchersOf(place),
         "push.territory.create",
         wireOf({{"tid", place.index}, {"serverId", place.kingdom}, {"type", recordOf(key.id).getInt("type")}}));
    logAllianceEvent(alliance->uid, kTerritoryPlaced, {call.player.name(), recordOf(key.id).getString("type"), key.id});
    tellEffects(alliance->uid);
    return merged(merged(reply, amounts(call.player)), wireOf("remainGold", goldOf(call.player)));
}

static Dictionary* giveUpBuilding(Call& call) {
    const Site* site = buildingAt(call);
    Dictionary* reply = wireOf("pointId", call.params.getInt("point"));
    if (!site || !areOwners(*site, call.player.uid)) return merged(refusal(kNoBuilding), reply);
    const Key key(site->subject);
    if (const char* why = whyNoOfficer(call.player, key.id)) return merged(refusal(why), reply);
    const Building& building = *buildingOf(key.alliance, key.id);
    if (building.stage == kTornDown) return merged(refusal("territory_contested"), reply);
    const int back = int(building.spent * recordOf(key.id).getDouble("recycle"));
    clearAway(*site);
    edit(kTerritories, key.alliance).stones += back;  // also above the limit for gifts
    logAllianceEvent(key.alliance, kTerritoryGivenUp, {call.player.name(), recordOf(key.id).getString("type"), key.id});
    return reply;
}

static Dictionary* renameBuildings(Call& call) {
    constexpr std::pair<const char*, const char*> keys[] = {
        {"nameOne", "uidOne"},
        {"nameTwo", "uidTwo"},
        {"nameThree", "uidThree"},
        {"nameFour", "uidFour"},
        {"nameFive", "uidFive"},
    };
    constexpr size_t kLongest = 30;
    const Alliance* alliance = allianceOf(call.player);
    if (const char* why = whyNoOfficer(call.player, kMain)) return refusal(why);
    std::vector<std::pair<Key, std::string>> renamed;
    for (auto [nameKey, uidKey] : keys) {
        const std::string name = call.params.getString(nameKey), uid = call.params.getString(uidKey);
        if (uid.empty() || name.empty()) continue;
        const Key key(uid);
        if (key.alliance != alliance->uid || !configGroup("territory")->has(key.id) || name.size() > kLongest) return refusal(kNoBuilding);
        renamed.push_back({key, name});
    }
    for (auto& [key, name] : renamed) {
        Building& building = change(key);
        building.name = name;
        if (building.place.index) tellTileChanged(building.place);
    }
    tellAllianceChanged(*alliance);
    return Dictionary::create();
}

constexpr HandlerRow territoryRequests[] = {
    {"al.item.donate", giveToStock},
    {"al.territoryname.set", renameBuildings},
    {"territory.cancel", giveUpBuilding},
    {"territory.check", tellTerritory},
    {"territory.create", placeBuilding},
    {"territory.detail", tellBuildingDetail},
    {"territory.fort.cancel", giveUpBuilding},
    {"territory.tower.item.add", giveToBuilding},
};

void addTerritoryRequests(Rules& rules) { rules.add(territoryRequests); }

}  // namespace server::territories
