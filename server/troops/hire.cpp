// The hire camp offers a squad of each kind of soldier, and those who are only for hire. They have their plain cost and
// time, need no science, and come by a queue of their own. What makes training cheaper counts for those who come at once.
// The state's "_hire" holds the shop as clients are told of it, and how many were made.
#include "engine/base/convert.h"
#include "records/troops/soldierIds.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/heroes/heroes.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "units.h"
#include <cmath>
#include <random>

namespace server {

constexpr int kRenewal = 8 * 3600;
constexpr int kEarly = 5;  // seconds: clients ask by themselves when their countdown ends, and that must cost nothing

// Those that the camp's level opens, the best last.
static std::vector<const Dictionary*> squadsOf(Player& player) {
    std::vector<const Dictionary*> squads;
    for (auto& [id, row] : *configGroup("hire"))
        if (auto* squad = static_cast<Dictionary*>(row); squad->getInt("lv") <= std::max(1, highestLevel(player, kHireCamp)))
            squads.push_back(squad);
    return squads;
}

static void makeOffers(Player& player) {
    Dictionary& shop = player.section("_hire");
    const int round = shop.getInt("round") + 1;
    const std::vector<const Dictionary*> squads = squadsOf(player);
    std::mt19937 dice(unsigned(toLong(player.uid) * 1000 + round));
    const auto offerOf = [&](const std::string& squad, int kind, int unit, int about) {
        Dictionary* item = Dictionary::create();
        item->set("configId", fmt::format("{}-{}-{}", squad, kind, round));
        item->set("armyId", std::to_string(unit));
        item->set("num", about * int(15 + dice() % 11) / 20);
        item->set("state", 0);
        return item;
    };
    Array* items = Array::create();
    for (int first : soldierIds::kFirstOfClasses) {
        if (squads.empty()) break;
        const bool isLesser = dice() % 3 == 0 && squads.size() > 1;
        const Dictionary& squad = *squads[squads.size() - 1 - isLesser];
        items->addObject(offerOf(squad.getString("id"), first, first + squad.getInt("tier") - 1, squad.getInt("num")));
    }
    for (const Dictionary* unit : allUnits()) {
        if (!unit->has("hire_level") || unit->getInt("hire_level") > highestLevel(player, kHireCamp)) continue;
        items->addObject(offerOf("only", unit->getInt("id"), unit->getInt("id"), unit->getInt("hire_num")));
    }
    shop.set("round", round);
    shop.setObject(items, "items");
}

static bool renewIfDue(Player& player, double now) {
    Dictionary& shop = player.section("_hire");
    if (shop.getDouble("nextFreeReFresh") > now + kEarly) return false;
    shop.setObject(number(std::floor(now) + kRenewal), "nextFreeReFresh");
    makeOffers(player);
    return true;
}

// New offers get dearer with each time that day.
static Dictionary* shopInfo(Player& player, double now) {
    Dictionary& shop = player.section("_hire");
    if (const int today = dayOf(now); shop.getInt("day") != today) {
        shop.set("day", today);
        shop.set("refreshTimes", 0);
    }
    const std::vector<const Dictionary*> squads = squadsOf(player);
    Dictionary* info = copyOf(shop);
    for (const char* own : {"day", "round"}) info->removeObjectForKey(own);
    info->set("gridNum", shop.getArray("items") ? int(shop.getArray("items")->count()) : 0);
    info->set("refreshGold", squads.empty() ? 0 : squads.back()->getInt("gold") * (1 + std::min(shop.getInt("refreshTimes"), 9)));
    return info;
}

static Dictionary* refresh(Call& call) {
    Player& player = call.player;
    if (highestLevel(player, kHireCamp) == 0) return refusal("171086");
    if (!renewIfDue(player, call.now) && !call.params.getBool("free")) {
        const Dictionary* before = shopInfo(player, call.now);
        if (const char* why = chargeGold(player, before->getInt("refreshGold"))) return refusal(why);
        player.section("_hire").set("refreshTimes", before->getInt("refreshTimes") + 1);
        makeOffers(player);
    }
    Dictionary* reply = shopInfo(player, call.now);
    reply->set("diamond", goldOf(player));
    return reply;
}

static Dictionary* hire(Call& call) {
    Player& player = call.player;
    if (highestLevel(player, kHireCamp) == 0) return refusal("171086");
    Dictionary* offer = nullptr;
    if (Array* items = player.section("_hire").getArray("items"))
        for (Dictionary* item : rows(*items))
            if (item->getString("configId") == call.params.getString("itemId") && !item->getBool("state")) offer = item;
    if (!offer) return refusal("88160002");
    Dictionary* queue = freeQueue(player, kHiring, call.now);
    if (!queue) return refusal("102152");
    const Dictionary& unit = *configRecord(offer->getString("armyId"));
    const int count = offer->getInt("num"), seconds = unit.getInt("time") * count;
    const bool atOnce = call.params.getBool("useGold");
    const auto effects = [&](int number) { return effect(player, number); };
    const UnitCost each = atOnce ? withCheaperTraining(plainCost(unit), hasLeader(player), effects) : plainCost(unit);
    const Price price = priceOf(UnitBill(each, count));
    if (const char* why = charge(player, price, atOnce || call.params.getBool("goldRes"), atOnce ? goldForTime(seconds) : 0))
        return refusal(why);
    offer->set("state", 1);
    Dictionary* job = copyOf(*offer);
    job->setObject(price.toRecord(), "paid");
    begin(*queue, call.now, atOnce ? 0 : seconds, job);
    Dictionary* reply = Dictionary::create();
    reply->set("diamond", goldOf(player));
    reply->setObject(amounts(player), "res");
    reply->setObject(queueInfo(player, *queue), "queue");
    reply->setObject(shopInfo(player, call.now), "hireArmyShop");
    return reply;
}

static Dictionary* complete(Call& call) {
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!queue || queue->getInt("type") != kHiring) return refusal(kOddRequest);
    Dictionary* reply = Dictionary::create();
    const CCSafeObject<Dictionary> job = queue->getDictionary("job");
    if (!job) return reply;  // they have come already
    if (!isOver(*queue, call.now)) return refusal(kOddRequest);
    clear(*queue);
    reply->set("result", 1);
    reply->set("armyId", job->getString("armyId"));
    reply->set("configId", job->getString("configId"));
    reply->set("free", addUnits(call.player, job->getString("armyId"), job->getInt("num")));
    tellPower(call.player, call.pushes);
    happened(call.player, {Deed::trained, job->getInt("num"), job->getInt("armyId"), tierOf(job->getInt("armyId"))});
    return reply;
}

constexpr HandlerRow hireHandlers[] = {
    {"hire.army", hire},
    {"hire.army.complete", complete},
    {"hire.army.cross.refresh", [](Call& call) { return shopInfo(call.player, call.now); }},
    {"hire.army.refresh", refresh},
};

static void fillHireShop(Player& player, double now, Dictionary& init) {
    renewIfDue(player, now);
    init.setObject(shopInfo(player, now), "hireArmyShop");
}

void addHireRules(Rules& rules) {
    rules.add(hireHandlers);
    rules.add(InitRow{fillHireShop});
}

}  // namespace server
