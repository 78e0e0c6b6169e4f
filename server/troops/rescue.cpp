// The rescue station brings lost soldiers back, for nothing, one kind after the other. The state's "_lost" holds who is missing,
// "_rescued" who waits to be collected. A job lists {armyId, num, seconds for one, taken: collected already}.
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "server/queue/queues.h"
#include "units.h"
#include <cmath>

namespace server {

static Dictionary& station(Player& player) {
    for (Dictionary* queue : rows(player.list("queue")))
        if (queue->getInt("type") == kRescuing) return *queue;
    return *Dictionary::create();
}

// Each kind with the moment it begins: counted back from the end, which speed-ups move.
template <class Take> static void eachGroup(const Dictionary& job, double end, Take take) {
    const std::vector<Dictionary*> groups = rows(*job.getArray("groups"));
    for (auto group = groups.rbegin(); group != groups.rend(); ++group)
        take(**group, end -= (*group)->getInt("num") * (*group)->getDouble("seconds"));
}

static void bringBack(Player& player, const Dictionary& job, double end, double now) {
    eachGroup(job, end, [&](Dictionary& group, double start) {
        const int back = int(std::clamp((now - start) / group.getInt("seconds"), 0., group.getDouble("num")));
        const int more = std::max(0, back - group.getInt("taken"));
        group.set("taken", group.getInt("taken") + more);
        addCount(player, kLost, group.getString("armyId"), -more);
        addCount(player, kRescued, group.getString("armyId"), more);
    });
}

// Percent. Who sets out during a boost, or is on the way as it begins, keeps its speed to the end.
static int boost(Player& player) {
    for (Dictionary* building : rows(player.list("building")))
        if (building->getInt("itemId") == kRescueStation && building->getDouble("effectTime") > turnTime() * 1000)
            return switchOf("building_base", "k7");
    return 0;
}

static int secondsForOne(Player& player, const std::string& id) {
    const double speed = 1 + (levelSum(player, kRescueStation, "para2") + boost(player)) / 100.;
    return std::max(1, int(std::ceil(configRecord(id)->getDouble("time") / 2 / speed)));
}

static Dictionary* stationInfo(Player& player) {
    const Dictionary &queue = station(player), &lost = player.section("_lost"), &rescued = player.section("_rescued");
    std::map<std::string, Dictionary*> kinds;
    for (const Dictionary* counts : {&lost, &rescued})
        for (const std::string& id : counts->allKeys()) {
            Dictionary* kind = kinds[id] = Dictionary::create();
            kind->set("armyId", id);
            kind->set("armyNum", lost.getInt(id) + rescued.getInt(id));
            kind->set("pauseNum", rescued.getInt(id));
            kind->set("singleTime", secondsForOne(player, id) * 1000);
            kind->set("type", 0);
        }
    if (const Dictionary* job = queue.getDictionary("job"))
        eachGroup(*job, queue.getDouble("updateTime") / 1000, [&](const Dictionary& group, double start) {
            const auto found = kinds.find(group.getString("armyId"));
            const int count = group.getInt("num"), taken = group.getInt("taken"), seconds = group.getInt("seconds");
            if (found == kinds.end() || taken == count) return;
            Dictionary& kind = *found->second;
            kind.set("type", 1);
            kind.set("currentArmyNum", count - taken);
            kind.set("singleTime", seconds * 1000);
            kind.setObject(number(start), "startTime");
            kind.setObject(number(std::ceil(start + double(taken) * seconds)), "lastOperateTime");
            kind.setObject(number(start + double(count) * seconds), "endTime");
        });
    Array* list = Array::create();
    for (auto& [id, kind] : kinds) list->addObject(kind);
    Dictionary* info = Dictionary::create();
    info->set("operateType", int(queue.has("job") || rescued.count() > 0));
    info->setObject(number(queue.getDouble("startTime") / 1000), "startTime");
    info->setObject(list, "beanList");
    return info;
}

static Dictionary* news(Player& player) {
    Dictionary* params = Dictionary::create();
    params->setObject(queueInfo(player, station(player)), "queue");
    params->setObject(stationInfo(player), "rescueCenterInfo");
    return params;
}

void finishRescue(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes) {
    bringBack(player, job, end, end + 1);
    Dictionary* params = news(player);
    params->set("type", 0);
    pushes.push_back({"push.rescuecenter.modify", params});
}

void tellLost(Player& player) {
    Dictionary* params = news(player);
    params->set("type", 1);
    tell(player, "push.rescuecenter.modify", params);
}

Array* bringLostHome(Player& player, int count) {
    const Dictionary* job = station(player).getDictionary("job");
    Array* back = Array::create();
    for (auto& [id, lost] : highestFirst(countsIn(player, kLost))) {
        // Who is being rescued comes by that road.
        int searchedFor = 0;
        if (job)
            for (const Dictionary* group : rows(*job->getArray("groups")))
                if (group->getString("armyId") == id) searchedFor += group->getInt("num") - group->getInt("taken");
        const int found = std::min(lost - searchedFor, count);
        if (found <= 0) continue;
        count -= found;
        addCount(player, kLost, id, -found);
        Dictionary* entry = Dictionary::create();
        entry->set("id", id);
        entry->set("free", addUnits(player, id, found));
        back->addObject(entry);
    }
    if (back->count() == 0) return nullptr;
    tellLost(player);
    tellPower(player, player.pushes);
    return back;
}

void hastenRescue(Player& player, double now) {
    Dictionary& queue = station(player);
    const Dictionary* job = queue.getDictionary("job");
    if (!job) return tellLost(player);  // the next ones are faster
    const double end = queue.getDouble("updateTime") / 1000;
    bringBack(player, *job, end, now);
    double saved = 0;
    eachGroup(*job, end, [&](Dictionary& group, double start) {
        const int count = group.getInt("num"), missing = count - group.getInt("taken"), seconds = group.getInt("seconds");
        if (missing == 0) return;
        const int faster = std::min(seconds, secondsForOne(player, group.getString("armyId")));
        saved += std::min(double(missing) * seconds, start + double(count) * seconds - now) * (seconds - faster) / seconds;
        group.set("num", missing);
        group.set("taken", 0);
        group.set("seconds", faster);
    });
    hasten(player, queue, saved, now);
    tellLost(player);
}

static int rescueRoom(Player& player) {
    const float more = float(effect(player, effectIds::kRescueRoom));
    return int((float(levelSum(player, kRescueStation, "para1")) + more) * (1 + more / 100));
}

static Dictionary* startRescue(Call& call) {
    Player& player = call.player;
    Dictionary* queue = freeQueue(player, kRescuing, call.now);
    const Array* chosen = call.params.getArray("armys");
    if (!queue) return refusal("102152");
    int room = rescueRoom(player), seconds = 0;
    std::vector<Dictionary*> kinds = rows(*stationInfo(player)->getArray("beanList"));
    Array* groups = Array::create();
    for (size_t i = 0; chosen && i < chosen->count(); ++i) {
        const std::string id = chosen->getString(i);
        const auto kind = std::ranges::find(kinds, id, [](Dictionary* known) { return known->getString("armyId"); });
        const int count = std::min(room, player.section("_lost").getInt(id));
        if (kind == kinds.end() || count < 1) continue;
        Dictionary* group = Dictionary::create();
        group->set("armyId", id);
        group->set("num", count);
        group->set("seconds", (*kind)->getInt("singleTime") / 1000);
        groups->addObject(group);
        kinds.erase(kind);  // named twice, it sets out once
        room -= count;
        seconds += count * group->getInt("seconds");
    }
    if (groups->count() == 0) return refusal(kOddRequest);
    Dictionary* job = Dictionary::create();
    job->set("itemId", groups->getDictionary(0)->getInt("armyId"));
    job->setObject(groups, "groups");
    begin(*queue, call.now, seconds, job);
    return news(player);
}

// Stopping too hands over those who are back.
static Dictionary* collect(Call& call, bool stop) {
    Player& player = call.player;
    Dictionary& queue = station(player);
    if (const Dictionary* job = queue.getDictionary("job")) bringBack(player, *job, queue.getDouble("updateTime") / 1000, call.now);
    if (stop) clear(queue);
    Dictionary* back = copyOf(player.section("_rescued"));
    player.section("_rescued").removeAllObjects();
    for (const std::string& id : back->allKeys()) addUnits(player, id, back->getInt(id));
    Dictionary* params = news(player);
    params->setObject(back, "pushArmyObj");
    call.push("push.rescuecenter.collect", params);
    tellPower(player, call.pushes);
    return news(player);
}

static Dictionary* operate(Call& call) {
    const std::string operation = call.params.getString("type");
    if (highestLevel(call.player, kRescueStation) == 0) return refusal(kOddRequest);
    if (operation == "rescueArmys") return startRescue(call);
    if (operation == "cancelRescueArmys" || operation == "collectRescueResult") return collect(call, operation == "cancelRescueArmys");
    return refusal(kOddRequest);
}

void addRescueRules(Rules& rules) {
    rules.add(HandlerRow{"rescue.center.handler", operate});
    rules.add(InitRow{[](Player& player, double, Dictionary& init) { init.setObject(stationInfo(player), "rescueCenterInfo"); }});
}

}  // namespace server
