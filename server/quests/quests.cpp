#include "quests.h"
#include "engine/base/convert.h"
#include "goals.h"
#include "server/city/city.h"
#include "server/items/items.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

enum State { kOpen, kComplete, kTaken };
constexpr int kMainQuests = 3;  // of the main line, at a time

// --- the tables

struct Lines {
    const Dictionary* group = nullptr;
    std::vector<std::string> main;                   // by "Order"
    std::map<int, std::vector<std::string>> beside;  // by series, each in its order
    std::vector<std::pair<int, int>> opens;          // headquarters level and series, rising
    std::vector<const Dictionary*> chapters;
};

static const Lines& lines() {
    static Lines lines;
    Dictionary* group = configGroup("quest");
    if (lines.group == group) return lines;
    lines = {group};
    std::map<int, std::string> main;
    for (auto& [id, entry] : *group) {
        const auto& record = *static_cast<Dictionary*>(entry);
        if (record.has("chapter")) continue;
        if (const int series = record.getInt("series")) {
            auto& steps = lines.beside[series];
            if (steps.empty()) lines.opens.emplace_back(record.getInt("opens"), series);
            steps.push_back(record.getString("id"));
        } else main[record.getInt("Order")] = record.getString("id");
    }
    for (auto& [order, id] : main) lines.main.push_back(id);
    for (auto& [series, steps] : lines.beside) std::ranges::sort(steps);
    std::ranges::sort(lines.opens);
    for (auto& [id, entry] : *configGroup("chapter_rule")) lines.chapters.push_back(static_cast<Dictionary*>(entry));
    std::ranges::sort(lines.chapters, {}, [](auto* chapter) { return chapter->getInt("number"); });
    return lines;
}

static const Dictionary& questRecord(const std::string& id) {
    const Dictionary* record = configGroup("quest")->getDictionary(id);
    return record ? *record : *Dictionary::create();
}

static bool isSwitchedOn(const Dictionary& record) {
    const std::string name = record.getString("switch");
    return name.empty() || switchOf(name.c_str()) == 1;
}

// Exactly what the animations show.
static Rewards rewardsOf(const Dictionary& record) {
    constexpr std::pair<const char*, int> amounts[] = {
        {"exp", Reward::kExp}, {"gold", Reward::kGold}, {"food", Reward::kFood}, {"wood", Reward::kWood}};
    Rewards rewards;
    for (auto [key, type] : amounts)
        if (const int amount = record.getInt(key)) rewards.push_back({type, 0, amount});
    const std::string items = record.getString("item"), counts = record.getString("num");
    const auto ids = splitText(items, "|"), numbers = splitText(counts, "|");
    for (size_t i = 0; i < std::min(ids.size(), numbers.size()); ++i)
        if (toInt(ids[i]) > 0) rewards.push_back(Reward::item(toInt(ids[i]), toInt(numbers[i])));
    return rewards;
}

// --- a lord's book: "chapter", "tasks" of it, "open" quests beside it, each as {state, num}; "done" main quests; "steps" taken by series

static Dictionary& book(Player& lord) { return lord.section("_quests"); }

static Dictionary& part(Player& lord, const char* name) {
    Dictionary& all = book(lord);
    if (!all.getDictionary(name)) all.setObject(Dictionary::create(), name);
    return *all.getDictionary(name);
}

static const Dictionary* chapterOf(Player& lord) {  // null: they are over
    const size_t number = book(lord).getInt("chapter");
    return number >= 1 && number <= lines().chapters.size() ? lines().chapters[number - 1] : nullptr;
}
static bool isWaiting(Player& lord, const Dictionary& chapter) { return highestLevel(lord, kHeadquarters) < chapter.getInt("at"); }

// True when the entry is another than before. What is complete stays so.
static bool measure(Player& lord, const std::string& id, Dictionary& entry) {
    if (entry.getInt("state") != kOpen) return false;
    const Dictionary& record = questRecord(id);
    const long long target = std::max(1LL, record.getLong("para2")), value = std::min(goalValue(lord, record), target);
    const bool isComplete = value >= target;
    if (!isComplete && entry.has("num") && entry.getLong("num") == value) return false;
    entry.setObject(number(double(value)), "num");
    entry.set("state", isComplete ? kComplete : kOpen);
    return true;
}

static Dictionary* toWire(const std::string& id, const Dictionary& entry) {
    return wireOf({{"id", id},
                   {"state", std::to_string(entry.getInt("state"))},
                   {"num", entry.getLong("num")},
                   {"reward", previewOf(rewardsOf(questRecord(id)))}});
}
static Array* toWire(const Dictionary& entries) {
    Array* wire = Array::create();
    for (auto& [id, entry] : entries) wire->addObject(toWire(std::string(id.view()), *static_cast<Dictionary*>(entry)));
    return wire;
}
static void tellTasks(Player& lord, const char* push, const char* key, Array* tasks) {
    if (tasks->count()) tell(lord, push, wireOf(key, tasks));
}

static Dictionary& open(Player& lord, Dictionary& entries, const std::string& id) {
    Dictionary* entry = Dictionary::create();
    entry->set("state", kOpen);
    measure(lord, id, *entry);
    entries.setObject(entry, id);
    return *entry;
}

// --- what comes next

// Adds the quests that the lord should have by now; answers their ids.
static std::vector<std::string> openQuests(Player& lord) {
    Dictionary &entries = part(lord, "open"), &done = part(lord, "done"), &steps = part(lord, "steps");
    std::vector<std::string> fresh;
    auto offer = [&](const std::string& id) {
        if (entries.has(id) || !isSwitchedOn(questRecord(id))) return;
        open(lord, entries, id);
        fresh.push_back(id);
    };
    if (!chapterOf(lord)) {
        int places = kMainQuests;
        // For an idle builder: the next building is wanted, however far down the line.
        bool hasWork = false;
        for (const std::string& id : lines().main) {
            if (places <= 0 && hasWork) break;
            const bool isBuilding = questRecord(id).getInt("type2") == 0;
            if (done.has(id) || !isSwitchedOn(questRecord(id)) || (places <= 0 && !isBuilding)) continue;
            offer(id);
            --places;
            hasWork |= isBuilding && part(lord, "open").getDictionary(id)->getInt("state") == kOpen;
        }
    }
    const int level = highestLevel(lord, kHeadquarters);
    for (auto [from, series] : lines().opens) {
        if (from > level) break;
        const auto& ids = lines().beside.at(series);
        if (const size_t step = steps.getInt(std::to_string(series)); step < ids.size()) offer(ids[step]);
    }
    return fresh;
}

static void tellNewQuests(Player& lord, const std::vector<std::string>& ids) {
    Array* wire = Array::create();
    for (const std::string& id : ids) wire->addObject(toWire(id, *part(lord, "open").getDictionary(id)));
    tellTasks(lord, "push.task.new", "task", wire);
}

static void openTasks(Player& lord) {
    Dictionary& tasks = part(lord, "tasks");
    tasks.removeAllObjects();
    const Dictionary* chapter = chapterOf(lord);
    if (!chapter || isWaiting(lord, *chapter)) return;
    const std::string ids = chapter->getString("tasks");
    for (std::string_view id : splitText(ids, ";")) open(lord, tasks, std::string(id));
}

static Dictionary* chapterInfo(Player& lord) {
    const Dictionary* chapter = chapterOf(lord);
    Dictionary* info = wireOf({{"isEntChapter", chapter != nullptr}, {"hasNextChapter", chapter && !isWaiting(lord, *chapter)}});
    if (!chapter) return info;
    const std::string id = std::to_string(chapter->getInt("number"));
    setAll(*info,
           {{"chapterid", id},
            {"chaterTask", wireOf({{"chapterid", id}, {"reward", previewOf(parseRewards(chapter->getString("reward")))}})},
            {"chapterSubTaskArray", toWire(part(lord, "tasks"))}});
    return info;
}

// --- a new lord, and one who was never asked

static void passWhatIsMet(Player& lord, int leftToClaim) {
    Dictionary &entries = part(lord, "open"), &done = part(lord, "done"), &steps = part(lord, "steps");
    entries.removeAllObjects();
    for (const std::string& id : lines().main)
        if (const Dictionary& record = questRecord(id); goalValue(lord, record) >= record.getLong("para2")) done.set(id, 1);
    for (auto& [series, ids] : lines().beside) {
        size_t step = steps.getInt(std::to_string(series));
        while (step < ids.size() && goalValue(lord, questRecord(ids[step])) >= questRecord(ids[step]).getLong("para2")) ++step;
        if (step > 0 && leftToClaim > 0) {
            --step;
            --leftToClaim;
        }
        steps.set(std::to_string(series), int(step));
    }
    openQuests(lord);
}

void enterChapter(Player& lord, int chapter) {
    book(lord).set("chapter", chapter);
    openTasks(lord);
    passWhatIsMet(lord, 0);
}

static void begin(Player& lord, int level, int leftToClaim) {
    // Each chapter ends with the next level of the headquarters.
    const auto passed = std::ranges::count_if(lines().chapters, [level](auto* chapter) { return chapter->getInt("at") < level; });
    book(lord).set("chapter", int(passed) + 1);
    openTasks(lord);
    passWhatIsMet(lord, leftToClaim);
}

// --- deeds

static Array* measured(Player& lord, Dictionary& entries, const Deed* deed) {
    Array* changed = Array::create();
    for (auto& [key, value] : entries) {
        const std::string id(key.view());
        auto& entry = *static_cast<Dictionary*>(value);
        if (deed && !mayMove(questRecord(id), *deed)) continue;
        if (measure(lord, id, entry)) changed->addObject(toWire(id, entry));
    }
    return changed;
}

void checkQuests(Player& lord, const Deed* deed) {
    // A neighbour, or one who hasn't begun.
    if (!book(lord).has("chapter")) return;
    tellTasks(lord, "push.task.chapterTask", "chapterSubTaskArray", measured(lord, part(lord, "tasks"), deed));
    Array *moved = Array::create(), *complete = Array::create();
    for (Dictionary* each : rows(*measured(lord, part(lord, "open"), deed)))
        (each->getInt("state") == kComplete ? complete : moved)->addObject(each);
    tellTasks(lord, "task.push", "task", moved);
    tellTasks(lord, "push.task.complete", "task", complete);
    if (deed && (deed->kind != Deed::built || deed->id != kHeadquarters)) return;

    const Dictionary* chapter = chapterOf(lord);
    if (chapter && !isWaiting(lord, *chapter) && part(lord, "tasks").count() == 0) {
        openTasks(lord);
        tell(lord, "push.task.chapterTask.when.mainCity.levelup", wireOf("chapterTask", chapterInfo(lord)));
    }
    tellNewQuests(lord, openQuests(lord));
}

// --- claims

void tellStock(Player& lord, const Rewards& paid) {
    tell(lord, "push.city.refresh", amounts(lord));
    tell(lord, "push.pay", wireOf("gold", goldOf(lord)));
    for (const Reward& reward : paid)
        if (reward.type == Reward::kGoods) tellItem(lord, reward.id);
}

// For a client that missed the answer to a claim: what it thinks is open, or what the reward has made of his stock, may be out of date.
static void tellAll(Player& lord, const std::string& asked, const Rewards& paid) {
    Array* quests = toWire(part(lord, "open"));
    if (!part(lord, "open").has(asked) && !part(lord, "tasks").has(asked))
        quests->addObject(wireOf({{"id", asked}, {"state", std::to_string(kTaken)}}));
    tellTasks(lord, "task.push", "task", quests);
    tellTasks(lord, "push.task.chapterTask", "chapterSubTaskArray", toWire(part(lord, "tasks")));
    tellStock(lord, paid);
}

static Dictionary* claimQuest(Call& call) {
    Player& lord = call.player;
    const std::string id = call.params.getString("id");
    call.afterRefusal = [id](Player& lord) { tellAll(lord, id, rewardsOf(questRecord(id))); };
    Dictionary &tasks = part(lord, "tasks"), &entries = part(lord, "open");
    Dictionary* task = tasks.getDictionary(id);
    const Dictionary* entry = task ? task : entries.getDictionary(id);
    if (!entry || entry->getInt("state") != kComplete) return refusal("quest_not_complete");

    const Dictionary& record = questRecord(id);
    if (task) task->set("state", kTaken);
    else {
        entries.removeObjectForKey(id);
        if (const int series = record.getInt("series")) {
            Dictionary& steps = part(lord, "steps");
            steps.set(std::to_string(series), steps.getInt(std::to_string(series)) + 1);
        } else part(lord, "done").set(id, 1);
    }
    Dictionary* reply = wireOf("reward", give(lord, rewardsOf(record)));
    if (task) return reply;
    std::vector<std::string> fresh = openQuests(lord);
    if (fresh.empty()) return reply;
    reply->setObject(toWire(fresh[0], *entries.getDictionary(fresh[0])), "task");
    fresh.erase(fresh.begin());
    tellNewQuests(lord, fresh);
    return reply;
}

// All that a chapter may have paid: its own reward, and those of its tasks.
static Rewards rewardsOfChapter(int number) {
    if (number < 1 || number > int(lines().chapters.size())) return {};
    const Dictionary& chapter = *lines().chapters[number - 1];
    Rewards rewards = parseRewards(chapter.getString("reward"));
    const std::string tasks = chapter.getString("tasks");
    for (std::string_view id : splitText(tasks, ";"))
        std::ranges::copy(rewardsOf(questRecord(std::string(id))), std::back_inserter(rewards));
    return rewards;
}

static Dictionary* claimChapter(Call& call) {
    Player& lord = call.player;
    call.afterRefusal = [asked = call.params.getInt("chapterid")](Player& lord) {
        if (asked < book(lord).getInt("chapter"))
            tell(lord, "push.task.chapterTask.when.mainCity.levelup", wireOf("chapterTask", chapterInfo(lord)));
        tellAll(lord, "", rewardsOfChapter(asked));
    };
    const Dictionary* chapter = chapterOf(lord);
    if (!chapter || call.params.getInt("chapterid") != chapter->getInt("number") || isWaiting(lord, *chapter))
        return refusal("chapter_not_complete");
    Rewards rewards = parseRewards(chapter->getString("reward"));
    for (auto& [id, value] : part(lord, "tasks")) {
        const int state = static_cast<Dictionary*>(value)->getInt("state");
        if (state == kOpen) return refusal("chapter_not_complete");
        if (state == kComplete) std::ranges::copy(rewardsOf(questRecord(std::string(id.view()))), std::back_inserter(rewards));
    }
    book(lord).set("chapter", chapter->getInt("number") + 1);
    openTasks(lord);
    Dictionary* reply = wireOf({{"result", true}, {"reward", give(lord, rewards)}});
    tellNewQuests(lord, openQuests(lord));
    return merged(reply, chapterInfo(lord));
}

static Dictionary* praise(Call& call) {
    const int platform = call.params.getInt("platforom");
    if (platform != 1 && platform != 2) return refusal(kOddRequest);
    call.player.section("_praised").set(std::to_string(platform), 1);
    checkQuests(call.player);
    return Dictionary::create();
}

// --- lists of rewards that windows ask for by number. Each feature has its own records in the group "reward_list".

static Dictionary* showRewards(Call& call) {
    const int id = call.params.getInt("rewardId");
    const Dictionary* record = configGroup("reward_list")->getDictionary(std::to_string(id));
    return record ? wireOf("reward", previewOf(parseRewards(record->getString("rewards")))) : refusal(kOddRequest);
}

// --- for the driver

static const char* completeQuest(Order& order) {
    const std::string id = order.word(0);
    for (const char* name : {"tasks", "open"}) {
        Dictionary* entry = part(order.player, name).getDictionary(id);
        if (!entry) continue;
        if (entry->getInt("state") != kOpen) return "it is complete already";
        entry->set("state", kComplete);
        entry->setObject(number(double(questRecord(id).getLong("para2"))), "num");
        Array* wire = Array::create();
        wire->addObject(toWire(id, *entry));
        const bool isTask = name == std::string_view("tasks");
        tellTasks(order.player, isTask ? "push.task.chapterTask" : "push.task.complete", isTask ? "chapterSubTaskArray" : "task", wire);
        return nullptr;
    }
    return "the lord has no such quest";
}

static const char* orderChapter(Order& order) {
    enterChapter(order.player, order.number(0, 1));
    Dictionary* push = wireOf("chapterTask", chapterInfo(order.player));
    tell(order.player, "push.task.chapterTask.when.mainCity.levelup", push);
    tellTasks(order.player, "task.push", "task", toWire(part(order.player, "open")));
    return nullptr;
}

static const char* orderCount(Order& order) {
    Dictionary& counted = order.player.section("_deeds");
    if (!setCounter(order.player, order.word(0), counted.getLong(order.word(0)) + order.number(1, 1))) return "nobody counts that";
    checkQuests(order.player);
    return nullptr;
}

// --- rows

void addQuestLineRules(Rules& rules) {
    rules.add(HandlerRow{"task.reward.get", claimQuest});
    rules.add(HandlerRow{"chapter.task", claimChapter});
    rules.add(HandlerRow{"praise.receive", praise});
    rules.add(HandlerRow{"get.rd.info", showRewards});
    rules.add(SampleRow{[](Player& lord, int level, double) { begin(lord, level, 2); }});
    rules.add(InitRow{[](Player& lord, double, Dictionary& init) {
        if (!book(lord).has("chapter")) begin(lord, highestLevel(lord, kHeadquarters), 0);
        else measured(lord, part(lord, "open"), nullptr);  // a goal may ask for less than it did
        init.setObject(toWire(part(lord, "open")), "task");
        init.setObject(chapterInfo(lord), "chapterTask");
    }});
    rules.add(WordRow{"quest", "ID: completes a quest that the lord has", completeQuest});
    rules.add(WordRow{"chapter", "N: enters a chapter; one above the last ends them", orderChapter});
    rules.add(WordRow{"count", "GOAL N: adds to a counter, as in trained.107000", orderCount});
}

}  // namespace server
