// The day's tasks and their boxes. What was done today is what a goal has gained since the day began.
#include "goals.h"
#include "quests.h"
#include "server/alliance/alliance.h"
#include "server/city/city.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"
#include <cmath>

namespace server {

static Dictionary& today(Player& lord) { return lord.section("_daily"); }
static const Dictionary& today(const Player& lord) { return lord.section("_daily"); }
static bool isCounting(const Player& lord) { return lord.isNeighbour() || today(lord).getInt("day") == dayOf(turnTime()); }
static Dictionary& startValues(Player& lord) {
    if (!today(lord).getDictionary("start")) today(lord).setObject(Dictionary::create(), "start");
    return *today(lord).getDictionary("start");
}

void beginDay(Player& lord) {
    if (isCounting(lord)) return;
    today(lord).removeAllObjects();
    today(lord).set("day", dayOf(turnTime()));
    for (auto& [id, record] : *configGroup("daily_quest"))
        startValues(lord).setObject(number(double(goalValue(lord, *static_cast<Dictionary*>(record)))), id.view());
}

struct Standing {
    int times = 0, num = 0;  // completions, and what is done of the next one
    bool operator==(const Standing&) const = default;
};
static Standing standingOf(const Player& lord, const Dictionary& task) {
    const int needed = std::max(1, task.getInt("need")), most = task.getInt("most");
    const Dictionary* start = today(lord).getDictionary("start");
    const long long done = std::max(0LL, goalValue(lord, task) - (start ? start->getLong(task.getString("id")) : 0));
    const int times = int(std::min<long long>(done / needed, most));
    return {times, times == most ? needed : int(done % needed)};
}
static bool isOpen(const Player& lord, const Dictionary& task) { return highestLevel(lord, kHeadquarters) >= task.getInt("accept1"); }

static Dictionary* toWire(Player& lord, const Dictionary& task) {
    const Standing standing = isOpen(lord, task) ? standingOf(lord, task) : Standing();
    return wireOf({{"id", task.getString("id")},
                   {"num", standing.num},
                   {"totalNum", task.getInt("need")},
                   {"times", standing.times},
                   {"totalTimes", task.getInt("most")}});
}

// --- points and boxes

static int pointsOf(const Player& lord) {
    int points = 0;
    for (auto& [id, record] : *configGroup("daily_quest"))
        if (const auto& task = *static_cast<Dictionary*>(record); isOpen(lord, task))
            points += standingOf(lord, task).times * task.getInt("point");
    return points;
}

static std::vector<const Dictionary*> boxes() {
    std::vector<const Dictionary*> all;
    for (auto& [id, record] : *configGroup("daily_box")) all.push_back(static_cast<Dictionary*>(record));
    std::ranges::sort(all, {}, [](auto* box) { return box->getInt("point"); });
    return all;
}

static int waitingBoxes(const Player& lord) {
    if (!isCounting(lord)) return 0;
    const int points = pointsOf(lord), taken = today(lord).getInt("taken");
    return int(std::ranges::count_if(boxes(), [&](auto* box) { return box->getInt("point") > taken && box->getInt("point") <= points; }));
}

void checkDailyTasks(Player& lord, const Deed& deed) {
    if (lord.isNeighbour()) return;
    Array* changed = Array::create();
    const bool mayOpen = deed.kind == Deed::built && deed.id == kHeadquarters;  // what counted all along
    // Also what was last told, as "id.told".
    Dictionary& told = startValues(lord);
    for (auto& [id, record] : *configGroup("daily_quest")) {
        const auto& task = *static_cast<Dictionary*>(record);
        if ((!mayOpen && !mayMove(task, deed)) || !isOpen(lord, task)) continue;
        const Standing now = standingOf(lord, task);
        const std::string key = std::string(id.view()) + ".told";
        const int mark = now.times * 1000003 + now.num;
        if (told.getInt(key) == mark) continue;
        told.set(key, mark);
        changed->addObject(toWire(lord, task));
    }
    if (changed->count() == 0) return;
    tell(lord, "push.daily.quest", wireOf("quest", changed));
    if (allianceOf(lord)) tell(lord, "push.al.active", wireOf("allianceActiveRewardNum", waitingBoxes(lord)));
}

// --- requests

static Dictionary* listTasks(Call& call) {
    beginDay(call.player);
    // Since the last such request, which also follows a claim without an answer.
    const int claimed = today(call.player).getInt("claimed");
    Array *tasks = Array::create(), *rewards = Array::create();
    for (auto& [id, record] : *configGroup("daily_quest")) tasks->addObject(toWire(call.player, *static_cast<Dictionary*>(record)));
    for (const Dictionary* box : boxes()) {
        const Rewards inside = parseRewards(box->getString("reward"));
        rewards->addObject(wireOf({{"point", box->getInt("point")}, {"info", previewOf(inside)}}));
        if (box->getInt("point") == claimed) tellStock(call.player, inside);
    }
    today(call.player).removeObjectForKey("claimed");
    return wireOf({{"dailyQuest", tasks}, {"rewardList", rewards}, {"curReward", today(call.player).getInt("taken")}});
}

static Dictionary* takeBox(Call& call) {
    Player& lord = call.player;
    beginDay(lord);
    const int points = pointsOf(lord), taken = today(lord).getInt("taken");
    for (const Dictionary* box : boxes()) {
        const int needed = box->getInt("point");
        if (needed <= taken) continue;
        if (needed > points) break;
        today(lord).set("taken", needed);
        today(lord).set("claimed", needed);
        return wireOf({{"award", give(lord, parseRewards(box->getString("reward")))}, {"curReward", needed}});
    }
    return refusal("quest_not_complete");
}

static const char* addPoints(Order& order) {  // completes tasks until there are that many
    beginDay(order.player);
    for (auto& [id, record] : *configGroup("daily_quest")) {
        const auto& task = *static_cast<Dictionary*>(record);
        while (pointsOf(order.player) + task.getInt("point") <= order.number(0) &&
               standingOf(order.player, task).times < task.getInt("most") && isOpen(order.player, task)) {
            Dictionary& start = startValues(order.player);
            start.setObject(number(double(start.getLong(id.view()) - task.getInt("need"))), id.view());
        }
    }
    return nullptr;
}

void addDailyTaskRules(Rules& rules) {
    rules.add(HandlerRow{"daily.quest.ls", listTasks});
    rules.add(HandlerRow{"daily.quest.reward", takeBox});
    rules.add(WordRow{"dailypoints", "N: completes daily tasks up to so many points", addPoints});
    addAllianceRow({.describe = [](const Alliance&,
                                   const Player& member,
                                   Dictionary& wire) { wire.set("allianceActiveRewardNum", waitingBoxes(member)); },
                    .describeMember =
                        [](const Player& member, Dictionary& row) {
                            const int first = boxes().empty() ? INT_MAX : boxes()[0]->getInt("point");
                            row.set("isOverXmlPoint",
                                    !member.isNeighbour() && today(member).getInt("day") == dayOf(turnTime()) && pointsOf(member) >= first);
                        }});
    rules.add(SampleRow{[](Player& lord, int, double) {
        Order order{lord, {"45"}, turnTime(), {}};
        addPoints(order);
    }});
}

}  // namespace server
