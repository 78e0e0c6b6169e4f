// Where cities stand: their first place, moves within a kingdom and to another, rebuilding. And the places that a lord has marked.
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "records/core/textLimits.h"
#include "server/alliance/alliance.h"
#include "server/allianceevents/allianceevents.h"
#include "server/alliancewar/territory.h"
#include "server/city/city.h"
#include "server/city/defence.h"
#include "server/deeds.h"
#include "server/exploration/prison.h"
#include "server/items/states.h"
#include "server/lord/profiles.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/neighbours.h"
#include "server/net/address.h"
#include "server/troops/units.h"
#include <random>

namespace server {
using namespace itemIds;

namespace {

constexpr const char *kPlaceTaken = "march_place_taken", *kMarchesOut = "108744";
constexpr Kind<bool> kOpenVisits{"visits"};  // by kingdom

const char* whyNotInCentre(Player& lord, Place place) {
    return isYoung(lord) && worldGrid::isBarredToNewcomers(place.tile(), switchOf("resKey")) ? "108878" : nullptr;
}

const char* whyNotThere(Player& lord, Place place) {
    const Place city = cityOf(lord);
    if (place == city || !isFree(place, 2, place.kingdom == city.kingdom ? city.index : 0)) return kPlaceTaken;
    return whyNotInCentre(lord, place);
}

bool hasMarchesOut(Player& lord) {
    return std::ranges::any_of(marchesOf(lord.uid),
                               [](const March* march) { return !isOneOf(march->method, {kMissileMarch, kGiftMarch}); });
}

bool isUnderAttack(Player& lord) {
    return std::ranges::any_of(movingMarches(lord.kingdom()), [&](const March* march) {
        return march->state == kMarchGoing && march->target == cityOf(lord) && isOneOf(march->method, {kAttackMarch, kRallyMarch});
    });
}

Place randomPlace(Player& lord) {
    std::minstd_rand dice(std::random_device{}());
    for (;;)
        if (const Place place{lord.kingdom(), 1 + int(dice() % worldGrid::kTileCount)};
            !worldGrid::isInCentre(place.tile()) && !whyNotThere(lord, place))
            return place;
}

void moveCity(Player& lord, Place to) {
    const Place from = cityOf(lord);
    for (const March* march : marchesOf(lord.uid))
        if (march->method == kGiftMarch) endMarch(editMarch(march->uuid));  // a freed hero needn't look for the new place
    clearCity(lord);
    putCity(lord, to);
    if (to.kingdom != from.kingdom) freeHeroesOf(lord);  // from there he couldn't win them back
    warnOfMarchesTo(to, lord);
    restoreWall(lord, turnTime());
    if (from.index) tellCityLeft(lord, from);
    std::vector<Id> hearers = watchersOf(to);
    if (to.kingdom == from.kingdom) hearers.push_back(lord.uid);
    tell(hearers,
         "push.world.mv",
         wireOf({{"i", to.index},
                 {"t", kCityTile},
                 {"o", lord.name()},
                 {"l", highestLevel(lord, kHeadquarters)},
                 {"serverId", to.kingdom},
                 {"time", isShielded(lord) ? stateEnd(lord, stateOfKind(lord, kShieldKind)) : 0},
                 {"cityDefValue", lord.section("world").getInt("cityDefValue")}}));
}

Dictionary* finishMove(Call& call, Place place, const char* why) {
    if (why) return merged(refusal(why), wireOf({{"point", call.params.getInt("point")}, {"gold", goldOf(call.player)}}));
    moveCity(call.player, place);
    happened(call.player, {Deed::movedCity});
    if (StoredMail* invitation = findMail(call.player.uid, call.params.getString("mailId"))) invitation->deal = 1;
    return merged(wireOf({{"point", place.index}, {"remainGold", goldOf(call.player)}}), territoryNews(call.player));
}

const char* whyNoMove(Player& lord, Place place) {
    return !cityOf(lord).index ? kOddRequest : hasMarchesOut(lord) ? kMarchesOut : whyNotThere(lord, place);
}

double leaderMoveEnd(Player& lord) { return lord.state->getDouble("_leaderMoveEnd"); }
Dictionary* leaderMoveCoolDown(Player& lord) { return wireOf({{"cdTimeType", 1}, {"endTime", leaderMoveEnd(lord)}}); }

const char* whyNotToLeader(Player& lord, Place place) {
    const int leader = leaderPointOf(lord);
    const bool isNear = leader && !leadsAlliance(lord) &&
                        worldGrid::stepsBetween(worldGrid::tileOf(leader), place.tile()) <= switchOf("leader_territory_rang");
    const bool isOnClaimedLand = std::ranges::none_of(
        worldGrid::footprint(place.tile(), 2), [&](Tile tile) { return ownerOfLand({place.kingdom, worldGrid::indexOf(tile)}).empty(); });
    if (!isNear && !isOnClaimedLand) return "march_far_from_leader";
    return leaderMoveEnd(lord) > turnTime() ? "march_move_cools_down" : nullptr;
}

Dictionary* moveByItem(Call& call) {
    constexpr double kLeaderMoveRests = 86400;
    Player& lord = call.player;
    const int item = itemOfUuid(lord, call.params.getString("itemUUid"));
    if (!isOneOf(item, {kRandomRelocation, kRelocation, kRelocationVoucher, kMergerRelocation, kAllianceRelocation}))
        return finishMove(call, {}, "102198");
    const Place place = item == kRandomRelocation ? randomPlace(lord) : Place{lord.kingdom(), call.params.getInt("point")};
    const char* why = whyNoMove(lord, place);
    if (!why && item == kRandomRelocation && isUnderAttack(lord)) why = "108745";
    if (!why && item == kAllianceRelocation) why = whyNotToLeader(lord, place);
    Dictionary* reply = finishMove(call, place, why ? why : chargeItem(lord, item, 1));
    if (reply->has("errorCode")) return reply;
    happened(lord, {Deed::usedItem, 1, item});
    reply->setObject(addItem(lord, item, 0), "remain");
    if (item != kAllianceRelocation) return reply;
    setAll(*lord.state, "_leaderMoveEnd", std::floor(call.now) + kLeaderMoveRests);
    reply->setObject(leaderMoveCoolDown(lord), "coolDown");
    return reply;
}

Dictionary* moveForGold(Call& call) {
    const Place place{call.player.kingdom(), call.params.getInt("point")};
    const char* why = whyNoMove(call.player, place);
    return finishMove(call, place, why ? why : chargeGold(call.player, configRecord(std::to_string(kRelocation))->getInt("price")));
}

const char* takeTicket(Call& call) {
    return itemOfUuid(call.player, call.params.getString("ticketUUid")) == kLaunchCentreTicket
               ? chargeItem(call.player, kLaunchCentreTicket, 1)
               : "171777";
}

Dictionary* rebuildCity(Call& call) {
    Player& lord = call.player;
    if (cityOf(lord).index) return refusal(kOddRequest);
    if (const char* why = lord.kingdom() == kLaunchCentre ? takeTicket(call) : nullptr) return refusal(why);
    moveCity(lord, placeForNewcomer(lord.kingdom(), unsigned(call.now)));
    const Dictionary& world = lord.section("world");
    return wireOf({{"point", cityOf(lord).index},
                   {"cityDefValue", world.getInt("cityDefValue")},
                   {"lastCityDefTime", world.getDouble("lastCityDefTime")}});
}

// --- between kingdoms

bool areVisitsOpen(int kingdom) { return read(kOpenVisits, std::to_string(kingdom)); }

void sendGuestHome(Player& guest, int wanted = 0) {
    endMarchesOf(guest);
    const Place old{homeKingdomOf(guest), worldGrid::isIndex(wanted) ? wanted : guest.section("_guest").getInt("point")};
    moveCity(guest, {old.kingdom, nearestFree(old, 2)});
    guest.state->removeObjectForKey("_guest");
    guest.section("user").removeObjectForKey("crossFightSrcServerId");
}

Dictionary* wayToLogIn(const Player& lord) {
    erase(kWatches, lord.uid);
    return wireOf(
        {{"uid", lord.uid},
         {"point", cityOf(lord).index},
         {"serverInfo", wireOf({{"ip", serverAddress.host}, {"port", serverAddress.port}, {"zone", kingdoms[lord.kingdom() - 1].zone}})}});
}

// Whose city has fallen in the launch centre goes home without an item.
Dictionary* leaveFallenCity(Call& call) {
    Player& lord = call.player;
    if (!isGuest(lord) || lord.kingdom() != kLaunchCentre || cityOf(lord).index) return refusal(kOddRequest);
    sendGuestHome(lord);
    return wayToLogIn(lord);
}

const char* payForVisit(Call& call) {
    const int item = itemOfUuid(call.player, call.params.getString("itemUUid"));
    return isOneOf(item, {kRelocation, kRelocationVoucher, kMergerRelocation}) ? chargeItem(call.player, item, 1) : "102198";
}

// The newcomer's own item serves for his first days only.
const char* payForGood(Call& call, int kingdom) {
    Player& lord = call.player;
    const bool settles = itemOfUuid(lord, call.params.getString("itemUUid")) == kStateRelocation;
    const double age = call.now - lord.section("user").getDouble("regTime") / 1000;
    const bool isLate = settles && age > switchOf("cross_move_allow_hour") * 3600.;
    if (kingdom == kLaunchCentre || !isYoung(lord) || isLate) return "march_too_old_to_move";
    if (const char* why = settles ? chargeItem(lord, kStateRelocation, 1) : payForVisit(call)) return why;
    if (leadsAlliance(lord)) return "march_leave_alliance";
    if (!allianceIdOf(lord).empty()) leaveAlliance(lord);
    withdrawApplications(lord);
    leaveStateOffice(lord);
    return nullptr;
}

Dictionary* moveToKingdom(Call& call) {
    enum { kForGood, kToFight, kToLaunchCentre = 5, kHome };
    Player& lord = call.player;
    const int type = call.params.getInt("type");
    if (hasMarchesOut(lord)) return refusal(kMarchesOut);
    const bool comesHome = isGuest(lord) && call.params.getInt("serverId") == homeKingdomOf(lord);
    if (type == kHome || (type == kToFight && comesHome)) {
        const Place wanted{homeKingdomOf(lord), call.params.getInt("point")};
        const char* why = isGuest(lord) ? payForVisit(call) : kOddRequest;
        if (!why && worldGrid::isIndex(wanted.index)) why = whyNotInCentre(lord, wanted);
        if (why) return refusal(why);
        sendGuestHome(lord, wanted.index);
        return wayToLogIn(lord);
    }

    if (isGuest(lord)) return refusal("march_guest");

    Place place{call.params.getInt("serverId"), call.params.getInt("point")};
    const Place from = cityOf(lord);
    if (!isKingdom(place.kingdom) || place.kingdom == from.kingdom || !from.index || !isOneOf(type, {kForGood, kToFight, kToLaunchCentre}))
        return refusal(kOddRequest);
    if (place.index == 0) place = placeForNewcomer(place.kingdom, unsigned(call.now));
    const char* why = whyNotThere(lord, place);
    if (!why && type == kForGood) why = payForGood(call, place.kingdom);
    if (!why && type != kForGood && (!areVisitsOpen(place.kingdom) || (type == kToLaunchCentre) != (place.kingdom == kLaunchCentre)))
        why = "march_no_visits";
    if (!why && type == kToLaunchCentre) why = whyNotToLaunchCentre(lord);
    if (!why && type == kToLaunchCentre) why = takeTicket(call);
    if (!why && type != kForGood) why = payForVisit(call);
    if (why) return merged(refusal(why), wireOf("point", place.index));
    if (type != kForGood) {
        setAll(lord.section("_guest"), {{"kingdom", from.kingdom}, {"point", from.index}});
        lord.section("user").set("crossFightSrcServerId", from.kingdom);
    }
    moveCity(lord, place);
    return wayToLogIn(lord);
}

Dictionary* describeKingdom(const KingdomInfo& kingdom, const Player& reader) {
    Dictionary* entry = wireOf({{"id", kingdom.id}, {"name", kingdomName(kingdom.id, &reader)}, {"hot", kingdom.id == kFirstKingdom}});
    if (const Player* king = lookAt(kingOf(kingdom.id))) {
        Dictionary* told = Dictionary::create();
        describeLord(*king, *told);
        setAll(*entry,
               {{"kingName", king->name()},
                {"abbr", told->getString("asn")},
                {"kingAllianceName", told->getString("afn")},
                {"allianceIcon", told->getString("aic")},
                {"banner", king->section("user").getString("countryflag")}});
    }
    return entry;
}

Dictionary* listKingdoms(Call& call) {
    return wireOf({{"list", Array::create({describeKingdom(kingdoms[0], call.player), describeKingdom(kingdoms[1], call.player)})},
                   {"kingdomServer", describeKingdom(kingdoms[2], call.player)}});
}

// --- favourites

Dictionary* favoriteAt(Call& call) {
    for (Dictionary* place : rows(call.player.list("_favorites")))
        if (place->getInt("point") == call.params.getInt("point") && place->getInt("server") == call.params.getInt("server")) return place;
    return nullptr;
}

Dictionary* addFavorite(Call& call) {
    constexpr size_t kMostFavorites = 100;
    const int point = call.params.getInt("point"), kingdom = call.params.getInt("server"), type = call.params.getInt("type");
    const std::string name = call.params.getString("name");
    const auto refuse = [&](const char* why) { return merged(refusal(why), wireOf("point", point)); };
    const size_t letters = countUtf8(name);
    if (!worldGrid::isIndex(point) || !isKingdom(kingdom) || type < 0 || type > 3 || name.size() > 4 * textLimits::kPlaceName)
        return refuse(kOddRequest);
    if (letters == 0 || letters > textLimits::kPlaceName) return refuse("march_favorite_name");
    Dictionary* place = favoriteAt(call);
    if (!place && call.player.list("_favorites").count() >= kMostFavorites) return refuse("march_favorites_full");
    if (!place)
        call.player.list("_favorites")
            .addObject(place = wireOf({{"point", point}, {"server", kingdom}, {"createTime", std::round(call.now * 1000)}}));
    setAll(*place, {{"name", name}, {"type", type}});
    return copyOf(*place);
}

Dictionary* removeFavorite(Call& call) {
    call.player.list("_favorites").removeObject(favoriteAt(call));
    return wireOf("point", call.params.getInt("point"));
}

// Saved cities of earlier versions all stand on one spot, and on no map.
void placeStrayCities(double) {
    for (const Player* each : lookAtAll()) {
        const Site* site = siteAt(cityOf(*each));
        if (cityOf(*each).index && (!site || site->type != kCityTile || site->subject != each->uid))
            putCity(lord(each->uid), placeForNewcomer(each->kingdom(), toInt(each->uid)));
    }
}

// They ask for nothing themselves. Whoever was attacked has his wall, his soldiers and his stores back by morning.
void restoreNeighbours(double now) {
    for (const Player* each : lookAtAll()) {
        if (!each->isNeighbour()) continue;
        const bool hasSuffered = !cityOf(*each).index || each->section("world").getInt("cityDefValue") < mostDefence(*each, now) ||
                                 sizeOf(countsIn(*each, kWounded)) + sizeOf(countsIn(*each, kLost)) > 0 ||
                                 beyondDepot(*each, Reward::kFood) == 0;
        if (!hasSuffered) continue;
        Player& neighbour = lord(each->uid);
        if (!cityOf(neighbour).index) moveCity(neighbour, placeForNewcomer(neighbour.kingdom(), toInt(neighbour.uid)));
        restoreWall(neighbour, now);
        healAtOnce(neighbour, INT_MAX);
        bringLostHome(neighbour, INT_MAX);
        restock(neighbour);
    }
}

constexpr HandlerRow moveRequests[] = {
    {"cross.server.ls", listKingdoms},
    {"cross.world.mv", moveToKingdom},
    {"form.unkindowm.kick.src", leaveFallenCity},
    {"world.favo.add", addFavorite},
    {"world.favo.del", removeFavorite},
    {"world.favo.get", [](Call& call) { return wireOf("favo", &call.player.list("_favorites")); }},
    {"world.mv", moveByItem},
    {"world.mv.gold", moveForGold},
    {"world.user.rcr", rebuildCity},
};

}

void tellCityLeft(const Player& lord, Place from) {
    tell(watchersOf(from), "push.world.mv", wireOf({{"i", from.index}, {"t", kEmptyTile}, {"o", lord.name()}, {"serverId", from.kingdom}}));
}

bool isYoung(const Player& lord) { return highestLevel(lord, kHeadquarters) <= switchOf("beginner_move"); }
bool isGuest(const Player& lord) { return lord.state->has("_guest"); }
int homeKingdomOf(const Player& lord) { return isGuest(lord) ? lord.section("_guest").getInt("kingdom") : lord.kingdom(); }

void describeVisits(Player& lord, Dictionary& area) {
    const int other = lord.kingdom() == kFirstKingdom ? kSecondKingdom : kFirstKingdom;
    setAll(area, {{"crossOpen", int(areVisitsOpen(other))}, {"crossTargetServer", areVisitsOpen(other) ? other : -1}});
}

void setVisits(int kingdom, bool areOpen) {
    if (areOpen) return void(edit(kOpenVisits, std::to_string(kingdom)) = true);
    erase(kOpenVisits, std::to_string(kingdom));
    for (const Player* each : lookAtAll(kingdom)) {
        if (!isGuest(*each)) continue;
        sendGuestHome(lord(each->uid));
        tell(*each, "push.kingdom.sent.home", wayToLogIn(*each));
        leaveForLogin(each->uid, "push.kingdom.peace", Dictionary::create());
    }
}

void addMoveRules(Rules& rules) {
    rules.add(moveRequests);
    rules.add(StartRow{[](Player& lord, double) {
        lord.section("world").set("point", 0);
        if (!lord.isNeighbour()) putCity(lord, placeForNewcomer(lord.kingdom(), toInt(lord.uid)));
    }});
    rules.add(MendRow{"cities", placeStrayCities});
    rules.add(CalendarRow{restoreNeighbours});
    rules.add(InitRow{[](Player& lord, double now, Dictionary& init) {
        if (leaderMoveEnd(lord) <= now) return;
        Array* coolDowns = Array::create({leaderMoveCoolDown(lord)});
        if (const Array* others = init.getArray("cdTimeArray"))
            for (Ref* other : *others) coolDowns->addObject(other);
        init.setObject(coolDowns, "cdTimeArray");
    }});
}

}  // namespace server
