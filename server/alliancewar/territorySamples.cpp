// What a sample city knows of territories, and the driver's words for them.
#include "records/troops/soldierIds.h"
#include "server/city/city.h"
#include "server/items/items.h"
#include "server/items/states.h"
#include "server/troops/army.h"
#include "territoryStore.h"

namespace server::territories {

constexpr long long kMineHolds = 2'000'000;

static void giveTerritorySample(Player& player, int level, double) {
    constexpr int kFromLevel = 6, kStones = 300;
    const Alliance* own = allianceOf(player);
    if (level < kFromLevel || !own || player.isNeighbour() || own->leader() != player.uid) return;
    edit(kTerritories, own->uid).stones = kStones;
    change({own->uid, kMain}).isUnlocked = true;
    addItem(player, itemIds::kBuildingStone, 50);

    const Place city = cityOf(player);
    for (const Alliance* rival : alliancesOf(player.kingdom())) {
        if (rival == own || !city.index || rival->members.size() < 10 || read(kTerritories, rival->uid)) continue;
        int away = 24;
        for (const char* id : {kMain, "6002", kStation}) {
            Place place = city;
            for (; away < 120; away += 3) {
                place.index = nearestFree({city.kingdom, worldGrid::indexOf({std::max(4, city.tile().x - away), city.tile().y})}, 3);
                if (place.index && isOpenGround(place, 3)) break;
            }
            if (!place.index) return;
            Building& building = change({rival->uid, id});
            building.isUnlocked = true;
            putBuilding({rival->uid, id}, place);
            building.goal = building.level = id == std::string(kMain) ? 2 : 1;
            building.points = mostOf(building, id);
            building.stage = kUnguarded;
            if (id != std::string(kMain)) continue;
            Player& guard = lord(rival->members[1].uid);
            if (soldiersAtHome(guard)[soldierIds::kRecruit] < 800) addUnits(guard, soldierIds::kRecruit, 800);
            Id uuid;
            depart(guard, *wireOf({{"point", place.index}, {"soldiers", wireOf(soldierIds::kRecruit, 800)}}), &uuid);
            if (!uuid.empty()) hasten(editMarch(uuid), 1e9);
        }
        return;
    }
}

static const char* attackBuilding(Order& order, const Alliance& alliance) {
    const Building* building = buildingOf(alliance.uid, order.word(1));
    if (!building || !building->place.index) return "it isn't on the map";
    for (const Player* each : lookAtAll(order.player.kingdom())) {
        if (areFriends(each->uid, order.player.uid) || !cityOf(*each).index || !marchesOf(each->uid).empty()) continue;
        Player& enemy = lord(each->uid);
        const int soldiers = std::max(1, order.number(2, 2000));
        addUnits(enemy, soldierIds::kRecruit, soldiers);
        endShield(enemy);
        March march{.owner = enemy.uid, .home = cityOf(enemy), .target = building->place, .way = {2000}};
        march.targetType = siteAt(march.target)->type;
        march.subject = siteAt(march.target)->subject;
        march.troops = {{soldierIds::kRecruit, soldiers}};
        order.answer = launch(march).uuid;
        sendOut(enemy, march.troops);
        return nullptr;
    }
    return "there is no enemy";
}

static const char* placeMine(Order& order, const Alliance& alliance) {
    const int resource = order.number(1);
    const Place place{order.player.kingdom(), nearestFree(cityOf(order.player), 2, 3)};
    if (resource < 0 || resource > 3 || !place.index) return "no such resource, or no room";
    Site mine{place, kTerritoryMineTile, alliance.uid};
    mine.stock[resource] = kMineHolds;
    mine.more = wireOf("resource", resource);
    putSite(mine);
    tellTileChanged(place);
    order.answer = fmt::format("{} {}", place.tile().x, place.tile().y);
    return nullptr;
}

static const char* setBuilding(Order& order) {
    const Alliance* alliance = allianceOf(order.player);
    if (!alliance) return "in no alliance";
    if (order.word(0) == "stones") {
        edit(kTerritories, alliance->uid).stones = std::clamp(order.number(1), 0, kMostStones);
        return nullptr;
    }
    if (order.word(0) == "unlock") {
        change({alliance->uid, order.word(1)}).isUnlocked = true;
        return nullptr;
    }
    if (order.word(0) == "attack") return attackBuilding(order, *alliance);
    if (order.word(0) == "mine") return placeMine(order, *alliance);
    const std::string id = order.word(0);
    const int stage = order.number(1, kUnguarded), level = order.number(2, stage == kHalted || stage == kBuilding ? 0 : 1);
    if (!configGroup("territory")->has(id) || stage < kBuilding || stage > kTornDown) return "there is no such building, or stage";
    const Key key(alliance->uid, id);
    change(key).isUnlocked = true;
    if (!change(key).place.index) {
        Place place = cityOf(order.player);
        for (int away = 4; away < 200; away += 2) {
            place.index = nearestFree({place.kingdom, cityOf(order.player).index}, 3, away);
            if (place.index && isOpenGround(place, 3)) break;
        }
        if (!place.index) return "no room";
        putBuilding(key, place);
        tellTileChanged(place);
    }
    Building& building = change(key);
    building.level = std::clamp(level, 0, territoryRules::highestLevel(recordOf(id)));
    building.goal = std::max(1, building.level + (stage <= kHalted && building.level < territoryRules::highestLevel(recordOf(id))));
    building.points = isWhole(stage) ? mostOf(building, id) : stage <= kHalted && building.level == 0 ? 1 : mostOf(building, id) / 2.;
    building.stage = kDamaged;
    building.since = turnTime();
    followChange(*siteAt(building.place));
    tellEffects(alliance->uid);
    order.answer = fmt::format("{} {}", building.place.tile().x, building.place.tile().y);
    return nullptr;
}

void addTerritorySamples(Rules& rules) {
    rules.add(SampleRow{giveTerritorySample});
    rules.add(
        WordRow{"territory",
                "ID STAGE [LEVEL] | attack ID SOLDIERS | unlock ID | mine RESOURCE | stones N: the alliance's building beside the city",
                setBuilding});
}

}  // namespace server::territories
