#include "queues.h"
#include "engine/base/convert.h"
#include "server/allianceservices/help.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/equipment/equipment.h"
#include "server/exploration/exploration.h"
#include "server/lord/commander.h"
#include "server/research/science.h"
#include "server/stock.h"
#include "server/troops/army.h"
#include <cmath>

namespace server {

// What the kinds of jobs differ in. One without `finish` waits for the player to collect it.
struct Work {
    int type;
    int speedUps;                                                // "type2" of the items that fit, besides those for all
    Dictionary* (*made)(Player& player, const Dictionary& job);  // as clients are told
    void (*finish)(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes) = nullptr;
    void (*cancel)(Player& player, const Dictionary& job) = nullptr;
    double priceFactor = 1;  // of its time
};
constexpr Work works[] = {
    {kBuilding, 7, buildingAfter, finishBuilding, cancelBuilding},
    {kInfantry, 3, unitsInWork},
    {kTraps, 5, unitsInWork},
    {kHealing, 4, unitsInWork, nullptr, cancelHealing},
    {kResearch, 6, unitsInWork, finishScience},
    {kVehicles, 3, unitsInWork},
    {kGunners, 3, unitsInWork},
    {kZombies, 3, unitsInWork},
    {kForging, 8, pieceInWork},
    {kFlying, 9, flightInWork, endFlight, cancelFlight, kFlightPriceFactor},
    {kHiring, 3, unitsInWork},
    {kMaterials, 8, materialsInWork},
    {kRescuing, 0, unitsInWork, finishRescue},
    {kMissiles, 0, unitsInWork},
};
static const Work* workOf(const Dictionary& queue) {
    for (auto& work : works)
        if (work.type == queue.getInt("type")) return &work;
    return nullptr;
}

constexpr int kEarly = 2;  // seconds: clients' clocks differ a little

// --- look-ups

Dictionary* freeQueue(Player& player, int type, double now) {
    for (Dictionary* queue : rows(player.list("queue"))) {
        const double rentEnd = queue->getDouble("endTime");
        if (queue->getInt("type") == type && !queue->has("job") && (rentEnd == 0 || rentEnd > now * 1000)) return queue;
    }
    return nullptr;
}
Dictionary* queueOfUuid(Player& player, const std::string& uuid) {
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getString("uuid") == uuid) return queue;
    return nullptr;
}
const Dictionary* queueAtWork(const Player& player, int type) {
    for (const Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == type && queue->has("job")) return queue;
    return nullptr;
}
Dictionary* queueAtWork(Player& player, int type) { return const_cast<Dictionary*>(queueAtWork(std::as_const(player), type)); }
Dictionary* queueOfBuilding(Player& player, const std::string& building) {
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == kBuilding && queue->has("job") && queue->getDictionary("job")->getString("building") == building)
            return queue;
    return nullptr;
}

// --- jobs

void begin(Dictionary& queue, double now, int seconds, Dictionary* job) {
    queue.setObject(number(inMilliseconds(now)), "startTime");
    queue.setObject(number(inMilliseconds(now) + seconds * 1000.), "updateTime");
    queue.setObject(job, "job");
}
void clear(Dictionary& queue) {
    if (const Dictionary* job = queue.getDictionary("job")) jobEnded(*job);
    for (const char* key : {"startTime", "updateTime", "job"}) queue.removeObjectForKey(key);
}
bool isOver(const Dictionary& queue, double now) { return queue.getDouble("updateTime") <= (now + kEarly) * 1000; }

static void finish(Player& player, Dictionary& queue, double end, std::vector<Message>& pushes) {
    const CCSafeObject<Dictionary> job = queue.getDictionary("job");
    const Work* work = workOf(queue);
    if (work && !work->finish) {
        queue.setObject(number(inMilliseconds(end)), "updateTime");
        return jobEnded(*job);
    }
    clear(queue);
    if (work) work->finish(player, *job, end, pushes);
}

void hasten(Player& player, Dictionary& queue, double seconds, double now) {
    const double end = queue.getDouble("updateTime") - seconds * 1000;
    queue.setObject(number(end), "updateTime");
    if (end <= now * 1000) finish(player, queue, now, player.pushes);
    else jobHastened(*queue.getDictionary("job"), end / 1000);
}

// Of the jobs that end by themselves.
static Dictionary* firstToEnd(Player& player) {
    Dictionary* first = nullptr;
    for (Dictionary* queue : rows(player.list("queue"))) {
        const Work* work = queue->has("job") ? workOf(*queue) : nullptr;
        if (work && work->finish && (!first || queue->getDouble("updateTime") < first->getDouble("updateTime"))) first = queue;
    }
    return first;
}
static double nextEnd(Player& player) {
    const Dictionary* first = firstToEnd(player);
    return first ? first->getDouble("updateTime") / 1000 : 0;
}

// What has ended is done in the order of its ends, as one may change what the next one gives.
static void finishDue(Player& player, double now, std::vector<Message>& pushes) {
    for (Dictionary* first; (first = firstToEnd(player)) && first->getDouble("updateTime") / 1000 <= now;)
        finish(player, *first, first->getDouble("updateTime") / 1000, pushes);
}

Dictionary* queueInfo(Player& player, const Dictionary& queue) {
    Dictionary* info = copyOf(queue);
    info->removeObjectForKey("job");
    for (const char* key : {"startTime", "updateTime"})
        if (!queue.has(key)) info->set(key, 0);
    const Work* work = workOf(queue);
    const Dictionary* job = queue.getDictionary("job");
    info->set("isHelped", int(job && job->has("help")));
    info->set("reduceSec", job ? job->getInt("reduceSec") : 0);
    if (job && work) info->setObject(work->made(player, *job), "itemObj");
    return info;
}

static Dictionary* nameOf(const Dictionary& queue) {
    Dictionary* reply = Dictionary::create();
    reply->set("qid", queue.getInt("qid"));
    reply->set("type", queue.getInt("type"));
    return reply;
}

// --- requests

static Dictionary* finishQueue(Call& call) {
    Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!queue) return refusal(kOddRequest);
    if (queue->has("job")) {
        if (!isOver(*queue, call.now)) return refusal(kOddRequest);
        finish(call.player, *queue, call.now, call.pushes);
    }
    return nameOf(*queue);
}

static Dictionary* cancelQueue(Call& call) {
    Player& player = call.player;
    Dictionary* queue = queueOfUuid(player, call.params.getString("uuid"));
    if (!queue || !queue->has("job") || queue->getDouble("updateTime") <= call.now * 1000) return refusal(kOddRequest);
    const CCSafeObject<Dictionary> job = queue->getDictionary("job");
    clear(*queue);
    if (const Work* work = workOf(*queue); work && work->cancel) work->cancel(player, *job);
    Dictionary* reply = Dictionary::create();
    reply->setObject(nameOf(*queue), "queue");
    Array* goods = Array::create();
    if (const Dictionary* paid = job->getDictionary("paid")) {
        const Price price(*paid);
        giveBack(player, price);
        for (auto [item, count] : price.items) {
            Dictionary* held = addItem(player, item, 0);
            if (queue->getInt("type") == kForging && !isMaterial(item)) reply->setObject(held, "costItem");
            else goods->addObject(held);
        }
    }
    reply->setObject(amounts(player), "resource");
    reply->setObject(goods, queue->getInt("type") == kForging ? "material" : "goods");
    return reply;
}

static Dictionary* speedUpReply(Call& call, Dictionary& queue, int seconds) {
    CCSafeObject<Dictionary> job = queue.getDictionary("job");
    if (job) hasten(call.player, queue, seconds, call.now);
    Dictionary* reply = nameOf(queue);
    const bool isDone = !queue.has("job") || queue.getDouble("updateTime") <= call.now * 1000;
    reply->setObject(number(queue.getDouble("startTime")), "startTime");
    reply->setObject(number(queue.has("job") ? queue.getDouble("updateTime") : inMilliseconds(call.now)), "updateTime");
    reply->set("finished", isDone);
    if (isDone && job && queue.getInt("type") == kHealing) finishHealing(call.player, queue);
    reply->set("remainGold", goldOf(call.player));
    if (isDone && job && queue.getInt("type") == kResearch) {
        Dictionary* science = scienceInfo(call.player, job->getInt("itemId"));
        science->set("sciencePower", sciencePower(call.player));
        reply->setObject(science, "itemObj");
    }
    return reply;
}

static int secondsOf(const Dictionary& queue, int item) {  // 0: the item doesn't fit
    const Dictionary* record = configRecord(std::to_string(item));
    const Work* work = workOf(queue);
    const int kind = record->getInt("type2");
    if (record->getInt("type") != 2 || !work || (kind != 1 && kind != work->speedUps)) return 0;
    const std::string para = record->getString("para");
    const auto parts = splitText(para, ";");
    return parts.size() > 2 ? toInt(parts[2]) : 0;
}

static int secondsLeft(const Dictionary& queue, double now) {
    return int(std::clamp(queue.getDouble("updateTime") / 1000 - now, 0., double(INT_MAX)));
}
static int times(int seconds, int count) { return int(std::min<long long>((long long)seconds * count, INT_MAX)); }

// With items, with gold, or free of charge shortly before the end.
static Dictionary* speedUp(Call& call) {
    Player& player = call.player;
    Dictionary* queue = queueOfUuid(player, call.params.getString("qUUID"));
    if (!queue) return refusal(kOddRequest);
    const std::string uuid = call.params.getString("itemUUID");
    const int item = itemOfUuid(player, uuid), count = call.params.getInt("count", 1), left = secondsLeft(*queue, call.now);
    if (!queue->has("job") || left == 0) {
        // It ended while the request was under way: nothing is taken, and the client learns what it still has.
        if (item) call.push("push.item.add", addItem(player, item, 0));
        return speedUpReply(call, *queue, 0);
    }
    if (!uuid.empty()) {
        const int seconds = secondsOf(*queue, item);
        if (seconds <= 0 || count < 1 || chargeItem(player, item, count)) return refusal("102198");
        happened(player, {Deed::usedItem, count, item});
        happened(player, {Deed::spedUp, std::min(left, times(seconds, count)), queue->getInt("type")});
        return speedUpReply(call, *queue, times(seconds, count));
    }
    const int free = freeTime(player, queue->getInt("type"), call.now);
    if (free <= 0 || left > free + kEarly) {
        const Work* work = workOf(*queue);
        const int price = int(std::ceil(goldForTime(left - kEarly) * (work ? work->priceFactor : 1)));
        if (call.params.getInt("isGold") < price) return refusal(kOddRequest);
        if (const char* why = chargeGold(player, price)) return refusal(why);
        happened(player, {Deed::spedUp, left, queue->getInt("type")});
    }
    return speedUpReply(call, *queue, left + 1);
}

// "200200;3|200202;1": what the player doesn't hold of them is bought.
static Dictionary* speedUpWithItems(Call& call) {
    Player& player = call.player;
    Dictionary* queue = queueOfUuid(player, call.params.getString("qUUID"));
    const auto items = pairs(call.params.getString("itemIDs"));
    if (!queue || items.empty()) return refusal(kOddRequest);
    Price price;
    int seconds = 0;
    for (auto [item, count] : items) {
        const int each = secondsOf(*queue, item);
        if (each <= 0 || count < 1 || count > 10000) return refusal("102198");
        price.items[item] += count;
        seconds = int(std::min<long long>((long long)seconds + times(each, count), INT_MAX));
    }
    if (!queue->has("job") || secondsLeft(*queue, call.now) == 0) {
        for (auto [item, count] : price.items) call.push("push.item.add", addItem(player, item, 0));
        return speedUpReply(call, *queue, 0);
    }
    if (const char* why = charge(player, price, true)) return refusal(why);
    for (auto [item, count] : price.items) happened(player, {Deed::usedItem, count, item});
    happened(player, {Deed::spedUp, std::min(secondsLeft(*queue, call.now), seconds), queue->getInt("type")});
    return speedUpReply(call, *queue, seconds);
}

static Dictionary* rent(Call& call) {
    Player& player = call.player;
    Dictionary* queue = queueOfUuid(player, call.params.getString("qUUID"));
    const int unit = switchOf("building_base", "k8"), seconds = call.params.getInt("rentTime");
    if (!queue || unit <= 0 || seconds <= 0 || queue->getDouble("endTime") == 0) return refusal(kOddRequest);
    // Its second line comes with a month card.
    if (queue->getInt("type") == kResearch) return refusal(kOddRequest);
    const long long units = (seconds + (long long)unit - 1) / unit, price = units * switchOf("building_base", "k9");
    if (const char* why = chargeGold(player, price)) return refusal(why);
    extendRent(*queue, double(units) * unit, call.now);
    Dictionary* reply = Dictionary::create();
    reply->set("gold", goldOf(player));
    reply->setObject(queueInfo(player, *queue), "queue");
    return reply;
}
void extendRent(Dictionary& queue, double seconds, double now) {
    queue.setObject(number(std::max(queue.getDouble("endTime"), inMilliseconds(now)) + seconds * 1000), "endTime");
}

static Dictionary* open(Call& call) {
    const Dictionary* queue = queueOfUuid(call.player, call.params.getString("uuid"));
    if (!queue) return refusal(kOddRequest);
    // Each that a lord has is open, or is rented.
    return queueInfo(call.player, *queue);
}

static constexpr HandlerRow handlers[] = {
    {"queue.cancel", cancelQueue},
    {"queue.ccd", speedUp},
    {"queue.ccd.m", speedUpWithItems},
    {"queue.finish", finishQueue},
    {"queue.open", open},
    {"queue.rent", rent},
};

void addQueueRequests(Rules& rules) {
    rules.add(handlers);
    rules.add(SettleRow{finishDue, nextEnd});
}

}  // namespace server
