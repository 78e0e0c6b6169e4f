// The throne and its four trebuchets. For eight hours a week they can be taken and reinforced; who holds the throne at the end is king.
#include "engine/base/convert.h"
#include "server/allianceevents/allianceevents.h"
#include "server/alliancewar/alliancewar.h"
#include "server/alliancewar/territory.h"
#include "server/mail/mail.h"
#include "server/marches/marchStore.h"
#include "server/reports/reports.h"
#include <cmath>

namespace server {
namespace {

// Runs the war for the throne as a chain of timed events: planPeace plans the opening, except at
// the launch centre, setThroneWar opens the war and plans the first volley, and each volley plans
// the next one until the end has come and it closes the war. The stored Throne keeps times, king
// and fights, while the holder of a site is read from the marches that stay there. A march passes
// checkHold when it leaves and takeHold when it arrives. raiseThrones has to run first, because
// the other functions take the kingdom's record for granted.
constexpr double kWarSeconds = 8 * 3600, kWarWeek = 7 * 86400, kVolleySeconds = 300;
constexpr double kFirstWar = 3 * 86400 + 12 * 3600;  // of the clock: a Sunday at noon
constexpr int kTrebuchetAway = 10, kVolleyPerMille = 20;

struct Throne {
    // The first is set once, when the throne is raised; the other two move on with each war. At
    // the launch centre they stay 0 until its first war opens.
    double opened = 0, start = 0, end = 0;  // UTC seconds: of the war that runs, or comes next
    bool isAtWar = false;
    // Changed by crown and not by taking the throne, so king and holder can be different lords
    // while a war runs.
    Id king;
    std::map<int, std::vector<CCSafeObject<Dictionary>>> fights;  // by tile, newest first
    void fields(auto& field) {
        field("opened", opened);
        field("start", start);
        field("end", end);
        field("isAtWar", isAtWar);
        field("king", king);
        field("fights", fights);
    }
};
constexpr Kind<Throne> kThrones{"throne"};  // by kingdom

// There is no check for null: the kingdom must have a record, so a number that comes from a client
// has to pass isKingdom first, as in tellThrone.
const Throne& throneOf(int kingdom) { return *read(kThrones, std::to_string(kingdom)); }
Place thronePlace(int kingdom) { return {kingdom, worldGrid::kThroneIndex}; }

// With the middle of the map at M, these are (M+10, M), (M, M+10), (M-10, M) and (M, M-10).
std::vector<Place> trebuchetPlaces(int kingdom) {
    std::vector<Place> places;
    for (const auto [x, y] : {Tile{1, 0}, {0, 1}, {-1, 0}, {0, -1}})
        places.push_back({kingdom, worldGrid::indexOf({worldGrid::kMiddle + x * kTrebuchetAway, worldGrid::kMiddle + y * kTrebuchetAway})});
    return places;
}

// An empty trebuchet doesn't fire, nor does any while the throne is empty or held by friends of
// the gunner's owner.
bool firesAtThrone(const Site& trebuchet) {
    const March *gunner = holderOf(trebuchet), *holder = holderOf(*siteAt(thronePlace(trebuchet.place.kingdom)));
    return gunner && holder && !areFriends(gunner->owner, holder->owner);
}

void describeHold(const Site& site, Dictionary& tile) {
    // Goes first, because the war times can bring a "t" of their own, which the tile's type on the
    // next line must replace.
    merged(&tile, warTimes(site.place.kingdom));
    tile.set("t", int(site.type));
    // The holder comes first. In peace an empty throne shows its king instead; an empty trebuchet,
    // or an empty throne during the war, shows nobody.
    const Id holder = holderOf(site)                                                      ? holderOf(site)->owner
                      : site.type == kThroneTile && !throneOf(site.place.kingdom).isAtWar ? kingOf(site.place.kingdom)
                                                                                          : "";
    if (const Player* lord = lookAt(holder)) {
        describeLord(*lord, tile);
        tile.set("oid", holder);
    }
    if (site.type == kTrebuchetTile) setAll(tile, "att_state", int(firesAtThrone(site)));
}

// Null lets the march go. The war may still end while it is on its way, so takeHold asks again on
// arrival.
const char* checkHold(Departure& departure) {
    departure.endsShield = true;
    return throneOf(departure.site->place.kingdom).isAtWar ? nullptr : "march_throne_closed";
}

void noteFight(const Site& site, const Id& attacker, const Id& defender, bool hasWon) {
    constexpr size_t kKeptFights = 30;
    const auto side = [](const Id& uid) {
        return wireOf(
            {{"uid", uid}, {"name", lookAt(uid)->name()}, {"asn", allianceTagOf(*lookAt(uid))}, {"aid", allianceIdOf(*lookAt(uid))}});
    };
    // Both lords must exist, since their names are read without a check. Fights are kept apart for
    // each tile, under its index.
    auto& fights = edit(kThrones, std::to_string(site.place.kingdom)).fights[site.place.index];
    fights.insert(fights.begin(),
                  wireOf({{"time", inMilliseconds(turnTime())}, {"win", int(hasWon)}, {"att", side(attacker)}, {"def", side(defender)}}));
    // The minimum matters: resize alone would fill a short list up to 30 with empty entries. With
    // 31 fights the last one, the oldest, is dropped.
    fights.resize(std::min(fights.size(), kKeptFights));
}

void takeHold(March& march, Site& site) {
    if (!throneOf(site.place.kingdom).isAtWar) return missTarget(march);
    Dictionary* news = Dictionary::create();
    // Only a stranger's hold is fought for. At an empty site, or beside friends, the march goes
    // straight on to stay.
    if (const March* holder = holderOf(site); holder && !areFriends(holder->owner, march.owner)) {
        // Copied before the fight, because after a victory the site no longer belongs to that
        // march.
        const Id defender = holder->owner;
        const bool hasWon = takeSite(march, site, *news);
        if (news->has("fight")) noteFight(site, march.owner, defender, hasWon);
        if (!hasWon) return;
    }
    reportCamp(lord(march.owner), site, march.troops);
    stayAt(march, site, news);
}

void leaveHold(March&, Site& site) { tellTileChanged(site.place); }

Dictionary* kickFromHold(Call& call) {
    const March* march = findMarch(call.params.getString("uuid"));
    // Holds for any site where troops stay, except ruins, and not just for the throne and its
    // trebuchets.
    const Site* site = march && march->state == kMarchStaying && march->targetType != kRuinTile ? siteAt(march->target) : nullptr;
    if (!site || march->owner == call.player.uid) return refusal(kNoSuchMarch);
    const Id holder = lordsAt(*site)[0];
    const bool isHold = isOneOf(site->type, {kThroneTile, kTrebuchetTile});
    // At a throne or trebuchet the right belongs to a leader of an alliance who is a friend of the
    // holder; elsewhere the garrison's own rule decides. The holder himself may send guests home
    // from either.
    const bool isOfficer =
        isHold ? areFriends(holder, call.player.uid) && leadsAlliance(call.player) : isOfficerOfGarrison(*site, call.player);
    if (!isOfficer && holder != call.player.uid) return refusal("march_no_right");
    tellSentHome(*march, call.player);
    turnHome(editMarch(march->uuid), Turn::recalled);
    return wireOf("uuid", march->uuid);
}

std::string warOf(int kingdom) { return fmt::format("throne.{}", kingdom); }
// Openings and volleys of a kingdom share one key, so that planPeace can cancel by kingdom without
// knowing which of them is waiting.
void planWar(int kingdom, const char* event, double time) { at(time, event, wireOf("kingdom", kingdom), warOf(kingdom)); }

void fireVolley(const Dictionary& args, double now) {
    const int kingdom = args.getInt("kingdom");
    if (now >= throneOf(kingdom).end) return setThroneWar(kingdom, false);
    // Cut off at the end of the war, so that the last event falls on the end itself and closes the
    // war instead of firing.
    planWar(kingdom, "throne.volley", std::min(now + kVolleySeconds, throneOf(kingdom).end));
    for (const Place place : trebuchetPlaces(kingdom)) {
        // Asked anew for each trebuchet: once an earlier one has emptied the throne, the later
        // ones have no target.
        if (!firesAtThrone(*siteAt(place))) continue;
        tell(watchersOf(place), "push.kingdom.trebuchet.att", wireOf({{"pointId", place.index}, {"serverId", place.kingdom}}));
        for (const March* target : marchesAt(*siteAt(thronePlace(kingdom)))) {
            March& march = editMarch(target->uuid);
            Troops hit;
            // Rounded up, so even a single soldier is hit and small troops do run out. Two hostile
            // trebuchets take 1000 soldiers to 980 and then to 960. The product is taken as long
            // long because large counts times 20 would overflow an int.
            for (auto& [unit, count] : march.troops) count -= hit[unit] = int(((long long)count * kVolleyPerMille + 999) / 1000);
            // Units without soldiers must go, or the test for empty troops below would never find
            // a march wiped out.
            std::erase_if(march.troops, [](auto& entry) { return entry.second <= 0; });
            takeLosses(lord(march.owner), hit, Fell::away);
            if (!march.troops.empty()) continue;
            sendMail(march.owner,
                     {.title = "105581",
                      .contents = mailText("throne_shelled", {std::to_string(worldGrid::kMiddle), std::to_string(worldGrid::kMiddle)})},
                     now);
            turnHome(march, Turn::lost);
        }
    }
}

void planPeace(int kingdom) {
    Throne& throne = edit(kThrones, std::to_string(kingdom));
    throne.isAtWar = false;
    if (kingdom == kLaunchCentre) return cancel(warOf(kingdom));  // its contest opens the next one
    // The next Sunday noon strictly after now. Exactly at the first war, 302400, the floor gives 0
    // and the result is 907200, one week on; half a week later it is still 907200.
    throne.start = kFirstWar + (std::floor((turnTime() - kFirstWar) / kWarWeek) + 1) * kWarWeek;
    throne.end = throne.start + kWarSeconds;
    planWar(kingdom, "throne.open", throne.start);
}

void raiseThrones(double now) {
    for (const KingdomInfo& kingdom : kingdoms) {
        // A throne already stored keeps its king, its fights and its planned events, and its sites
        // aren't put down again.
        if (read(kThrones, std::to_string(kingdom.id))) continue;
        edit(kThrones, std::to_string(kingdom.id)).opened = std::floor(now) - 1;
        planPeace(kingdom.id);
        putSite({thronePlace(kingdom.id), kThroneTile});
        for (const Place place : trebuchetPlaces(kingdom.id)) putSite({place, kTrebuchetTile});
    }
}

Dictionary* tellThrone(Call& call) {
    const Place place{call.params.getInt("serverId", call.player.kingdom()), call.params.getInt("pointId", worldGrid::kThroneIndex)};
    // The kingdom comes from the client, and it is checked before any site or throne is looked up
    // with it.
    const Site* site = isKingdom(place.kingdom) ? siteAt(place) : nullptr;
    if (!site || !isOneOf(site->type, {kThroneTile, kTrebuchetTile})) return refusal(kOddRequest);
    Dictionary* reply = describeSite(*site);
    setAll(*reply,
           {{"pointId", place.index},
            {"serverId", place.kingdom},
            {"kingName", lookAt(kingOf(place.kingdom)) ? lookAt(kingOf(place.kingdom))->name() : ""}});
    return reply;
}

Dictionary* tellFights(Call& call) {
    Array* list = Array::create();
    const auto& all = throneOf(call.player.kingdom()).fights;
    // Both ends count: start 0 and end 9 give the ten newest. Without an end the list runs to the
    // oldest, and a tile without fights gives an empty list.
    if (const auto fights = all.find(call.params.getInt("pointId")); fights != all.end())
        for (int i = std::max(0, call.params.getInt("start")); i < int(fights->second.size()) && i <= call.params.getInt("end", INT_MAX);
             ++i)
            list->addObject(fights->second[i]);
    return wireOf("list", list);
}

constexpr HandlerRow throneRequests[] = {
    {"act.ls", [](Call& call) { return wireOf("act", Array::create({warTimes(call.player.kingdom())})); }},
    {"kingdom.fight.bulletin", tellFights},
    {"kingdom.throne.info", tellThrone},
    {"occupied.march.kick", kickFromHold},
};

}

Id kingOf(int kingdom) { return throneOf(kingdom).king; }

// Only stores the king; nothing is told to the clients from here.
void crown(int kingdom, const Id& uid) { edit(kThrones, std::to_string(kingdom)).king = uid; }

Dictionary* warTimes(int kingdom) {
    const Throne& throne = throneOf(kingdom);
    // planPeace sets no next start and end for the launch centre, so between wars its times have
    // to come from its contest.
    if (kingdom == kLaunchCentre && !throne.isAtWar) return centreWarTimes();
    return wireOf({{"t", 0}, {"opt", throne.opened}, {"st", throne.start}, {"et", throne.end}, {"oet", 0}});
}

void setThroneWar(int kingdom, bool isOpen, double seconds) {
    Throne& throne = edit(kThrones, std::to_string(kingdom));
    // Opening an open war or closing a closed one changes nothing: the times stay, no second chain
    // of volleys begins and nobody is told.
    if (throne.isAtWar == isOpen) return;
    if (isOpen) {
        throne.isAtWar = true;
        // In whole seconds: a usual war opened at 1000.4 gets start 999 and end 29800, so the
        // second added in front isn't taken from its length.
        throne.start = std::floor(turnTime()) - 1;
        // Also for a client whose clock lags.
        throne.end = throne.start + 1 + (seconds > 0 ? seconds : kWarSeconds);
        planWar(kingdom, "throne.volley", turnTime() + kVolleySeconds);
    } else {
        // A State isn't governed by its guests; the launch centre has no others.
        const March* holder = holderOf(*siteAt(thronePlace(kingdom)));
        // Must come before the recall below, which empties the throne. If the throne is empty or
        // held by a lord from elsewhere, no governor is made here.
        if (holder && (kingdom == kLaunchCentre || homeKingdomOf(*lookAt(holder->owner)) == kingdom)) makeGovernor(kingdom, holder->owner);
        // Ends the war before the troops leave, so that a throne left empty is already described
        // with its king. It also sets the times of the next war, which the message at the end
        // carries.
        planPeace(kingdom);
        std::vector<Place> holds = trebuchetPlaces(kingdom);
        holds.push_back(thronePlace(kingdom));
        for (const Place place : holds) recallFrom(*siteAt(place));
    }
    tell(wholeKingdom(kingdom), "push.kingdom.war.time", warTimes(kingdom));
}

void addThroneRules(Rules& rules) {
    for (const WorldCityType type : {kThroneTile, kTrebuchetTile})
        addTileKind({type, describeHold, checkHold, takeHold, nullptr, nullptr, leaveHold});
    rules.add(throneRequests);
    // The event names here must be the same as those given to planWar, and both events find their
    // kingdom in the arguments.
    rules.add(EventRow{"throne.open", [](const Dictionary& args, double) { setThroneWar(args.getInt("kingdom"), true); }});
    rules.add(EventRow{"throne.volley", fireVolley});
    rules.add(OpeningRow{raiseThrones});
}

}  // namespace server
