// How lords command their marches: they leave, are sped up, recalled and asked about.
#include "engine/base/convert.h"
#include "marchStore.h"
#include "server/alliancewar/alliancewar.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/exploration/exploration.h"
#include "server/heroes/heroes.h"
#include "server/items/states.h"
#include "server/lord/armedSkills.h"

namespace server {

// --- leaving

Troops partOfArmy(Player& lord, double share) {
    Troops troops = soldiersAtHome(lord);
    const double all = std::max(1LL, sizeOf(troops)), wanted = std::min<double>(all * share, largestMarch(lord));
    for (auto& [unit, count] : troops) count = int(count * wanted / all);
    std::erase_if(troops, [](auto& entry) { return entry.second <= 0; });
    return troops;
}

static const char* checkLeaving(Departure& departure, const MarchKind& kind) {
    Player& lord = departure.lord;
    March& march = departure.march;
    if (march.target.kingdom != lord.kingdom() && march.method != kMissileMarch) return "march_abroad";
    if (const char* why = kind.check(departure)) return why;
    // He chose it while no enemy was there, so nobody has asked him whether his shield may end.
    if (departure.endsShield && !departure.params.getInt("ownerFlag", 1) && isShielded(lord)) return kTooLate;
    int out = 0;
    for (const March* other : marchesOf(lord.uid)) {
        out += marchRules::takesMarchSlot(other->method);
        const bool isTheSame =
            other->state == kMarchGoing && other->target == march.target && other->method == march.method && other->troops == march.troops;
        if (isTheSame && marchNow() - (other->start - other->gathers) < 1000) return "101465";  // a request that came twice
    }
    const int most = marchRules::mostMarches([&](int number) { return effect(lord, number); });
    departure.refusalFields->set("max", departure.refusalFields->getInt("max", most));
    if (marchRules::takesMarchSlot(march.method) && out >= most) return "108867";
    if (staminaOf(lord).points < march.stamina) return "137490";
    return nullptr;
}

static Departure planDeparture(Player& lord, const Dictionary& params) {
    March march;
    march.owner = lord.uid;
    march.method = MarchMethodType(params.getInt("type"));
    march.home = cityOf(lord);
    march.target = {params.getInt("serverId", lord.kingdom()), params.getInt("point")};
    const Site* site = isKingdom(march.target.kingdom) ? siteAt(march.target) : nullptr;
    if (site) {
        march.target = site->place;
        march.targetType = site->type;
        march.subject = site->subject;
    }
    return {lord, params, march, site};
}

static bool attacksCity(const March& march) { return march.method == kAttackMarch && march.targetType == kCityTile; }

static const char* checkTroops(Departure& departure) {
    constexpr int kWidensByShare = 16, kWidensByCount = 23;  // types of items
    Player& lord = departure.lord;
    March& march = departure.march;
    if (const int id = departure.params.getInt("heroId"); id > 0) {
        march.hero = fightHeroOf(lord, id);
        departure.limit.hero = id;
        const auto isVehicle = [](auto& entry) { return configRecord(entry.first)->getInt("arm_1") == 2; };
        if (attacksCity(march) && hasHeroAttackSkill(lord, id) && !std::ranges::all_of(march.troops, isVehicle)) return kOddRequest;
    }
    // It comes with every march for which it was chosen, also with one that has room without it.
    if (const int item = departure.params.getInt("itemId"); item && !departure.limit.item) {
        if (!isOneOf(configRecord(std::to_string(item))->getInt("type"), {kWidensByShare, kWidensByCount})) return kOddRequest;
        if (sizeOf(march.troops) > largestMarch(lord, march.troops, departure.limit))
            departure.price.items[departure.limit.item = item] = 1;
    }
    return checkMarch(lord, march.troops, departure.limit);
}

static bool hasWholeCounts(const Dictionary* soldiers) {
    return !soldiers || std::ranges::all_of(soldiers->allKeys(), [&](const std::string& unit) {
        return soldiers->getDouble(unit) == soldiers->getInt(unit) && soldiers->getInt(unit) >= 0;
    });
}

Dictionary* depart(Player& lord, const Dictionary& params, Id* left) {
    Departure departure = planDeparture(lord, params);
    March& march = departure.march;
    const MarchKind* kind = marchKindOf(march.method);
    const bool hasTroops = kind && kind->hasTroops && march.targetType != kDiscoveryTile;  // that one is a walk
    if (!kind || !march.home.index || !worldGrid::isIndex(march.target.index) || !hasWholeCounts(params.getDictionary("soldiers")))
        return refusal(kOddRequest);
    if (hasTroops) march.troops = troopsOf(params.getDictionary("soldiers"));
    const char* why = checkLeaving(departure, *kind);
    if (!why && hasTroops) why = checkTroops(departure);
    if (!why) why = charge(lord, departure.price);
    if (why) return merged(refusal(why), departure.refusalFields);

    addStamina(lord, -march.stamina);
    march.paid = departure.price;
    for (auto [resource, amount] : march.goods) march.paid.resources[resource] -= amount;
    if (march.hero.id) setHeroPlace(lord, march.hero.id, kHeroMarches);
    if (attacksCity(march)) march.hero.vehicleAttack = spendHeroAttackSkill(lord, march.hero.id);
    if (march.bonusLoad) spendArmedSkill(lord, loadSkillOf(march));
    Dictionary* news = staminaNews(lord);
    if (departure.endsShield) {
        endShield(lord);
        news->set("prt", 1);
    }
    if (march.way.empty()) march.way = wayOf(march, lord);
    const Id uuid = launch(march, news).uuid;
    if (!march.troops.empty()) sendOut(lord, march.troops);
    if (left) *left = uuid;

    Dictionary* reply = merged(wireOf({{"uuid", uuid}, {"gold", goldOf(lord)}}), amounts(lord));
    if (march.method == kRallyMarch) reply->setObject(describeWar(*findMarch(uuid), lord), "allianceBattleTeam");
    if (march.method == kDiscoveryMarch) setAll(*reply, "discoveryRemainCount", expeditionsLeft(lord));
    if (const int item = departure.limit.item) reply->setObject(addItem(lord, item, 0), "remain");
    return reply;
}

// --- requests

template <MarchMethodType method> static Dictionary* checkBeforeMarch(Call& call) {
    Departure departure = planDeparture(call.player, *wireOf({{"point", call.params.getInt("point")}, {"type", method}}));
    if (!worldGrid::isIndex(departure.march.target.index)) return refusal(kOddRequest);
    if (const int chosen = call.params.getInt("cityType"); chosen != departure.march.targetType)
        return refusal(chosen == kEmptyTile ? kTooLate : kTargetGone);
    // The player chose a tile without an enemy on it, and one has come since.
    const March* holder = departure.site ? holderOf(*departure.site) : nullptr;
    const int wantToFight = call.params.getInt("wantToFight", -1);
    if (holder && wantToFight == 0 && !areFriends(holder->owner, call.player.uid)) return refusal(kTooLate);
    if (const char* why = checkLeaving(departure, *marchKindOf(method))) return merged(refusal(why), departure.refusalFields);
    // Who chose an enemy was asked at his tile.
    return wireOf("needBreakShield", wantToFight != 2 && departure.endsShield && isShielded(call.player));
}

// The march that the player may command under that name. A rally on its way obeys, as a whole, everybody who marches in it.
static March* ownMarch(Call& call) {
    const March* march = findMarch(call.params.getString("uuid"));
    const March* leader = march && march->method == kRallyMarch && march->state == kMarchGoing ? findMarch(march->team) : nullptr;
    if (leader && !isGathering(*leader)) {
        March& rally = editMarch(leader->uuid);
        const bool isInIt = std::ranges::any_of(partyOf(rally), [&](const March* each) { return each->owner == call.player.uid; });
        return isInIt ? &rally : nullptr;
    }
    return march && march->owner == call.player.uid ? &editMarch(march->uuid) : nullptr;
}

// A missile to another State flies in two marches, whose times belong together.
static bool fliesInSteps(const March& march) { return march.method == kMissileMarch && march.more->has("attackInfo"); }

static Dictionary* speedUpMarch(Call& call) {
    constexpr int kSpeedUpItem = 2, kForMarches = 2;
    March* march = ownMarch(call);
    if (!march) march = joinerOf(call.player, call.params.getString("uuid"));
    if (!march || march->state == kMarchStaying || isGathering(*march) || fliesInSteps(*march)) return refusal(kNoSuchMarch);
    const int item = itemOfUuid(call.player, call.params.getString("itemUUid"));
    const Dictionary& record = *configRecord(std::to_string(item));
    const std::string para = record.getString("para");
    const auto parts = splitText(para, ";");
    if (record.getInt("type") != kSpeedUpItem || record.getInt("type2") != kForMarches || parts.size() < 3) return refusal("102198");
    if (const char* why = chargeItem(call.player, item, 1)) return refusal(why);
    happened(call.player, {Deed::usedItem, 1, item});
    hasten(*march, toInt(parts[2]) * 1000.);
    return wireOf({{"uuid", march->uuid}, {"remain", addItem(call.player, item, 0)}});
}

static Dictionary* recallMarch(Call& call) {
    March* march = ownMarch(call);
    if (!march || march->state == kMarchReturning || isOneOf(march->method, {kGiftMarch, kMissileMarch})) return refusal(kNoSuchMarch);
    Dictionary* reply = wireOf("uuid", march->uuid);
    const int item = march->method == kRallyMarch ? itemIds::kRallyRecall : itemIds::kRecallOrder;
    if (march->state == kMarchGoing && !isGathering(*march)) {
        if (const char* why = chargeItem(call.player, item, 1)) return refusal(why);
        happened(call.player, {Deed::usedItem, 1, item});
    }
    reply->setObject(addItem(call.player, item, 0), "remain");  // also when the march has just arrived, which takes none
    tellCalledOff(*march, call.player);
    // It costs only whoever recalls it.
    if (march->owner == call.player.uid) turnHome(*march, Turn::recalled);
    else turnRound(*march);
    return reply;
}

// His, and those on their way to a rally of his, which he may speed up.
static Array* ownMarches(Player& lord) {
    Array* list = Array::create();
    for (const March* march : marchesOf(lord.uid))
        if (march->target.kingdom == lord.kingdom()) list->addObject(toWire(*march, lord.uid));
    for (const March* march : movingMarches(lord.kingdom()))
        if (march->owner != lord.uid && joinerOf(lord, march->uuid)) list->addObject(toWire(*march, lord.uid));
    return list;
}

static Array* soldierCounts(Player& lord) {
    Troops home = soldiersAtHome(lord), away = soldiersAway(lord);
    Array* list = Array::create();
    for (auto& [id, record] : *configGroup("arms")) {
        const std::string unit(id.view());
        if (static_cast<Dictionary*>(record)->getInt("buildId") != kTrapWorks)
            list->addObject(wireOf({{"id", unit}, {"free", home[unit]}, {"march", away[unit]}}));
    }
    return list;
}

static Dictionary* tellOwnMarches(Call& call) {
    return merged(wireOf({{"m", ownMarches(call.player)}, {"army", soldierCounts(call.player)}, {"enemy", warningsOf(call.player)}}),
                  staminaNews(call.player));
}

static Dictionary* tellCounts(Call& call) {
    const Id uuid = call.params.getString("uuid");
    const March* march = findMarch(uuid);
    return wireOf({{"uuid", uuid},
                   {"isOut", march && march->owner == call.player.uid},
                   {"soldiers", soldierCounts(call.player)},
                   {"gold", goldOf(call.player)}});
}

static Dictionary* tellMarchInDetail(Call& call) {
    const Id uuid = call.params.getString("uuid");
    const March* march = findMarch(uuid);
    const bool maySee = march && (areFriends(march->owner, call.player.uid) ||
                                  (march->owner.empty() && !march->warned.empty() && areFriends(*march->warned.begin(), call.player.uid)));
    if (!maySee) return merged(refusal(kNoSuchMarch), wireOf("uuid", uuid));
    Dictionary* detail = merged(detailOf(*march),
                                wireOf({{"targetPointIndex", march->target.index},
                                        {"marchState", march->state},
                                        {"targetType", march->targetType},
                                        {"marchType", march->method},
                                        {"startStamp", march->start},
                                        {"endStamp", march->end},
                                        {"ownerUid", march->owner}}));
    if (march->state == kMarchStaying && march->stay.speed > 0)  // what it gathers, from when on, and at most
        setAll(*detail, {{"actionSpeed", march->stay.speed}, {"territoryStartTime", march->stay.since}, {"actionMax", march->stay.load}});
    return detail;
}

static void fillWorldInit(Player& lord, double, Dictionary& init) {
    Dictionary* world = merged(copyOf(lord.section("world")), staminaNews(lord));
    setAll(*world, {{"m", ownMarches(lord)}, {"enemy", warningsOf(lord)}, {"maxstamina", kMostStamina}});
    init.setObject(world, "world");
    Dictionary* user = copyOf(*init.getDictionary("user"));
    user->set("serverMax", int(std::size(kingdoms)));
    init.setObject(user, "user");
}

constexpr HandlerRow marchRequestRows[] = {
    {"common.res.syn", tellCounts},
    {"world.christmas.march.check", checkBeforeMarch<kFestiveMarch>},
    {"world.get.march", tellMarchInDetail},
    {"world.march", [](Call& call) { return depart(call.player, call.params); }},
    {"world.march.check", checkBeforeMarch<kAttackMarch>},
    {"world.march.retreat", recallMarch},
    {"world.march.spd", speedUpMarch},
    {"world.user.march", tellOwnMarches},
};

void addMarchRequests(Rules& rules) {
    rules.add(marchRequestRows);
    rules.add(InitRow{fillWorldInit});
}

}  // namespace server
