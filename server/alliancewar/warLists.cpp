// What an alliance sees of its wars: the list of those that run, and the bulletin of past fights.
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "territory.h"
#include "territoryStore.h"
#include "warStore.h"

namespace server {
using namespace territories;

namespace {

struct PastFight {
    std::string text;  // as clients read it
    void fields(auto& field) { field("text", text); }
};
struct Bulletin {
    std::vector<PastFight> newestLast;
    std::vector<std::string> oldTexts;  // newest first, as earlier versions kept them
    void fields(auto& field) {
        field("pastFights", newestLast);
        field("fights", oldTexts);
    }
};
constexpr Kind<Bulletin> kBulletins{"allianceFights"};
constexpr size_t kKeptFights = 500;

Id allianceOfLord(const Id& uid) {
    const Player* lord = lookAt(uid);
    return lord ? allianceIdOf(*lord) : "";
}

void describeSide(Dictionary& war, const std::string& side, const Player& lord) {
    const Dictionary& user = lord.section("user");
    const Dictionary* alliance = lord.state->getDictionary("alliance");
    const auto put = [&](const char* key, const std::string& value) { war.set(side + key, value); };
    put("Uid", lord.uid);
    put("Name", lord.name());
    put("Pic", user.getString("pic"));
    put("AAbbr", allianceTagOf(lord));
    put("PicVer", user.getString("picVer", "0"));
    if (!alliance) return;
    put("AName", alliance->getString("alliancename"));
    put("AIcon", alliance->getString("icon"));
}

// Soldiers and heroes are for friends alone.
Dictionary* describeMember(const March& march, const Player& viewer) {
    Dictionary* member = detailOf(march);
    setAll(*member,
           {{"arrivalTime", march.state == kMarchGoing && march.method != kRallyMarch ? march.end : march.stay.since},
            {"startTime", march.start},
            {"allianceId", allianceOfLord(march.owner)},
            {"state", march.state}});
    if (!areFriends(march.owner, viewer.uid))
        for (const char* key : {"soldiers", "heroId", "heroLevel", "power", "totalTroops"}) member->removeObjectForKey(key);
    return member;
}

// A missile from another kingdom comes in two steps.
void describeCrossing(const March& march, Dictionary& war) {
    const Dictionary* steps = march.more ? march.more->getDictionary("attackInfo") : nullptr;
    if (!steps) return;
    setAll(war,
           {{"cross", 1},
            {"srcServerId", steps->getInt("srcServerId")},
            {"dstServerId", steps->getInt("serverId")},
            {"attackId", cityOf(*lookAt(march.owner)).index}});
}

Dictionary* listWars(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    return alliance ? wireOf("list", warsOf(*alliance, call.player)) : refusal(kNoAlliance);
}

Dictionary* listFights(Call& call) {
    const Alliance* alliance = allianceOf(call.player);
    if (!alliance) return refusal(kNoAlliance);
    const Bulletin* bulletin = read(kBulletins, alliance->uid);
    const int start = std::max(0, call.params.getInt("start")), end = call.params.getInt("end");
    const int count = bulletin ? int(bulletin->newestLast.size()) : 0;
    Array* page = Array::create();
    for (int i = start; i < std::min(end, count); ++i) page->addObject(String::create(bulletin->newestLast[count - 1 - i].text));
    return wireOf("result", page);
}

void addFight(const Id& alliance, Dictionary* fight) {
    if (!findAlliance(alliance)) return;
    auto& fights = edit(kBulletins, alliance).newestLast;
    writeObject(fights.emplace_back().text, fight);
    keepLast(kKeptFights, fights);
    tell(findAlliance(alliance)->uids(), "push.al.fight.bulletin", Dictionary::create());
}

void takeOverOldFights(double) {
    for (const Id& alliance : idsOf(kBulletins)) {
        Bulletin& bulletin = edit(kBulletins, alliance);
        for (const std::string& text : bulletin.oldTexts) bulletin.newestLast.insert(bulletin.newestLast.begin(), {text});
        bulletin.oldTexts.clear();
    }
}

Dictionary* sideOfFight(const Player* lord) {
    if (!lord) return Dictionary::create();
    return wireOf({{"name", lord->name()}, {"asn", allianceTagOf(*lord)}, {"aid", allianceIdOf(*lord)}});
}

void writeSampleFights(Player& player, int level, double now) {
    constexpr int kFromLevel = 6, kFights = 45;
    const Alliance* own = allianceOf(player);
    const Alliance* foes = nullptr;
    for (const Alliance* each : alliancesOf(player.kingdom()))
        if (each != own && each->members.size() > 9) foes = each;
    if (level < kFromLevel || !own || !foes) return;
    erase(kBulletins, own->uid);
    for (int i = kFights; i > 0; --i) {
        const Player *member = lookAt(own->members[i % own->members.size()].uid), *foe = lookAt(foes->members[i % 9].uid);
        constexpr int types[] = {0, 0, 4, 0, 13, 0, 4};
        Dictionary* fight =
            wireOf({{"time", inMilliseconds(now) - i * 5'400'000.}, {"win", i % 3 == 0}, {"type", types[i % std::size(types)]}});
        fight->setObject(sideOfFight(i % 2 ? member : foe), "att");
        fight->setObject(sideOfFight(i % 2 ? foe : member), "def");
        addFight(own->uid, fight);
    }
    player.pushes.clear();
}

}

std::set<Id> alliancesAt(const Site& site) {
    std::set<Id> found;
    for (const Id& uid : lordsAt(site)) found.insert(allianceOfLord(uid));
    if (isOneOf(site.type, {kTerritoryTile, kAllianceResourceTile})) found.insert(allianceOfBuilding(site.subject));
    found.erase("");
    return found;
}

// Scouts and hunts aren't worth a word, nor are marches to ruins and empty places.
bool isWarlike(const March& march) {
    if (march.state != kMarchGoing || march.targetType == kRuinTile ||
        !isOneOf(march.method, {kAttackMarch, kRallyMarch, kMissileMarch, kZombieMarch}))
        return false;
    if (march.method == kRallyMarch) return march.team == march.uuid;
    const Site* site = siteAt(march.target);
    if (!site || site->type != march.targetType || site->subject != march.subject) return false;
    const std::vector<Id> lords = lordsAt(*site);
    const bool isTerritory = isOneOf(site->type, {kTerritoryTile, kAllianceResourceTile});
    if (lords.empty() && !isTerritory) return false;
    if (!lords.empty() && areFriends(lords[0], march.owner)) return false;
    return !lords.empty() || !alliancesAt(*site).contains(allianceOfLord(march.owner));
}

static void describeHelp(Dictionary& war, const std::vector<const March*>& helpers, long long most, const Player& viewer) {
    Array* list = Array::create();
    long long soldiers = 0;
    for (const March* helper : helpers) {
        list->addObject(describeMember(*helper, viewer));
        soldiers += sizeOf(helper->troops);
    }
    setAll(war, {{"reinforce", list}, {"reinfoceCount", soldiers}, {"reinforceMax", most}});
}

Dictionary* describeWar(const March& march, const Player& viewer) {
    const Player* attacker = lookAt(march.owner);  // null: a horde
    const Site* site = siteAt(march.target);
    const bool isOurs = areFriends(march.owner, viewer.uid);
    Dictionary* war = wireOf({{"uuid", march.uuid},
                              {"mType", march.method},
                              {"type", march.method},
                              {"mySide", int(isOurs)},
                              {"attackId", march.home.index},
                              {"targetId", march.target.index},
                              {"targetType", march.targetType},
                              {"waitTime", march.start},
                              {"createTime", march.start - march.gathers},
                              {"marchTime", march.end},
                              // Clients read the two that follow only with it.
                              {"cross", int(march.home.kingdom != viewer.kingdom() || march.target.kingdom != viewer.kingdom())},
                              {"srcServerId", march.home.kingdom},
                              {"dstServerId", march.target.kingdom}});
    if (attacker) describeSide(*war, "attack", *attacker);
    else setAll(*war, {{"attackUid", hordeOf(march)}, {"monsterCount", 1}});
    if (march.more && march.more->has("missileId")) war->set("missileId", march.more->getString("missileId"));
    describeCrossing(march, *war);
    const std::vector<Id> lords = site ? lordsAt(*site) : std::vector<Id>();
    if (const Player* target = lords.empty() ? nullptr : lookAt(lords[0])) {
        describeSide(*war, "target", *target);
        war->set("targetCityLevel", highestLevel(*target, kHeadquarters));
        if (march.targetType == kCityTile && !isOurs) describeHelp(*war, guardsOf(*site), embassyRoom(*target), viewer);
    }
    if (site && isOneOf(site->type, {kTerritoryTile, kAllianceResourceTile})) {
        describeContest(*site, *war);
        if (!isOurs && !isHeldByEnemies(*site)) describeHelp(*war, marchesAt(*site), soldiersAt(*site) + roomAt(*site), viewer);
    }

    Array* members = Array::create({describeMember(march, viewer)});
    long long soldiers = sizeOf(march.troops);
    for (const March* member : companionsOf(march)) {
        members->addObject(describeMember(*member, viewer));
        soldiers += sizeOf(member->troops);
    }
    war->setObject(members, "member");
    if (march.team == march.uuid) setAll(*war, "teamId", march.uuid);
    if (isOurs) setAll(*war, {{"currSoldiers", soldiers}, {"maxSoldiers", march.team == march.uuid ? rallyRoom(*attacker) : soldiers}});
    return war;
}

static std::vector<const March*> warMarchesOf(const Alliance& alliance) {
    std::vector<const March*> found;
    for (const KingdomInfo& kingdom : kingdoms)
        for (const March* march : movingMarches(kingdom.id)) {
            if (!isWarlike(*march)) continue;
            const Site* site = siteAt(march->target);
            if (allianceOfLord(march->owner) == alliance.uid || (site && alliancesAt(*site).contains(alliance.uid))) found.push_back(march);
        }
    return found;
}

Array* warsOf(const Alliance& alliance, Player& viewer) {
    Array* list = Array::create();
    for (const March* march : warMarchesOf(alliance)) list->addObject(describeWar(*march, viewer));
    listFallingBuildings(alliance, viewer, *list);
    return list;
}

static int countWars(const Alliance& alliance, const Player& viewer) {
    Array* falling = Array::create();
    listFallingBuildings(alliance, viewer, *falling);
    return int(warMarchesOf(alliance).size()) + falling->count();
}

void tellWarCounts(const March& march) {
    constexpr int shared[] = {kAttackMarch, kRallyMarch, kJoinRallyMarch, kMissileMarch, kZombieMarch, kReinforceMarch, kBountyMarch};
    if (!std::ranges::count(shared, march.method)) return;
    const March* rally = march.method == kJoinRallyMarch ? findMarch(march.team) : nullptr;  // whose enemy sees who joins
    const Site* site = siteAt((rally ? *rally : march).target);
    std::set<Id> alliances = site ? alliancesAt(*site) : std::set<Id>();
    alliances.insert(allianceOfLord(march.owner));
    for (const Id& uid : alliances) tellWarCountOf(uid);
}

void tellWarCountsAt(Place place) {
    for (const March* march : movingMarches(place.kingdom))
        if (march->state == kMarchGoing && march->target == place) tellWarCounts(*march);
}

void tellWarCountOf(const Id& uid) {
    const Alliance* alliance = findAlliance(uid);
    if (!alliance) return;
    std::vector<Id> online = alliance->uids();
    std::erase_if(online, [](const Id& member) { return !isOnline(member); });
    if (!online.empty()) tell(online, "push.alliance.num", wireOf({{"t", 0}, {"n", countWars(*alliance, *lookAt(online[0]))}}));
}

// As the bulletin's rows name it.
static int typeOfFight(const March& attacker, const Site& site) {
    constexpr int kRallyFight = 4, kBossFight = 6, kHordeFight = 8, kOtherFight = 0;
    if (!lookAt(attacker.owner)) return kHordeFight;
    if (site.type == kBossTile) return kBossFight;
    return attacker.method == kRallyMarch ? kRallyFight : kOtherFight;
}

void noteAllianceFight(const March& attacker, const Site& site, const Id& city, bool hasWon) {
    if (attacker.method == kHuntMarch) return;
    const Player *one = lookAt(attacker.owner), *other = lookAt(!city.empty() ? city : holderOf(site) ? holderOf(site)->owner : "");
    if (!other && (!one || site.type != kBossTile)) return;
    Dictionary* fight = wireOf({{"time", inMilliseconds(turnTime())}, {"win", int(!hasWon)}, {"type", typeOfFight(attacker, site)}});
    fight->setObject(sideOfFight(one), "att");
    fight->setObject(sideOfFight(other), "def");
    if (!one) fight->getDictionary("att")->set("monsterId", hordeOf(attacker));
    else if (site.type == kBossTile) fight->getDictionary("att")->set("monsterId", site.subject);
    std::set<Id> alliances;
    for (const Player* side : {one, other})
        if (side) alliances.insert(allianceIdOf(*side));
    for (const Id& alliance : alliances) addFight(alliance, fight);
}

void noteMissileHit(const March& missile, const Id& victim) {
    Dictionary* fight = wireOf({{"time", inMilliseconds(turnTime())}, {"win", 0}, {"type", kMissileMarch}});
    fight->setObject(sideOfFight(lookAt(missile.owner)), "att");
    fight->setObject(sideOfFight(lookAt(victim)), "def");
    for (const Id& alliance : std::set<Id>{allianceOfLord(missile.owner), allianceOfLord(victim)}) addFight(alliance, fight);
}

void addWarListRules(Rules& rules) {
    rules.add(HandlerRow{"al.fight.bulletin", listFights});
    rules.add(HandlerRow{"alliance.team.ls", listWars});
    rules.add(SampleRow{writeSampleFights});
    rules.add(MendRow{"fights", takeOverOldFights});
    addAllianceRow({.dissolved = [](const Alliance& alliance) { erase(kBulletins, alliance.uid); },
                    .describe = [](const Alliance& alliance,
                                   const Player& member,
                                   Dictionary& wire) { setAll(wire, "militaryNum", countWars(alliance, member)); }});
}

}  // namespace server
