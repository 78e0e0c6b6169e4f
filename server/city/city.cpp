#include "city.h"
#include "defence.h"
#include "engine/base/convert.h"
#include "records/city/buildingTypes.h"
#include "server/deeds.h"
#include "server/items/states.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "server/research/science.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include "server/wire.h"
#include <cmath>

namespace server {

using buildingTypes::Producer, buildingTypes::producer, buildingTypes::producers;

constexpr const char* kLocked = "102196";
constexpr const char* kBusy = "102152";

// What isn't built yet has none: the type's own record lists the powers of all levels.
static const Dictionary& levelRecord(int type, int level) { return *configRecord(level > 0 ? std::to_string(type + level) : ""); }
static const Dictionary& levelRecord(const Dictionary& building, int more = 0) {
    return levelRecord(building.getInt("itemId"), building.getInt("level") + more);
}

// --- look-ups

Dictionary* buildingOfUuid(Player& player, const std::string& uuid) {
    for (Dictionary* building : rows(player.list("building")))
        if (building->getString("uuid") == uuid) return building;
    return nullptr;
}
static Dictionary* buildingAt(Player& player, int pos) {
    for (Dictionary* building : rows(player.list("building")))
        if (building->getInt("pos") == pos) return building;
    return nullptr;
}
static int countOf(Player& player, int type) {
    int count = 0;
    for (Dictionary* building : rows(player.list("building"))) count += building->getInt("itemId") == type;
    return count;
}
int highestLevel(const Player& player, int type) {
    int level = 0;
    for (const Dictionary* building : rows(player.list("building")))
        if (building->getInt("itemId") == type) level = std::max(level, building->getInt("level"));
    return level;
}
double hiddenInDepot(const Player& player, int resource) {
    const double plain = levelSum(player, kDepot, fmt::format("para{}", resource + 1).c_str());
    return plain > 0 ? (plain + effect(player, effectIds::kHidden)) * (100 + effect(player, effectIds::kHiddenPercent)) / 100 : 0;
}
long long beyondDepot(const Player& player, int resource) {
    return std::max(0LL, amountOf(player, resource) - (long long)hiddenInDepot(player, resource));
}

int levelSum(const Player& player, int type, const char* field) {
    int sum = 0;
    for (const Dictionary* building : rows(player.list("building")))
        if (building->getInt("itemId") == type) sum += levelRecord(*building).getInt(field);
    return sum;
}
static int powerFrom(int firstPlace, const Player& player) {
    int sum = 0;
    for (const Dictionary* building : rows(player.list("building")))
        if (building->getInt("pos") >= firstPlace) sum += levelRecord(*building).getInt("power");
    return sum;
}
int buildingPower(const Player& player) { return powerFrom(0, player); }
int islandPower(const Player& player) { return powerFrom(buildingIds::kIsland, player); }
bool hasBuildings(Player& player, const std::string& needs) {
    for (auto [type, level] : pairs(needs))
        if (highestLevel(player, type) < level) return false;
    return true;
}

// --- land

static bool contains(const std::string& list, std::string_view separator, int number) {
    for (std::string_view part : splitText(list, separator))
        if (!part.empty() && toInt(part) == number) return true;
    return false;
}

static bool isOpen(const Player& player, const Dictionary& ground) {
    if (ground.getInt("unlock")) return true;
    for (auto& [id, entry] : *configGroup("position_unlock")) {
        const auto* tile = static_cast<Dictionary*>(entry);
        if (contains(tile->getString("position"), ";", ground.getInt("position")))
            return tile->getInt("unlock") || contains(player.section("user").getString("openedPos"), ",", tile->getInt("id"));
    }
    return false;
}

static bool canStand(Player& player, int type, int pos) {
    for (auto& [id, entry] : *configGroup("position")) {
        const auto* ground = static_cast<Dictionary*>(entry);
        if (ground->getInt("position") == pos) return contains(ground->getString("building"), ";", type) && isOpen(player, *ground);
    }
    return false;
}

static Dictionary* openTile(Call& call) {
    Player& player = call.player;
    const Dictionary& tile = *configRecord(call.params.getString("pos"));
    Dictionary& user = player.section("user");
    std::string opened = user.getString("openedPos");
    if (!tile.has("position") || !tile.has("lv")) return refusal(kOddRequest);
    if (switchOf("blocking_tile_switch")) return refusal(kLocked);  // it is won, not bought
    if (tile.getInt("unlock") || contains(opened, ",", tile.getInt("id")) || highestLevel(player, kHeadquarters) < tile.getInt("lv"))
        return refusal(kLocked);
    if (const char* why = charge(player, Price(tile), call.params.getInt("gold") > 0)) return refusal(why);
    user.set("openedPos", opened + (opened.empty() ? "" : ",") + tile.getString("id"));
    happened(player, {Deed::openedLand, 1, tile.getInt("id")});
    Dictionary* reply = amounts(player);
    reply->set("gold", goldOf(player));
    return reply;
}

// --- what clients are told

// Clients read "para1", "para2"... up to the first gap.
static std::vector<std::string> paras(const Dictionary& record) {
    std::vector<std::string> found;
    for (int number = 1; number <= 5; ++number)
        if (const std::string key = "para" + std::to_string(number); record.has(key)) {
            found.resize(number, "0");
            found.back() = record.getString(key);
        }
    return found;
}

static int tearingTime(const Dictionary& building) { return std::max(1, levelRecord(building).getInt("time") / 10); }

Dictionary* buildingInfo(Player& player, const Dictionary& building) {
    const Dictionary &level = levelRecord(building), &next = levelRecord(building, 1);
    Dictionary* info = copyOf(building);
    for (const char* key : {"time", "wood", "stone", "iron", "food"}) info->set(key, next.getInt(key));
    for (const char* key : {"item", "science", "building"}) info->set(key, next.getString(key));
    for (const char* key :
         {"rebirth_time", "rebirth_cost_wood", "rebirth_cost_food", "rebirth_cost_iron", "rebirth_cost_stone", "clone_diamond"})
        if (level.has(key)) info->set(key, level.getInt(key));
    info->set("exp", building.getInt("level") < building.getInt("paidLevel") ? 0 : next.getInt("exp"));  // what the next level will grant
    info->set("destroy_time", tearingTime(building));
    info->set("is_stationed",
              configRecord(building.getString("itemId"))->getInt("is_stationed"));  // the level from which heroes are posted
    info->set("heroId", building.getInt("heroId"));
    int number = 0;
    for (const std::string& value : paras(level)) info->set("para" + std::to_string(++number), value);
    std::string coming;
    for (const std::string& value : paras(next)) coming += (coming.empty() ? "" : ",") + value;
    info->set("nextLevelParas", coming);
    const Dictionary* queue = queueOfBuilding(player, building.getString("uuid"));
    info->setObject(queue ? queue->objectForKey("updateTime") : Integer::create(0), "updateTime");
    info->set("opType", queue ? queue->getDictionary("job")->getInt("opType") : 0);
    return info;
}

static Array* allBuildings(Player& player) {
    Array* all = Array::create();
    for (Dictionary* building : rows(player.list("building"))) all->addObject(buildingInfo(player, *building));
    return all;
}

static Dictionary* cityInfo(Call& call) {
    Dictionary* reply = Dictionary::create();
    reply->set("gold", goldOf(call.player));
    reply->setObject(amounts(call.player), "resource");
    reply->setObject(allBuildings(call.player), "building");
    reply->setObject(&call.player.list("items"), "items");
    return reply;
}

// --- output

static double outputFactor(const Player& player, const Producer& mine, double now) {
    return mine.effect ? std::max(0., 1 + effect(player, mine.effect, now) / 100) : 1;
}
static double boostFactor() { return switchOf("building_base", "k7") / 100.; }

// A mine fills its own store from "refreshTime" on; a boost adds to it until "effectTime". In seconds of its plain output.
static double madeIn(const Dictionary& building, double factor, double now) {
    const double since = building.getDouble("refreshTime") / 1000, boosted = building.getDouble("effectTime") / 1000;
    if (since <= 0 || now <= since) return 0;
    return (now - since) * factor + std::max(0., std::floor(std::min(now, boosted) - since)) * boostFactor();
}

static int storedIn(const Player& player, const Dictionary& building, double now) {
    const Producer* mine = producer(building.getInt("itemId"));
    if (!mine) return 0;
    const Dictionary& level = levelRecord(building);
    const double made = level.getDouble("para1") / 3600 * madeIn(building, outputFactor(player, *mine, now), now);
    const double room = std::floor(level.getDouble("para2") * (1 + effect(player, effectIds::kStorage, now) / 100));
    return int(std::clamp(std::floor(made), 0., std::max(0., room)));
}

// Clients and `storedIn` reckon the whole time since "refreshTime" by the bonus of the moment. So when it changes, or a boost begins,
// that time moves to where it has made as much as lies there. Never to the player's gain: some bonuses can be had and given up at will.
static void keepMade(Dictionary& building, double made, double after, double now) {
    const double unboosted = std::max(0., now - building.getDouble("effectTime") / 1000);
    if (made <= 0) return;
    const double since =
        made <= unboosted * after ? now - made / after : now - unboosted - (made - unboosted * after) / (after + boostFactor());
    building.setObject(number(std::ceil(since) * 1000), "refreshTime");
}

static Dictionary* timeOfStore(const Dictionary& building) {
    return wireOf(
        {{"itemId", building.getInt("itemId")}, {"pos", building.getInt("pos")}, {"refreshTime", building.getDouble("refreshTime")}});
}
static void tellTimes(Array* moved, std::vector<Message>& pushes) {
    pushes.push_back({"resource.time.refresh", wireOf("refreshBuildings", moved)});
}

constexpr const char* kKnownFactors = "_outputFactors";  // by effect: those that the stores' times are meant for

static void followOutput(Player& player, double now, std::vector<Message>& pushes) {
    Array* moved = Array::create();
    for (const Producer& mine : producers) {
        const std::string key = std::to_string(mine.effect);
        const double factor = outputFactor(player, mine, now);
        const double known = std::as_const(player).section(kKnownFactors).getDouble(key);
        if (factor == known || factor <= 0) continue;  // no time tells of a mine that stands still
        player.section(kKnownFactors).set(key, factor);
        for (Dictionary* building : rows(player.list("building"))) {
            if (building->getInt("itemId") != mine.type || known <= 0) continue;
            keepMade(*building, madeIn(*building, known, now), factor, now);
            moved->addObject(timeOfStore(*building));
        }
    }
    if (moved->count()) tellTimes(moved, pushes);
}

long long uncollected(const Player& player, int resource) {
    long long sum = 0;
    for (const Dictionary* building : rows(player.list("building")))
        if (const Producer* mine = producer(building->getInt("itemId")); mine && mine->resource == resource)
            sum += storedIn(player, *building, turnTime());
    return sum;
}

// Moves the store into the player's own, and answers the new total by its name.
static Dictionary* empty(Player& player, Dictionary& building, double now) {
    const Producer* mine = producer(building.getInt("itemId"));
    const int amount = storedIn(player, building, now);
    building.setObject(number(inMilliseconds(now)), "refreshTime");
    Dictionary* totals = Dictionary::create();
    if (mine->resource < 0) {
        totals->set("chip_acc", addItem(player, itemIds::kChip, amount)->getInt("count"));
    } else {
        addAmount(player, mine->resource, amount);
        totals->set(resourceNames[mine->resource], int(amountOf(player, mine->resource)));
        happened(player, {Deed::collected, amount, mine->resource});
    }
    return totals;
}

// The same before a building changes or goes.
static void save(Player& player, Dictionary& building, double now, std::vector<Message>& pushes) {
    if (!producer(building.getInt("itemId")) || storedIn(player, building, now) <= 0) return;
    Dictionary* totals = empty(player, building, now);
    if (totals->has("chip_acc")) pushes.push_back({"push.item.add", addItem(player, itemIds::kChip, 0)});
    else pushes.push_back({"push.city.refresh", totals});
}

void harvest(Player& player, int seconds) {
    for (const Producer& mine : producers) {
        if (mine.resource < 0) continue;
        const double perSecond = levelSum(player, mine.type, "para1") * outputFactor(player, mine, turnTime()) / 3600;
        const int amount = int(perSecond * seconds + 1e-6);
        addAmount(player, mine.resource, amount);
        happened(player, {Deed::collected, amount, mine.resource});
    }
}

static Dictionary* collect(Call& call) {
    Dictionary* building = buildingOfUuid(call.player, call.params.getString("uuid"));
    if (!building || !producer(building->getInt("itemId")) || building->getInt("level") < 1) return refusal(kOddRequest);
    return empty(call.player, *building, call.now);
}

// A day's boost, for an item or the price of the building's level.
static Dictionary* boost(Call& call) {
    Player& player = call.player;
    Dictionary* building = buildingOfUuid(player, call.params.getString("uuid"));
    const auto* booster = building ? buildingTypes::booster(building->getInt("itemId")) : nullptr;
    if (!booster || building->getInt("level") < 1) return refusal(kOddRequest);
    if (building->getDouble("effectTime") > call.now * 1000) return refusal(kBusy);
    Price price;
    int gold = 0;
    if (const std::string goods = call.params.getString("goods"); goods.empty()) {
        gold = levelRecord(*building).getInt(fmt::format("para{}", booster->pricePara));
    } else {
        if (itemOfUuid(player, goods) != booster->item) return refusal("102198");
        price.items[booster->item] = 1;
    }
    if (const char* why = charge(player, price, false, gold)) return refusal(why);
    const int seconds = switchOf("building_base", "k6");
    const bool rescues = booster->type == kRescueStation;
    const double factor = rescues ? 0 : outputFactor(player, *producer(building->getInt("itemId")), call.now);
    const double made = madeIn(*building, factor, call.now);
    building->setObject(number(inMilliseconds(call.now) + (seconds > 0 ? seconds : 86400) * 1000.), "effectTime");
    if (rescues) {
        hastenRescue(player, call.now);
    } else {
        keepMade(*building, made, factor, call.now);
        Array* moved = Array::create();
        moved->addObject(timeOfStore(*building));
        tellTimes(moved, call.pushes);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(building->objectForKey("effectTime"), "effectTime");
    reply->set("gold", goldOf(player));
    return reply;
}

// For its price in food the diner serves some hours; clients find the times among the player's states.
static Dictionary* serve(Call& call) {
    Player& player = call.player;
    const Dictionary* diner = buildingOfUuid(player, call.params.getString("uuid"));
    if (!diner || diner->getInt("itemId") != kDiner || diner->getInt("level") < 1) return refusal(kOddRequest);
    if (queueOfBuilding(player, diner->getString("uuid"))) return refusal(kBusy);
    Dictionary& states = player.section("effectState");
    if (const Dictionary* last = states.getDictionary(kDinerServing); last && last->getDouble("endTime") > call.now * 1000)
        return refusal("78000024");
    const Dictionary& level = levelRecord(*diner);
    Price price;
    price.resources[3] = level.getInt("para3");
    if (const char* why = charge(player, price)) return refusal(why);
    Dictionary* serving = Dictionary::create();
    serving->setObject(number(inMilliseconds(call.now)), "startTime");
    serving->setObject(number(inMilliseconds(call.now) + level.getInt("para2") * 1000.), "endTime");
    serving->set("currCost", level.getInt("para1"));
    states.setObject(serving, kDinerServing);
    call.push("push.city.refresh", amounts(player));
    return copyOf(*serving);
}

// --- building

int highestPossible(int type) {
    const int highest = switchOf("player_max", type == kMissileSilo ? "k6" : "k3");
    return highest > 0 ? highest : INT_MAX;
}

// A building at work can't be raised: its queue's kind, by type.
static int workOf(int type) {
    constexpr std::pair<int, int> workers[] = {{kInstitute, kResearch},
                                               {kHospital, kHealing},
                                               {kTrapWorks, kTraps},
                                               {kInfantryBarracks, kInfantry},
                                               {kVehicleFactory, kVehicles},
                                               {kGunneryRange, kGunners},
                                               {kZombiePens, kZombies}};
    for (auto [building, queue] : workers)
        if (building == type) return queue;
    return -1;
}

static void complete(Player& player, Dictionary& building, double end, std::vector<Message>& pushes) {
    const int type = building.getInt("itemId"), level = building.getInt("level") + 1;
    const Dictionary& record = levelRecord(type, level);
    if (producer(type)) {
        // A new level begins with an empty store.
        save(player, building, end, pushes);
        building.setObject(number(inMilliseconds(end)), "refreshTime");
    }
    if (type == kWall) strengthen(player, record.getInt("para2") - levelRecord(building).getInt("para2"));
    building.set("level", level);
    if (type == kHeadquarters && level == switchOf("shield_base_2")) endState(player, stateIds::kNewcomersShield);
    const bool isNews = level > building.getInt("paidLevel");
    if (isNews) gainExp(player, record.getInt("exp"), pushes);
    tellPower(player, pushes);
    const int powerBefore = level > 1 ? levelRecord(type, level - 1).getInt("power") : 0;
    happened(player, {Deed::built, 1, type, level});
    if (isNews) happened(player, {Deed::gainedPower, record.getInt("power") - powerBefore, Deed::built});
}

static void removeBuilding(Player& player, const std::string& uuid) { player.list("building").removeObject(buildingOfUuid(player, uuid)); }

// Each level grants its EXP and points once. So what is torn down leaves word how far it had come, and the next of its kind goes on there.
static void raze(Player& player, const Dictionary& building) {
    const int paid = std::max(building.getInt("level"), building.getInt("paidLevel"));
    if (paid > 0) player.list("_razed").addObject(wireOf({{"itemId", building.getInt("itemId")}, {"paidLevel", paid}}));
    removeBuilding(player, building.getString("uuid"));
}
static void succeedRazed(Player& player, Dictionary& building) {
    Dictionary* highest = nullptr;
    for (Dictionary* razed : rows(player.list("_razed")))
        if (razed->getInt("itemId") == building.getInt("itemId") && (!highest || razed->getInt("paidLevel") > highest->getInt("paidLevel")))
            highest = razed;
    if (!highest) return;
    building.set("paidLevel", highest->getInt("paidLevel"));
    player.list("_razed").removeObject(highest);
}

static Dictionary* newBuilding(int type, int pos) {
    Dictionary* building = Dictionary::create();
    building->set("itemId", type);
    building->set("pos", pos);
    building->set("level", 0);
    return building;
}
static void addBuilding(Player& player, Dictionary& building) {
    const int serial = player.state->getInt("_buildings") + 1;
    player.state->set("_buildings", serial);
    building.set("uuid", "building" + std::to_string(serial));
    player.list("building").addObject(&building);
}

// Starts the next level, or has it at once ("gold" 1). With "gold" 2, gold buys what is missing.
static Dictionary* raise(Call& call, Dictionary& building) {
    Player& player = call.player;
    const int way = call.params.getInt("gold");
    const Dictionary& next = levelRecord(building, 1);
    if (way < 0 || way > 2) return refusal(kOddRequest);
    if (next.count() == 0 || building.getInt("level") >= highestPossible(building.getInt("itemId")) ||
        !hasBuildings(player, next.getString("building")))
        return refusal(kLocked);
    const std::string sciences = next.getString("science");
    for (std::string_view science : splitText(sciences, ";"))
        if (!science.empty() && scienceLevel(player, toInt(science)) < 1) return refusal(kLocked);
    const int seconds = std::max(1, shortened(next.getInt("time"), effect(player, effectIds::kBuildingSpeed, call.now)));
    Dictionary* queue = way == 1 ? nullptr : freeQueue(player, kBuilding, call.now);
    if (way != 1 && !queue) return refusal("E100009");
    const Price price(next);
    if (const char* why = charge(player, price, way != 0, way == 1 ? goldForTime(seconds) : 0)) return refusal(why);

    const bool isNew = building.getInt("level") == 0;
    if (isNew) {
        addBuilding(player, building);
        succeedRazed(player, building);
    }
    if (building.getInt("itemId") == kDiner) player.section("effectState").removeObjectForKey(kDinerServing);
    Dictionary* reply;
    if (way == 1) {
        complete(player, building, call.now, call.pushes);
        reply = buildingInfo(player, building);
    } else {
        Dictionary* job = Dictionary::create();
        job->set("building", building.getString("uuid"));
        job->set("opType", isNew ? 0 : 1);
        job->setObject(price.toRecord(), "paid");
        begin(*queue, call.now, seconds, job);
        reply = queueInfo(player, *queue);
    }
    // Clients have taken the price already, and may since have heard an amount from before it.
    Array* items = Array::create();
    for (auto [item, count] : price.items) items->addObject(addItem(player, item, 0));
    reply->set("remainGold", goldOf(player));
    reply->setObject(amounts(player), "resource");
    reply->setObject(items, "items");
    return reply;
}

static Dictionary* create(Call& call) {
    const int type = call.params.getInt("itemId"), pos = call.params.getInt("pos", -1);
    const Dictionary& record = *configRecord(std::to_string(type));
    if (levelRecord(type, 1).getInt("itemId") != type) return refusal(kOddRequest);
    if (!canStand(call.player, type, pos) || buildingAt(call.player, pos) || countOf(call.player, type) >= record.getInt("num", 1))
        return refusal(kLocked);
    return raise(call, *newBuilding(type, pos));
}

static Dictionary* upgrade(Call& call) {
    Dictionary* building = buildingOfUuid(call.player, call.params.getString("uuid"));
    if (!building) return refusal(kOddRequest);
    const int work = workOf(building->getInt("itemId"));
    if (queueOfBuilding(call.player, building->getString("uuid")) || (work >= 0 && queueAtWork(call.player, work))) return refusal(kBusy);
    return raise(call, *building);
}

static Dictionary* tearDown(Call& call) {
    Player& player = call.player;
    Dictionary* building = buildingOfUuid(player, call.params.getString("uuid"));
    if (!building) return refusal(kOddRequest);
    if (configRecord(building->getString("itemId"))->getInt("num", 1) <= 1) return refusal(kLocked);
    const int work = workOf(building->getInt("itemId"));
    if (queueOfBuilding(player, building->getString("uuid")) || (work >= 0 && queueAtWork(player, work))) return refusal(kBusy);
    Dictionary* queue = freeQueue(player, kBuilding, call.now);
    if (!queue) return refusal("E100009");
    Dictionary* job = Dictionary::create();
    job->set("building", building->getString("uuid"));
    job->set("opType", 2);
    begin(*queue, call.now, tearingTime(*building), job);
    Dictionary* reply = queueInfo(player, *queue);
    reply->removeObjectForKey("itemObj");
    return reply;
}

// Two buildings change places, or one goes to an empty site. Any two of the inner city may swap; an empty site takes only what can be
// built on it, for it may be the one place of something else.
static Dictionary* move(Call& call) {
    Player& player = call.player;
    const int pos1 = call.params.getInt("pos1", -1), pos2 = call.params.getInt("pos2", -1);
    Dictionary *first = buildingAt(player, pos1), *second = buildingAt(player, pos2);
    if (pos1 == pos2 || (!first && !second)) return refusal(kOddRequest);
    auto mayGo = [&](const Dictionary* building, int pos) { return !building || canStand(player, building->getInt("itemId"), pos); };
    const bool innerSwap = first && second && citySites::isInner(pos1) && citySites::isInner(pos2);
    if (!innerSwap && !(mayGo(first, pos2) && mayGo(second, pos1))) return refusal(kLocked);
    Price price;
    price.items[itemIds::kMovingPermit] = 1;
    if (const char* why = charge(player, price, call.params.getInt("gold") > 0)) return refusal(why);
    if (first) first->set("pos", pos2);
    if (second) second->set("pos", pos1);
    Dictionary* reply = Dictionary::create();
    reply->set("pos1", pos1);
    reply->set("pos2", pos2);
    reply->set("count", itemCount(player, itemIds::kMovingPermit));
    reply->set("remainGold", goldOf(player));
    return reply;
}

// --- the ends of a job

Dictionary* buildingAfter(Player& player, const Dictionary& job) {
    const Dictionary* building = buildingOfUuid(player, job.getString("building"));
    if (!building) return nullptr;
    Dictionary* after = copyOf(*building);
    if (job.getInt("opType") != 2) after->set("level", building->getInt("level") + 1);
    return buildingInfo(player, *after);
}

void finishBuilding(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes) {
    const std::string uuid = job.getString("building");
    Dictionary* building = buildingOfUuid(player, uuid);
    if (!building) return;
    if (job.getInt("opType") != 2) return complete(player, *building, end, pushes);
    save(player, *building, end, pushes);
    raze(player, *building);
    happened(player, {Deed::toreDown});
    tellPower(player, pushes);
}

void cancelBuilding(Player& player, const Dictionary& job) {
    const Dictionary* building = buildingOfUuid(player, job.getString("building"));
    if (building && building->getInt("level") == 0) raze(player, *building);
}

static constexpr HandlerRow handlers[] = {
    {"build.collect", collect},
    {"build.consume.food.upgrade", serve},
    {"build.create", create},
    {"build.destroy", tearDown},
    {"build.info", cityInfo},
    {"build.move", move},
    {"build.upgrade", upgrade},
    {"building.addOutPut", boost},
    {"tile.open", openTile},
};

void placeBuilding(Player& player, int type, int pos, int level, double now) {
    int defence = 0;
    if (const Dictionary* old = buildingAt(player, pos)) {
        if (old->getInt("itemId") == kWall) defence -= levelRecord(*old).getInt("para2");
        removeBuilding(player, old->getString("uuid"));
    }
    Dictionary* building = newBuilding(type, pos);
    building->set("level", level);
    if (producer(type)) building->setObject(number(inMilliseconds(now)), "refreshTime");
    if (type == kWall) defence += levelRecord(*building).getInt("para2");
    strengthen(player, defence);
    addBuilding(player, *building);
}

static void startCity(Player& player, double now) {
    for (auto [pos, type] : startEntries("building")) placeBuilding(player, type, pos, 1, now);
}

void addBuildingRules(Rules& rules) {
    rules.add(handlers);
    rules.add(StartRow{startCity});
    rules.add(FollowRow{followOutput});
    rules.add(InitRow{[](Player& player, double, Dictionary& init) { init.setObject(allBuildings(player), "building"); }});
}

}  // namespace server
