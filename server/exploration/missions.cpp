// The helicopter flies missions and brings people home, who help for as long as they stay in the camp.
#include "records/exploration/missions.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "exploration.h"
#include "server/city/city.h"
#include "server/dailyrewards/dailyRewards.h"
#include "server/deeds.h"
#include "server/queue/queues.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {
namespace {

constexpr int kListed = 5, kFlightsADay = 5, kCampRoom = 4, kListPrice = 50;
// It comes with the second day's reward.
bool hasHelicopter(Player& lord) { return rewardsOfAllDays(lord).getBool("hasHelicopter"); }
constexpr int kRescueSeconds = 600;
constexpr const char *kFirstMission = "821001", *kRescues = "8000001";

// {day, flights, lists, list: [{id, state, startTime, finishTime}], people: [{id, startTime, finishTime}], saved: heroes}
Dictionary& missionsOf(Player& lord) { return lord.section("_missions"); }
Array& partOf(Player& lord, const char* part) {
    Dictionary& all = missionsOf(lord);
    if (!all.getArray(part)) all.setObject(Array::create(), part);
    return *all.getArray(part);
}
Array& missionList(Player& lord) { return partOf(lord, "list"); }
Array& camp(Player& lord) { return partOf(lord, "people"); }

Dictionary* entryOf(Array& list, int id) {
    for (Dictionary* entry : rows(list))
        if (entry->getInt("id") == id) return entry;
    return nullptr;
}

missionRules::Effects effectsNow(Player& lord, double now) {
    missionRules::Effects sums;
    for (const Dictionary* person : rows(camp(lord)))
        if (const Dictionary* record = configRecord(person->getString("id")); person->getDouble("finishTime") > now)
            missionRules::addEffect(sums, record->getInt("effect1"), record->getDouble("value1"));
    return sums;
}
int flightsADay(Player& lord, double now) {
    return kFlightsADay + int(missionRules::effectOf(effectsNow(lord, now), missionRules::kMoreMissions));
}
int freeLists(Player& lord, double now) { return 1 + int(missionRules::effectOf(effectsNow(lord, now), missionRules::kMoreFreeLists)); }

// What a mission is worth at his level, before survivors add to it.
Rewards worthOf(Player& lord, const Dictionary& record) {
    const int level = std::max(1, highestLevel(lord, kHeadquarters));
    double growth = 0;
    for (auto& [id, entry] : *configGroup("reward_bassline"))
        if (auto* row = static_cast<Dictionary*>(entry); row->getInt("base_lv") == level) growth = row->getDouble("growth");
    Rewards rewards = parseRewards(record.getString("reward"));
    for (Reward& reward : rewards) reward.count = missionRules::amountOf(reward, {}, growth);
    return rewards;
}

// --- the list

void addMission(Player& lord, const std::string& id, int state = RescueMission::kReady) {
    missionList(lord).addObject(wireOf({{"id", toInt(id)}, {"state", state}}));
}

void fillList(Player& lord) {
    Array& list = missionList(lord);
    for (Dictionary* mission : rows(list))
        if (mission->getInt("state") == RescueMission::kReady) list.removeObject(mission);
    Dictionary& all = missionsOf(lord);
    if (!all.has("met")) addMission(lord, kFirstMission);
    all.set("met", 1);
    while (int(list.count()) < kListed) {
        std::vector<std::pair<std::string, int>> others;
        int sum = 0;
        for (auto& [id, entry] : *configGroup("helicopter_task"))
            if (!entryOf(list, toInt(id.view())))
                others.emplace_back(id.view(), sum += std::max(1, static_cast<Dictionary*>(entry)->getInt("weight")));
        if (others.empty()) return;
        const int roll = randomInt(0, sum - 1);
        addMission(lord, std::ranges::find_if(others, [roll](auto& other) { return roll < other.second; })->first);
    }
}

void settleMissions(Player& lord, double now, std::vector<Message>&) {
    Dictionary& all = missionsOf(lord);
    Array& people = camp(lord);
    for (Dictionary* person : rows(people))
        if (person->getDouble("finishTime") <= now) people.removeObject(person);
    const int day = dayOf(now);
    if (all.getInt("day") == day || lord.isNeighbour()) return;
    setAll(all, {{"day", day}, {"flights", 0}, {"lists", 0}});
    fillList(lord);
}

Dictionary* wireOfMission(Player& lord, const Dictionary& mission) {
    Dictionary* wire = copyOf(mission);
    wire->setObject(previewOf(worthOf(lord, *configRecord(mission.getString("id")))), "rewardInfo");
    return wire;
}

Array* wireOfCamp(Player& lord) {
    Array* people = Array::create();
    for (Dictionary* person : rows(camp(lord))) people->addObject(copyOf(*person));
    return people;
}

Dictionary* countsOf(Player& lord, double now) {
    const Dictionary& all = missionsOf(lord);
    return wireOf({{"freeRefreshCount", std::max(0, all.getInt("lists") - freeLists(lord, now) + 1)},
                   {"todayTaskCount", all.getInt("flights")},
                   {"todayTaskCountLimit", flightsADay(lord, now)}});
}

Dictionary* panelOf(Player& lord, double now) {
    Array* missions = Array::create();
    for (const Dictionary* mission : rows(missionList(lord))) missions->addObject(wireOfMission(lord, *mission));
    return wireOf({{"helicopters", missions},
                   {"record", countsOf(lord, now)},
                   {"refreshNeedDiamond", kListPrice},
                   {"refugeeLimit", kCampRoom},
                   {"cdgoldk", kFlightPriceFactor},
                   {"refugees", wireOfCamp(lord)}});
}

// --- flights

Dictionary* pad(Player& lord, double now) {  // null: the helicopter is out
    if (queueAtWork(lord, kFlying)) return nullptr;
    return freeQueue(lord, kFlying, now);
}

Dictionary* startMission(Call& call, int id) {
    Player& lord = call.player;
    Dictionary* mission = entryOf(missionList(lord), id);
    if (!mission || mission->getInt("state") != RescueMission::kReady) return refusal(kOddRequest);
    if (!hasHelicopter(lord)) return refusal("77100000");
    Dictionary* queue = pad(lord, call.now);
    if (!queue) return refusal("77004102");
    Dictionary& all = missionsOf(lord);
    if (all.getInt("flights") >= flightsADay(lord, call.now)) return refusal("77004101");
    all.set("flights", all.getInt("flights") + 1);
    const int seconds = missionRules::flightSeconds(configRecord(std::to_string(id))->getInt("durationTime"), effectsNow(lord, call.now));
    begin(*queue, call.now, seconds, wireOf("mission", id));
    setAll(*mission,
           {{"state", int(RescueMission::kUnderWay)},
            {"startTime", std::floor(queue->getDouble("startTime") / 1000)},
            {"finishTime", std::floor(queue->getDouble("updateTime") / 1000)}});
    return wireOf({{"helicopters", Array::create({wireOfMission(lord, *mission)})},
                   {"queue", queueInfo(lord, *queue)},
                   {"record", countsOf(lord, call.now)}});
}

void welcome(Player& lord, int person, double now) {
    Array& people = camp(lord);
    if (Dictionary* before = entryOf(people, person)) people.removeObject(before);
    people.addObject(wireOf({{"id", person},
                             {"startTime", std::floor(now)},
                             {"finishTime", std::floor(now) + configRecord(std::to_string(person))->getInt("stayTime")}}));
}

Dictionary* collectMission(Call& call, int id) {
    Player& lord = call.player;
    Array& list = missionList(lord);
    Dictionary* mission = entryOf(list, id);
    if (!mission || mission->getInt("state") != RescueMission::kDone) return refusal(kOddRequest);
    const Dictionary* record = configRecord(std::to_string(id));
    const int person = record->getInt("refugeeId");
    if (person > 0 && !entryOf(camp(lord), person) && camp(lord).count() >= kCampRoom) return refusal("77330066");
    Rewards rewards = worthOf(lord, *record);
    for (Reward& reward : rewards) reward.count = missionRules::amountOf(reward, effectsNow(lord, call.now), 1);
    list.removeObject(mission);
    Array* given = give(lord, rewards);
    if (person > 0) welcome(lord, person, call.now);
    return merged(panelOf(lord, call.now), wireOf("rewards", Array::create({given})));
}

Dictionary* renewList(Call& call, int) {
    Player& lord = call.player;
    Dictionary& all = missionsOf(lord);
    const auto missions = rows(missionList(lord));
    if (int(missions.size()) >= kListed &&
        std::ranges::none_of(missions, [](Dictionary* mission) { return mission->getInt("state") == RescueMission::kReady; }))
        return refusal("missions_all_flown");
    if (all.getInt("lists") >= freeLists(lord, call.now))
        if (const char* why = chargeGold(lord, kListPrice)) return refusal(why);
    all.set("lists", all.getInt("lists") + 1);
    fillList(lord);
    return merged(panelOf(lord, call.now), wireOf("gold", goldOf(lord)));
}

Dictionary* sendAway(Call& call, int id) {
    Dictionary* person = entryOf(camp(call.player), id);
    if (!person) return refusal(kOddRequest);
    camp(call.player).removeObject(person);
    return wireOf("refugees", wireOfCamp(call.player));
}

Dictionary* onMission(Call& call) {
    constexpr struct {
        const char* method;
        Dictionary* (*run)(Call& call, int id);
    } methods[] = {
        {"getPanelInfo", [](Call& call, int) { return panelOf(call.player, call.now); }},
        {"startTask", startMission},
        {"refresh", renewList},
        {"giveBonus", collectMission},
        {"refugeeLeave", sendAway},
    };
    const std::string method = call.params.getString("method");
    for (auto& row : methods)
        if (method == row.method) return row.run(call, call.params.getInt("id"));
    return refusal(kOddRequest);
}

// --- single heroes on a roof, one after the other

int nextOnRoof(Player& lord) {  // -1: nobody is left
    const int next = missionsOf(lord).getInt("saved") + 1;
    return configRecord(kRescues)->has(fmt::format("people_{}", next)) ? next : -1;
}

Rewards rewardOfRescue(int hero) { return parseRewards(configRecord(fmt::format("rescue{}", hero))->getString("reward")); }

Dictionary* rescueHero(Call& call) {
    Player& lord = call.player;
    const int next = nextOnRoof(lord);
    Dictionary* reply = Dictionary::create();
    if (call.params.getInt("type") == 1) {
        const int need = configRecord(kRescues)->getInt(fmt::format("people_{}", next)), level = need % 100;
        if (next < 0 || highestLevel(lord, need - level) < level) return refusal("77004026");
        if (!hasHelicopter(lord)) return refusal("77100000");
        Dictionary* queue = pad(lord, call.now);
        if (!queue) return refusal("77004102");
        begin(*queue, call.now, kRescueSeconds, wireOf("rescued", next));
        reply->setObject(queueInfo(lord, *queue), "queue");
    }
    std::string saved;
    for (int hero = 1; hero <= missionsOf(lord).getInt("saved"); ++hero) saved += (hero > 1 ? "," : "") + std::to_string(hero);
    Array* items = Array::create();
    for (const Reward& reward : rewardOfRescue(std::max(next, 1)))
        items->addObject(wireOf({{"item", reward.id}, {"num", reward.count}, {"type", std::to_string(reward.type)}}));
    return merged(
        reply, wireOf({{"reward", items}, {"heroHaved", saved.empty() ? "SOS" : saved}, {"heroToSave", next}, {"time", kRescueSeconds}}));
}

// --- samples and the driver's words

void sampleMissions(Player& lord, int level, double now) {
    if (level < 4) return;
    std::vector<Message> none;
    settleMissions(lord, now, none);
    Array& list = missionList(lord);
    Dictionary* displaced = entryOf(list, 821009);
    for (Dictionary* mission : rows(list))
        if (!displaced && mission->getInt("id") != toInt(kFirstMission)) displaced = mission;
    list.removeObject(displaced);
    addMission(lord, "821009", RescueMission::kDone);
    for (int person : {820001, 820006}) welcome(lord, person, now);
}

const char* orderSurvivor(Order& order) {
    if (!configGroup("refugee")->has(order.word(0))) return "no such survivor";
    welcome(order.player, order.number(0), order.now);
    return nullptr;
}

}  // namespace

Dictionary* flightInWork(Player&, const Dictionary& job) {
    return wireOf("itemId", std::to_string(job.getInt("mission", job.getInt("rescued"))));
}

void endFlight(Player& lord, const Dictionary& job, double, std::vector<Message>&) {
    if (const int hero = job.getInt("rescued")) {
        missionsOf(lord).set("saved", hero);
        giveAndTell(lord, rewardOfRescue(hero));
    } else if (Dictionary* mission = entryOf(missionList(lord), job.getInt("mission"))) mission->set("state", int(RescueMission::kDone));
    happened(lord, {Deed::endedMission, 1, job.getInt("mission")});
}

void cancelFlight(Player& lord, const Dictionary& job) {
    if (Dictionary* mission = entryOf(missionList(lord), job.getInt("mission"))) mission->set("state", int(RescueMission::kReady));
}

void addMissionRules(Rules& rules) {
    rules.add(HandlerRow{"helicopter.task", onMission});
    rules.add(HandlerRow{"get.airplane", rescueHero});
    rules.add(SettleRow{settleMissions});
    rules.add(InitRow{[](Player& lord, double now, Dictionary& init) { init.setObject(panelOf(lord, now), "helicopter_info"); }});
    rules.add(SampleRow{sampleMissions});
    rules.add(WordRow{"survivor", "ID: somebody comes to the camp", orderSurvivor});
}

}  // namespace server
