// Making materials: orders run one after another in a queue of their own, also while the player is away, until he collects them. The
// job's "orders" are {item, start, end}, in UTC milliseconds; the queue's times are those of the first.
#include "engine/base/convert.h"
#include "equipment.h"
#include "equipmentStore.h"
#include "server/city/city.h"
#include "server/queue/queues.h"
#include "server/stock.h"

namespace server {
using enum EquipmentMethod;

constexpr const char* kFull = "equip_places_full";

int materialPlaces(Player& player) { return player.section("_equipment").getInt("places", switchOf("equip_places", "k1")); }

// A speed-up has moved the queue's end alone: then nothing behind the first order has begun, and all of it moves along.
static std::vector<Dictionary*> ordersOf(const Dictionary& queue) {
    std::vector<Dictionary*> orders = rows(*queue.getDictionary("job")->getArray("orders"));
    const double earlier = orders[0]->getDouble("end") - queue.getDouble("updateTime");
    for (size_t i = 0; earlier != 0 && i < orders.size(); ++i)
        for (const char* key : {"start", "end"})
            if (i || key == std::string_view("end")) orders[i]->setObject(number(orders[i]->getDouble(key) - earlier), key);
    return orders;
}

Dictionary* materialsInWork(Player& player, const Dictionary& job) {
    if (const Dictionary* queue = queueAtWork(player, kMaterials)) ordersOf(*queue);
    std::string all;
    int done = 0;
    for (Dictionary* order : rows(*job.getArray("orders"))) {
        all += (all.empty() ? "" : ";") + order->getString("item");
        done += order->getDouble("end") <= turnTime() * 1000;
    }
    Dictionary* made = Dictionary::create();
    made->set("itemId", toInt(all));
    made->set("allId", all);
    made->set("para", done);
    return made;
}

// A set that is made of it, and whose Armory level has been reached.
static bool mayMake(Player& player, int material, const std::string& suit) {
    for (auto& [id, entry] : *configGroup("suit_equip")) {
        const auto& record = *static_cast<Dictionary*>(entry);
        const std::string made = record.getString("materialSeriesId");
        if ((!suit.empty() && record.getString("suitid") != suit) || record.getInt("unlock") > highestLevel(player, kArmory)) continue;
        if (std::ranges::any_of(splitText(made, "|"), [&](std::string_view each) { return toInt(each) == material; })) return true;
    }
    return false;
}

static int secondsToMake(int material) { return configRecord(std::to_string(material))->getInt("para3"); }

static Dictionary* order(Call& call) {
    Player& player = call.player;
    const std::string items = call.params.getString("itemId"), suit = call.params.getString("suitId");
    std::vector<int> wanted;
    for (std::string_view item : splitText(items, "|")) wanted.push_back(toInt(item));
    if (!highestLevel(player, kArmory)) return refusal(kOddRequest);
    for (int item : wanted)
        if (item < 1 || !mayMake(player, item, suit)) return refusal(kOddRequest);
    Dictionary* queue = queueAtWork(player, kMaterials);
    const std::vector<Dictionary*> waiting = queue ? ordersOf(*queue) : std::vector<Dictionary*>();
    if (waiting.size() + wanted.size() > size_t(materialPlaces(player))) return refusal(kFull);

    double start = std::max(inMilliseconds(call.now), waiting.empty() ? 0 : waiting.back()->getDouble("end"));
    Array* orders = queue ? queue->getDictionary("job")->getArray("orders") : Array::create();
    for (int item : wanted) {
        Dictionary* entry = Dictionary::create();
        entry->set("item", item);
        entry->setObject(number(start), "start");
        start += secondsToMake(item) * 1000.;
        entry->setObject(number(start), "end");
        orders->addObject(entry);
    }
    if (!queue) {
        queue = freeQueue(player, kMaterials, call.now);
        if (!queue) return refusal(kOddRequest);
        Dictionary* job = Dictionary::create();
        job->setObject(orders, "orders");
        begin(*queue, call.now, secondsToMake(wanted[0]), job);
    }
    Dictionary* reply = Dictionary::create();
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}
Dictionary* createTool(Call& call) { return order(call); }

// Only one that hasn't begun.
static Dictionary* cancelOrder(Call& call) {
    Dictionary* queue = queueAtWork(call.player, kMaterials);
    if (!queue) return refusal(kOddRequest);
    const std::vector<Dictionary*> orders = ordersOf(*queue);
    const size_t index = call.params.getInt("index");
    if (index < 1 || index >= orders.size() || orders[index]->getDouble("start") <= call.now * 1000) return refusal(kOddRequest);
    const double length = orders[index]->getDouble("end") - orders[index]->getDouble("start");
    for (size_t i = index + 1; i < orders.size(); ++i)
        for (const char* key : {"start", "end"}) orders[i]->setObject(number(orders[i]->getDouble(key) - length), key);
    queue->getDictionary("job")->getArray("orders")->removeObjectAtIndex(index);
    return queueInfo(call.player, *queue);
}

static Dictionary* collectFirst(Call& call) {
    Player& player = call.player;
    Dictionary* queue = queueOfUuid(player, call.params.getString("quuid"));
    if (!queue || queue->getInt("type") != kMaterials || !queue->has("job") || !isOver(*queue, call.now)) return refusal(kOddRequest);
    const std::vector<Dictionary*> orders = ordersOf(*queue);
    Dictionary* reply = Dictionary::create();
    reply->setObject(addItem(player, orders[0]->getInt("item"), 1), "add");
    if (orders.size() > 1) {
        for (auto [key, time] : {std::pair("start", "startTime"), std::pair("end", "updateTime")})
            queue->setObject(number(orders[1]->getDouble(key)), time);
        queue->getDictionary("job")->getArray("orders")->removeObjectAtIndex(0);
    } else clear(*queue);
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}

static Dictionary* buyMaterialPlace(Call& call) {
    Player& player = call.player;
    const int places = materialPlaces(player);
    if (places >= switchOf("equip_places", "k2")) return refusal(kOddRequest);
    const std::string prices = switches().getString("equip_place_prices");
    for (std::string_view entry : splitText(prices, ";")) {
        const auto parts = splitText(entry, "|");
        if (toInt(parts[0]) != places || parts.size() != 2) continue;
        if (const char* why = chargeGold(player, toInt(parts[1]))) return refusal(why);
        player.section("_equipment").set("places", places + 1);
        Dictionary* reply = Dictionary::create();
        reply->set("unlockMaterialNum", places + 1);
        reply->set("gold", goldOf(player));
        return reply;
    }
    return refusal(kOddRequest);
}

MethodRule materialRule(EquipmentMethod method) {
    switch (method) {
        case makeMaterial:
        case makeMaterials: return order;
        case cancelMaterial: return cancelOrder;
        case collectMaterial: return collectFirst;
        case buyPlace: return buyMaterialPlace;
        default: return nullptr;
    }
}

}  // namespace server
