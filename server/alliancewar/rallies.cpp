// Rallies: members gather at their leader's city and march as one. And reinforcements that are sent home.
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/troops/soldierIds.h"
#include "server/allianceevents/allianceevents.h"
#include "server/city/city.h"
#include "server/items/items.h"
#include "server/items/states.h"
#include "server/mail/mail.h"
#include "server/reports/reports.h"
#include "server/rewards.h"
#include "server/troops/army.h"
#include "warStore.h"

namespace server {
namespace {

constexpr int kPlacesAtBoss = 6;
constexpr double kSamplesCome = 30;
constexpr const char* kFull = "137464";

int placesOf(const March& leader) {
    if (leader.targetType == kBossTile) return kPlacesAtBoss;
    return switchOf("world_alliancewar", "k2") + int(effect(*lookAt(leader.owner), effectIds::kRallySize));
}

// --- leading

const char* checkRally(Departure& departure) {
    Player& lord = departure.lord;
    March& march = departure.march;
    if (!allianceOf(lord)) return "115218";
    if (rallyRoom(lord) <= 0) return "115127";
    const int choice = departure.params.getInt("wtIndex");
    if (choice < 1 || choice > 4) return kOddRequest;
    if (!departure.site) return kTargetGone;
    const bool isMain = departure.site->type == kTerritoryTile && departure.site->subject.ends_with("/6001");
    if (!isMain && !isOneOf(departure.site->type, {kCityTile, kThroneTile, kTrebuchetTile, kBossTile})) return "rally_no_target";
    march.gathers = switchOf("world_rally", fmt::format("k{}", choice).c_str()) * 1000.;
    if (const char* why = checkTarget(departure)) return why;
    departure.endsShield = march.targetType != kBossTile;
    march.uuid = newMarchId();
    if (!lord.isNeighbour()) at(turnTime() + kSamplesCome, "rally.samples", wireOf("uuid", march.uuid), "rally.samples." + march.uuid);
    if (sizeOf(march.troops) <= rallyRoom(lord)) return nullptr;
    setAll(*departure.refusalFields, "max", rallyRoom(lord));
    return "115194";
}

bool isThereStill(const March& march) {
    const Site* site = siteAt(march.target);
    return site && site->type == march.targetType && site->subject == march.subject &&
           !(site->type == kCityTile && isShielded(*lookAt(site->subject)));
}

void marchTogether(March& leader) {
    const std::vector<March*> members = companionsOf(leader);
    if (!allianceOf(lord(leader.owner))) return turnRound(leader);
    if (!isThereStill(leader)) return missTarget(leader);
    tellOfMarch(leader, "push.world.march");
    for (March* march : members)
        if (march->state == kMarchStaying) goAlong(*march, leader);
        else {
            sendMoreOf(march->owner, {.title = "114019", .contents = mailText("rally_missed", {lookAt(leader.owner)->name()})}, turnTime());
            turnRound(*march);
        }
    tellWarCounts(leader);
}

// --- joining

const char* checkJoining(Departure& departure) {
    Player& lord = departure.lord;
    March& march = departure.march;
    const March* leader = findMarch(departure.params.getString("team"));
    if (!leader || !isGathering(*leader) || !areAllies(leader->owner, lord.uid))
        return leader && leader->owner == lord.uid ? "115212" : kRallyOver;
    if (!departure.site || departure.site->place != leader->home) return kOddRequest;
    long long soldiers = sizeOf(leader->troops);
    const std::vector<March*> members = companionsOf(*leader);
    for (const March* member : members) {
        if (member->owner == lord.uid) return "115213";
        soldiers += sizeOf(member->troops);
    }
    setAll(*departure.refusalFields, "max", placesOf(*leader));
    if (int(members.size()) + 1 >= placesOf(*leader)) return kFull;
    const long long room = std::max(0LL, rallyRoom(*lookAt(leader->owner)) - soldiers);
    setAll(*departure.refusalFields, "max", room);
    march.team = leader->uuid;
    departure.endsShield = leader->targetType != kBossTile;
    return sizeOf(march.troops) <= room ? nullptr : "115194";
}

void arriveAtRally(March& march, Site* city) {
    const March* leader = findMarch(march.team);
    if (!city || !leader || !isGathering(*leader) || !areAllies(leader->owner, march.owner)) return turnRound(march);
    stayAt(march, *city);
    warnAnew(*leader);
}

// Some of the sample lords are glad to come along, where a player would else be alone.
void sendSampleMembers(const Dictionary& args, double) {
    const March* leader = findMarch(args.getString("uuid"));
    const Alliance* alliance = leader && isGathering(*leader) ? allianceOf(lord(leader->owner)) : nullptr;
    const auto isOther = [&](const Id& uid) { return uid != leader->owner && !lookAt(uid)->isNeighbour(); };
    if (!alliance || std::ranges::any_of(alliance->uids(), isOther)) return;
    int wanted = 2;
    for (const Id& uid : alliance->uids()) {
        const Player* member = lookAt(uid);
        if (wanted == 0 || !member->isNeighbour() || uid == leader->owner || !marchesOf(uid).empty() || !cityOf(*member).index) continue;
        Player& willing = lord(uid);
        if (sizeOf(soldiersAtHome(willing)) < 400) addUnits(willing, soldierIds::kRecruit, 400);
        Troops few;
        for (auto [unit, count] : soldiersAtHome(willing))
            if (const int share = std::min(count, 400 - int(sizeOf(few))); share > 0) few[unit] = share;
        Id left;
        depart(willing,
               *wireOf({{"type", kJoinRallyMarch}, {"team", leader->uuid}, {"point", leader->home.index}, {"soldiers", toWire(few)}}),
               &left);
        if (left.empty()) continue;
        --wanted;
        hasten(editMarch(left), std::max(0., findMarch(left)->end - findMarch(left)->start - 60'000));
    }
}

// --- requests

// Only while it gathers.
March* ledBy(Player& leader, const Id& uuid) {
    const March* march = findMarch(uuid);
    return march && march->owner == leader.uid && isGathering(*march) ? &editMarch(uuid) : nullptr;
}

Dictionary* callOff(Call& call) {
    March* rally = ledBy(call.player, call.params.getString("teamUid"));
    if (!rally) return refusal(kRallyOver);
    tellCalledOff(*rally, call.player);
    turnHome(*rally, Turn::recalled);
    return wireOf("teamUid", rally->uuid);
}

// Reinforcements by their host, and members of a rally by its leader.
Dictionary* sendBack(Call& call) {
    const March* march = findMarch(call.params.getString("uuid"));
    if (!march || march->owner == call.player.uid || march->state == kMarchReturning) return refusal(kNoSuchMarch);
    const Id team = call.params.getString("teamId");
    const bool isGuest = march->state == kMarchStaying && march->method != kJoinRallyMarch && march->targetType == kCityTile &&
                         march->subject == call.player.uid;
    const bool isMember = !team.empty() && march->team == team && ledBy(call.player, team);
    if (!isGuest && !isMember) return refusal(isMember || team.empty() ? kNoSuchMarch : kRallyOver);
    tellSentHome(*march, call.player);
    if (isMember) turnRound(editMarch(march->uuid));
    else turnHome(editMarch(march->uuid), Turn::recalled);
    return wireOf("uuid", march->uuid);
}

// --- an alliance's boss, which only rallies reach

void describeBoss(const Site& boss, Dictionary& tile) {
    setAll(tile,
           {{"t1", boss.subject},
            {"l", boss.level},
            {"st", boss.start},
            {"rt", boss.end},
            {"mmhp", boss.stock.at(0)},
            {"mchp", sizeOf(troopsAt(boss))}});
}

void detailOfBoss(const Site& boss, Player&, Dictionary& reply) { describeBoss(boss, reply); }

const char* checkBoss(Departure& departure) {
    departure.march.stamina = switchOf("boss_decr");
    return departure.march.method == kRallyMarch ? nullptr : "rally_needed";
}

void fightBoss(March& march, Site& boss) {
    const std::vector<March*> party = partyOf(march);
    const BattleOutcome outcome = fightFor(march, boss, {.garrison = Force{"", troopsAt(boss), {}, boss.subject}, .breaksOff = true});
    boss.troops = outcome.defenders.back().standing;
    const bool hasWon = outcome.winner == Winner::attacker;
    const long long left = hasWon ? 0 : sizeOf(boss.troops);
    Dictionary* news = wireOf({{"fight", 1}, {"mchp", left}, {"mId", boss.subject}});
    std::map<Id, long long> damage;
    for (const ForceOutcome& force : outcome.attackers)
        for (const long long fallen : force.result.victims) damage[force.owner] += fallen;
    const Id subject = boss.subject;
    for (const March* each : party)
        if (left <= 0 || valueIn(damage, each->owner) > 0) noteHunter(boss, each->owner);
    std::map<Id, Rewards> loot;
    if (left <= 0)
        for (const Id& uid : huntersOf(boss))
            if (lookAt(uid)) loot[uid] = drawContents(*configRecord("drops" + subject), 1);
    reportBoss(outcome,
               {.place = boss.place, .boss = subject, .left = left, .most = boss.stock.at(0), .damage = damage, .loot = std::move(loot)});
    if (left <= 0) {
        replaceBoss(boss);
        removeSite(march.target);
    }
    turnHome(march, left <= 0 ? Turn::won : Turn::lost, news);
    if (left > 0) return;
    if (const Player* leader = lookAt(march.owner); leader && allianceOf(*leader))
        logAllianceEvent(
            allianceOf(*leader)->uid,
            kBossBeaten,
            {leader->uid, leader->name(), std::to_string(march.target.tile().x), std::to_string(march.target.tile().y), "", subject});
}

// --- the driver's words

Player* nearestOther(Order& order, bool isAlly) {
    return nearestLord(order.player,
                       [&](const Player& each) { return allianceOf(each) && areAllies(each.uid, order.player.uid) == isAlly; });
}

// An ally rallies against the nearest enemy, or an enemy against the player.
const char* startRally(Order& order) {
    const bool isOwn = order.word(0) == "own";
    if (!isOwn && order.word(0) != "enemy") return "own or enemy";
    Player* leader = nearestOther(order, isOwn);
    Player* target = isOwn ? nearestOther(order, false) : &order.player;
    if (!leader || !target) return "there is no such lord";
    endShield(*target);
    if (highestLevel(*leader, kWarRoom) < 1) return "he has no War room";
    if (soldiersAtHome(*leader)[soldierIds::kRecruit] < 500) addUnits(*leader, soldierIds::kRecruit, 500);
    const Dictionary* reply = depart(
        *leader,
        *wireOf({{"type", kRallyMarch}, {"wtIndex", 1}, {"point", cityOf(*target).index}, {"soldiers", wireOf(soldierIds::kRecruit, 500)}}),
        &order.answer);
    static std::string why;
    if (reply->has("errorCode")) return (why = "refused: " + reply->getString("errorCode")).c_str();
    if (const int seconds = order.number(1); seconds > 0) gatherFor(editMarch(order.answer), seconds * 1000.);
    return nullptr;
}

const char* spawnBoss(Order& order) {
    constexpr int kSoldiers = 20000;
    const Place city = cityOf(order.player);
    const Place place{city.kingdom, nearestFree(city, 2, 3)};
    if (!place.index) return "no room";
    Site boss{place, kBossTile, "9445", kHordeLevels};
    boss.start = std::floor(order.now) - 1;
    boss.end = boss.start + 86400;
    boss.troops = {{soldierIds::kRecruit, order.number(0, kSoldiers)}};
    boss.stock[0] = sizeOf(boss.troops);
    putSite(boss);
    tellTileChanged(place);
    order.answer = fmt::format("{} {}", place.tile().x, place.tile().y);
    return nullptr;
}

constexpr HandlerRow rallyRequests[] = {
    {"al.ref.return", sendBack},
    {"alliance.team.cancel", callOff},
};
constexpr WordRow rallyWords[] = {
    {"boss", "[SOLDIERS]: an alliance's boss beside the city, which only a rally reaches", spawnBoss},
    {"rally", "own|enemy [SECONDS]: an ally gathers one, or an enemy one against the player", startRally},
};

}

long long rallyRoom(const Player& leader) { return levelSum(leader, kWarRoom, "para1"); }

March* joinerOf(Player& leader, const Id& uuid) {
    const March* march = findMarch(uuid);
    return march && march->method == kJoinRallyMarch && march->state == kMarchGoing && ledBy(leader, march->team) ? &editMarch(uuid)
                                                                                                                  : nullptr;
}

void tellCalledOff(const March& rally, const Player& by, const char* why) {
    for (const Id& uid : lordsWith(rally))
        if (uid != by.uid) sendMoreOf(uid, {.title = "rally_recalled_title", .contents = mailText(why, {by.name()})}, turnTime());
}

void tellSentHome(const March& march, const Player& by) {
    sendMoreOf(march.owner,
               {.title = march.method == kJoinRallyMarch ? "114014" : "114012", .contents = mailText("aid_sent_home", {by.name()})},
               turnTime());
}

void tellOfJoiner(const March& march) {
    const March* leader = march.method == kJoinRallyMarch ? findMarch(march.team) : nullptr;
    if (!leader) return;
    tell(lordsWith(*leader), "push.alliance.march.spd", wireOf({{"uuid", march.uuid}, {"et", march.end}}));
}

void addRallyRules(Rules& rules) {
    MarchKind rally{kRallyMarch, true, true, checkRally, arriveAtTarget};
    rally.leave = marchTogether;
    addMarchKind(rally);
    addMarchKind({kJoinRallyMarch, true, false, checkJoining, arriveAtRally});
    addTileKind({kBossTile, describeBoss, checkBoss, fightBoss, detailOfBoss});
    rules.add(rallyRequests);
    rules.add(rallyWords);
    rules.add(EventRow{"rally.samples", sendSampleMembers});
}

}  // namespace server
