#include "prison.h"
#include "engine/base/convert.h"
#include "exploration.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroRules.h"
#include "server/items/states.h"
#include "server/lord/profiles.h"
#include "server/mail/mail.h"
#include "server/marches/march.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {
namespace {

constexpr int kLoserLevel = 16, kLevelsACell = 5, kLashesAMail = 5;
constexpr int kLootALevel = 100, kExecutionStates = 503000;  // plus the per cent that it adds
constexpr double kBodyKeeps = 3 * 86400;
constexpr const char *kTermOver = "prison.term", *kBodyGone = "clone.bodyGone", *kCloneReady = "clone.ready";

Id eventOf(const char* kind, const Player& owner, int hero) { return fmt::format("{}.{}.{}", kind, owner.uid, hero); }
void plan(const char* kind, const Player& owner, int hero, double time) {
    at(time, kind, wireOf({{"uid", owner.uid}, {"hero", hero}}), eventOf(kind, owner, hero));
}

double timeOfBuilding(const Player& lord, int type, const char* field) { return levelSum(lord, type, field); }

// --- the captor's list: {uid, hero}

Dictionary* convictEntry(Player& captor, const Id& owner, int hero) {
    for (Dictionary* entry : rows(captor.list("_convicts")))
        if (entry->getString("uid") == owner && entry->getInt("hero") == hero) return entry;
    return nullptr;
}

// As his captor sees him: without skills or equipment.
Dictionary* wireOfConvict(const Player& owner, const Dictionary& hero) {
    constexpr const char* keys[] = {"heroId",
                                    "heroUid",
                                    "heroLevel",
                                    "quality",
                                    "star",
                                    "heroState",
                                    "captureTime",
                                    "cdTime",
                                    "thrashTime",
                                    "thrashNum",
                                    "killCD",
                                    "canKill",
                                    "pic",
                                    "userLevel"};
    Dictionary* wire = Dictionary::create();
    for (const char* key : keys)
        if (Ref* value = hero.objectForKey(key)) wire->setObject(value, key);
    const Dictionary& user = owner.section("user");
    if (hero.getInt("heroId") == kLordHero)
        setAll(*wire, {{"name", owner.name()}, {"pic", user.getString("pic")}, {"picVer", user.getInt("picVer")}});
    return wire;
}

bool captureHero(Player& captor, Player& owner, int id) {
    const Dictionary* hero = heroOf(owner, id);
    const int level = highestLevel(captor, kPrison);
    if (!hero || hero->getInt("heroState") > kHeroMarches || level < 1 || captor.uid == owner.uid) return false;
    if (int(captor.list("_convicts").count()) >= 1 + level / kLevelsACell) return false;
    const double now = inMilliseconds(turnTime()), term = timeOfBuilding(captor, kPrison, "prison_time");
    const Dictionary& user = captor.section("user");
    setHeroPlace(owner,
                 id,
                 kHeroCaptured,
                 wireOf({{"ownerUid", captor.uid},
                         {"ownerName", captor.name()},
                         {"ownerPic", user.getString("pic")},
                         {"ownerPicVer", user.getInt("picVer")},
                         {"captureTime", now},
                         {"cdTime", term * 1000},
                         {"killCD", timeOfBuilding(captor, kPrison, "executable_time") * 1000},
                         {"thrashTime", 0},
                         {"thrashNum", 0},
                         {"canKill", 1}}));
    captor.list("_convicts").addObject(wireOf({{"uid", owner.uid}, {"hero", id}}));
    plan(kTermOver, owner, id, now / 1000 + term);
    tell(captor, "push.leader.capture", wireOf("captureHero", Array::create({wireOfConvict(owner, *hero)})));
    tell(owner, "push.leader.capture", wireOf("captureHero", Array::create({wireOfHero(owner, *hero)})));
    happened(captor, {Deed::captured, 1, id});
    return true;
}

// The cell is empty; where he goes is the caller's business. Null: nobody holds him.
Player* leaveCell(Player& owner, int id) {
    const Dictionary* hero = heroOf(owner, id);
    const auto isHeld = [hero] { return hero && hero->getInt("heroState") == kHeroCaptured; };
    Player* captor = isHeld() ? findLord(hero->getString("ownerUid")) : nullptr;
    if (!captor || !isHeld()) return nullptr;  // or the captor's city has just fallen
    if (Dictionary* entry = convictEntry(*captor, owner.uid, id)) captor->list("_convicts").removeObject(entry);
    cancel(eventOf(kTermOver, owner, id));
    return captor;
}

// Over the map, if both still live in the same kingdom.
void walkHome(Player& captor, Player& owner, int id) {
    const Place from = cityOf(captor), home = cityOf(owner);
    const bool canWalk = from.index && home.index && from.kingdom == home.kingdom;
    setHeroPlace(owner, id, canWalk ? kHeroMarches : kHeroFree);
    tell(owner, "push.leader.free", wireOf("hero", wireOfHero(owner, *heroOf(owner, id))));
    if (!canWalk) return;
    March march{.owner = owner.uid, .method = kTradeMarch, .home = from, .target = home, .targetType = kCityTile, .subject = owner.uid};
    march.way = wayOf(march, owner);
    march.method = kGiftMarch;
    march.home = home;
    march.from = from;
    march.hero = fightHeroOf(owner, id);
    march.more = wireOf("fn", captor.name());
    launch(march);
}

void free(Player& owner, int id) {
    Player* captor = leaveCell(owner, id);
    if (!captor) return;
    tell(*captor,
         "push.leader.autofree",
         wireOf(
             {{"userUids", Array::create({String::create(owner.uid)})}, {"heroIds", Array::create({String::create(std::to_string(id))})}}));
    walkHome(*captor, owner, id);
}

// He and his new allies hold nobody of each other's.
void freeAmongAllies(Player& lord, const Alliance& alliance) {
    freeHeroesOf(lord, &alliance);
    releaseConvicts(lord, &alliance);
}

// --- mails to the owner

struct News {
    int kind;  // the type of the request that caused it
    const char* key;
    std::string captor = {}, hero = {};
    int lashes = 0;
};
void report(Player& owner, const News& news) {
    sendMail(
        owner.uid,
        {.type = mailType::prison,
         .title = "prison_mail",
         .contents = news.key,
         .detail = wireOf({{"operateType", news.kind}, {"ownerName", news.captor}, {"heroName", news.hero}, {"thrashNum", news.lashes}})},
        turnTime());
}

// --- what a captor may do

struct Convict {
    Player* owner = nullptr;
    Dictionary* hero = nullptr;  // null: he isn't there
};
Convict convictOf(Call& call, int id) {
    const Id uid = call.params.getString("targetUid");
    if (!convictEntry(call.player, uid, id)) return {};
    Player* owner = findLord(uid);
    return {owner, owner ? heroOf(*owner, id) : nullptr};
}

Dictionary* replyAbout(Call& call, const Id& owner, int id) {
    return wireOf({{"heroUid", owner}, {"heroId", std::to_string(id)}, {"type", call.params.getInt("type")}});
}

// --- clones

Dictionary* growing(Player& lord) {
    for (Dictionary* hero : rows(lord.list("userHero")))
        if (hero->getInt("heroState") == kHeroCloned) return hero;
    return nullptr;
}

void comeAlive(Player& owner, int id) {
    for (const char* event : {kBodyGone, kCloneReady}) cancel(eventOf(event, owner, id));
    setHeroPlace(owner, id, kHeroFree);
    tell(owner, "push.leader.revival", wireOf("hero", wireOfHero(owner, *heroOf(owner, id))));
    report(owner, {4, "78000251"});
}

int clonePrice(Player& lord) { return goldForTime(int(timeOfBuilding(lord, kCloneLab, "rebirth_time"))); }

Price costOfClone(Player& lord) {
    Price price;
    for (int resource = 0; resource < 4; ++resource)
        price.resources[size_t(resource)] = levelSum(lord, kCloneLab, fmt::format("rebirth_cost_{}", resourceNames[resource]).c_str());
    return price;
}

Dictionary* afterPaying(Call& call, int id) {
    return merged(merged(replyAbout(call, call.player.uid, id), wireOf("gold", goldOf(call.player))), amounts(call.player));
}

// --- samples and the driver's words

std::vector<Player*> sampleLords(const Player& lord) {
    std::vector<Player*> lords;
    for (const Player* other : lookAtAll(lord.kingdom()))
        if (other->isNeighbour() && other->uid != lord.uid) lords.push_back(findLord(other->uid));
    return lords;
}

void sampleConvicts(Player& lord, int level, double now) {
    if (level < kLoserLevel) return;
    const std::vector<Player*> others = sampleLords(lord);
    constexpr int heroes[] = {240031, kLordHero, 240033};
    for (size_t i = 0; i < std::size(heroes) && i < others.size(); ++i) {
        if (!heroOf(*others[i], heroes[i])) addHero(*others[i], heroes[i]);
        if (!captureHero(lord, *others[i], heroes[i]) || i > 0) continue;
        Dictionary& ready = *heroOf(*others[i], heroes[i]);
        const double since = inMilliseconds(now) - ready.getDouble("cdTime") + ready.getDouble("killCD") - 60'000;
        setAll(ready, "captureTime", since);
        plan(kTermOver, *others[i], heroes[i], (since + ready.getDouble("cdTime")) / 1000);
    }
}

const char* orderPrisoner(Order& order) {
    const int id = order.number(0, kLordHero);
    if (!configOfHero(id).exists()) return "no such hero";
    for (Player* other : sampleLords(order.player)) {
        if (!heroOf(*other, id)) addHero(*other, id);
        if (captureHero(order.player, *other, id)) return nullptr;
    }
    return "there is no free cell, or no neighbour";
}

const char* orderCapture(Order& order) {
    const int id = order.number(0, kLordHero);
    if (!heroOf(order.player, id)) return "he has no such hero";
    for (Player* other : sampleLords(order.player)) {
        if (highestLevel(*other, kPrison) < 1) placeBuilding(*other, kPrison, 55, 15, order.now);
        if (captureHero(*other, order.player, id)) return nullptr;
    }
    return "nobody can take him";
}

void die(Player& owner, int id, const std::string& captor) {
    const double now = inMilliseconds(turnTime());
    setHeroPlace(owner, id, kHeroDead, wireOf({{"ownerName", captor}, {"killTime", now}, {"rotCD", kBodyKeeps * 1000}}));
    plan(kBodyGone, owner, id, now / 1000 + kBodyKeeps);
    tell(owner, "push.leader.killed", wireOf("hero", wireOfHero(owner, *heroOf(owner, id))));
    report(owner, {3, "78000166", captor});
}

const char* orderExecute(Order& order) {
    const int id = order.number(0, kLordHero);
    const Dictionary* hero = heroOf(order.player, id);
    if (!hero || hero->getInt("heroState") != kHeroCaptured)
        if (const char* why = orderCapture(order)) return why;
    Player* captor = leaveCell(order.player, id);
    die(order.player, id, captor->name());
    return nullptr;
}

void onEvent(const Dictionary& args, void (*then)(Player& owner, int id)) {
    if (Player* owner = findLord(args.getString("uid")); owner && heroOf(*owner, args.getInt("hero"))) then(*owner, args.getInt("hero"));
}

constexpr EventRow events[] = {
    {kTermOver, [](const Dictionary& args, double) { onEvent(args, free); }},
    {kBodyGone, [](const Dictionary& args, double) { onEvent(args, comeAlive); }},
    {kCloneReady, [](const Dictionary& args, double) { onEvent(args, comeAlive); }},
};

constexpr WordRow words[] = {
    {"prisoner", "[HERO]: a sample lord's hero sits in the player's prison", orderPrisoner},
    {"capture", "[HERO]: a sample lord takes the player's", orderCapture},
    {"execute", "[HERO]: and has him executed", orderExecute},
};

void fillConvicts(Player& lord, double, Dictionary& init) {
    Array* heroes = init.getArray("userHero");
    for (const Dictionary* entry : rows(lord.list("_convicts")))
        if (const Player* owner = lookAt(entry->getString("uid")); owner && heroes)
            if (const Dictionary* hero = heroOf(*owner, entry->getInt("hero"))) heroes->addObject(wireOfConvict(*owner, *hero));
    if (const Dictionary* gain = lord.state->getDictionary("_execution")) init.setObject(Array::create({copyOf(*gain)}), "effectArr");
}

}  // namespace

void settleCaptives(BattleOutcome& outcome, const Id& city) {
    if (outcome.winner == Winner::draw || outcome.attackers.empty() || outcome.defenders.empty()) return;
    const bool hasAttackerWon = outcome.winner == Winner::attacker;
    const ForceOutcome &winner = hasAttackerWon ? outcome.attackers[0] : outcome.defenders[0],
                       &loser = hasAttackerWon ? outcome.defenders[0] : outcome.attackers[0];
    if (winner.owner.empty() || loser.owner.empty()) return;
    Player &captor = lord(winner.owner), &owner = lord(loser.owner);
    if (hasAttackerWon && city == owner.uid) outcome.setFree = releaseConvicts(owner) > 0;
    if (isShielded(captor)) return;  // nobody could win him back
    if (captor.kingdom() != owner.kingdom() || highestLevel(owner, kHeadquarters) < kLoserLevel) return;
    if (loser.hero.id && captureHero(captor, owner, loser.hero.id)) outcome.captured = {loser.hero.id, loser.hero.level};
}

int releaseConvicts(Player& captor, const Alliance* of) {
    std::vector<std::pair<Id, int>> all;
    for (const Dictionary* entry : rows(captor.list("_convicts")))
        if (!of || of->member(entry->getString("uid"))) all.emplace_back(entry->getString("uid"), entry->getInt("hero"));
    for (auto& [uid, hero] : all)
        if (Player* owner = findLord(uid)) free(*owner, hero);
    return int(all.size());
}

void freeHeroesOf(Player& owner, const Alliance* heldBy) {
    for (const Dictionary* hero : rows(owner.list("userHero")))
        if (hero->getInt("heroState") == kHeroCaptured && (!heldBy || heldBy->member(hero->getString("ownerUid"))))
            free(owner, hero->getInt("heroId"));
}

// --- requests

Dictionary* releaseHero(Call& call, int id) {
    const Convict convict = convictOf(call, id);
    if (!convict.hero) return refusal(kOddRequest);
    leaveCell(*convict.owner, id);
    walkHome(call.player, *convict.owner, id);
    return replyAbout(call, convict.owner->uid, id);
}

Dictionary* executeHero(Call& call, int id) {
    Player& captor = call.player;
    const Convict convict = convictOf(call, id);
    if (!convict.hero || !switchOf("execute_switch")) return refusal(kOddRequest);
    const Dictionary& hero = *convict.hero;
    if (hero.getDouble("captureTime") + hero.getDouble("cdTime") - hero.getDouble("killCD") > call.now * 1000)
        return refusal("prison_too_early");
    tellAhead(captor, "push.leader.kill", wireOf("hero", wireOfConvict(*convict.owner, hero)));
    leaveCell(*convict.owner, id);
    die(*convict.owner, id, captor.name());

    const int percent = levelSum(captor, kPrison, "para1"), seconds = levelSum(captor, kPrison, "para2");
    for (int other = 1; other <= 100; ++other) endState(captor, kExecutionStates + other);
    tell(captor, "status.push", startState(captor, kExecutionStates + percent, seconds, true));
    const double now = inMilliseconds(call.now);
    Dictionary* gain = wireOf({{"startTime", now}, {"endTime", now + seconds * 1000.}});
    captor.state->setObject(gain, "_execution");
    return merged(replyAbout(call, convict.owner->uid, id), wireOf("effectArr", Array::create({copyOf(*gain)})));
}

Dictionary* lashHero(Call& call, int id) {
    Player& captor = call.player;
    const Convict convict = convictOf(call, id);
    if (!convict.hero) return refusal(kOddRequest);
    Dictionary& hero = *convict.hero;
    const int lashes = hero.getInt("thrashNum") + 1;
    constexpr int kEarly = 2;  // seconds: clients' clocks differ a little
    if (hero.getDouble("thrashTime") > (call.now + kEarly) * 1000) return refusal("prison_lash_early");
    setAll(hero, {{"thrashNum", lashes}, {"thrashTime", inMilliseconds(call.now) + timeOfBuilding(captor, kPrison, "lash_time") * 1000}});
    const int loot = kLootALevel * highestLevel(captor, kPrison);
    Array* reward = give(captor, {{Reward::kFood, 0, loot}, {Reward::kWood, 0, loot}});
    call.push("push.hero.resource", wireOf({{"reward", reward}, {"increaseOrDecrease", "decrease"}}));
    if (lashes == 1) report(*convict.owner, {0, "78000161", captor.name()});
    else if (lashes % kLashesAMail == 0) report(*convict.owner, {0, "78000162", captor.name(), "", lashes});
    return merged(replyAbout(call, convict.owner->uid, id), wireOf({{"thrashNum", lashes}, {"thrashTime", hero.getDouble("thrashTime")}}));
}

Dictionary* renameHero(Call& call, int id) {
    const Convict convict = convictOf(call, id);
    const std::string name = call.params.getString("newName");
    if (!convict.hero || id != kLordHero || !switchOf("change_officer_name_switch")) return refusal(kOddRequest);
    if (const char* why = whyNotName(name, *convict.owner)) return refusal(why);
    if (const char* why = chargeGold(call.player, configRecord(std::to_string(itemIds::kNameCard))->getInt("price"))) return refusal(why);
    giveName(*convict.owner, name);
    tell(*convict.owner, "push.leader.tatto", wireOf({{"ownerName", call.player.name()}, {"heroName", name}}));
    report(*convict.owner, {7, "78000156", call.player.name(), name});
    return merged(replyAbout(call, convict.owner->uid, id), wireOf({{"nickName", name}, {"gold", goldOf(call.player)}}));
}

Dictionary* cloneHero(Call& call, int id) {
    Player& lord = call.player;
    const Dictionary* hero = heroOf(lord, id);
    if (!hero || hero->getInt("heroState") != kHeroDead || highestLevel(lord, kCloneLab) < 1) return refusal(kOddRequest);
    if (growing(lord)) return refusal("clone_tank_full");
    if (const char* why = charge(lord, costOfClone(lord), true)) return refusal(why);
    cancel(eventOf(kBodyGone, lord, id));
    const double now = inMilliseconds(call.now), seconds = timeOfBuilding(lord, kCloneLab, "rebirth_time");
    setHeroPlace(lord, id, kHeroCloned, wireOf({{"revivalTime", now}, {"revivalCD", seconds * 1000}}));
    plan(kCloneReady, lord, id, now / 1000 + seconds);
    return merged(afterPaying(call, id), wireOf({{"heroState", int(kHeroCloned)}, {"revivalTime", now}, {"revivalCD", seconds * 1000}}));
}

Dictionary* reviveHeroNow(Call& call, int id) {
    Player& lord = call.player;
    const Dictionary* hero = heroOf(lord, id);
    if (!hero || hero->getInt("heroState") != kHeroDead || highestLevel(lord, kCloneLab) < 1) return refusal(kOddRequest);
    if (const char* why = charge(lord, costOfClone(lord), true, clonePrice(lord))) return refusal(why);
    comeAlive(lord, id);
    return afterPaying(call, id);
}

// Bought free, or the copy is ready at once.
Dictionary* cloneHeroNow(Call& call, int id) {
    Player& owner = call.player;
    const Dictionary* hero = heroOf(owner, id);
    const int state = hero ? hero->getInt("heroState") : int(kHeroFree);
    if ((state != kHeroCaptured && state != kHeroCloned) || highestLevel(owner, kCloneLab) < 1) return refusal(kOddRequest);
    if (state == kHeroCaptured && !switchOf("clone_switch")) return refusal(kOddRequest);
    const int price = state == kHeroCloned ? clonePrice(owner) : levelSum(owner, kCloneLab, "clone_diamond");
    if (const char* why = chargeGold(owner, price)) return refusal(why);
    if (state == kHeroCaptured) {
        const CCSafeObject<Dictionary> wire = wireOfConvict(owner, *hero);
        if (Player* captor = leaveCell(owner, id)) tell(*captor, "push.leader.clone", wireOf("hero", wire.get()));
        setHeroPlace(owner, id, kHeroFree);
        report(owner, {4, "78000261"});
    } else comeAlive(owner, id);
    return afterPaying(call, id);
}

void addPrisonRules(Rules& rules) {
    rules.add(events);
    rules.add(words);
    rules.add(InitRow{fillConvicts});
    rules.add(SampleRow{sampleConvicts});
    // Behind a shield nobody is held.
    rules.add(DeedRow{[](Player& lord, const Deed& deed) {
        if (deed.kind == Deed::shielded) releaseConvicts(lord);
    }});
    addAllianceRow({.joined = freeAmongAllies});
    const auto refuse = [](Departure&) -> const char* { return kOddRequest; };
    addMarchKind({kGiftMarch, false, false, refuse, [](March& march, Site*) { endMarch(march); }});
}

}  // namespace server
