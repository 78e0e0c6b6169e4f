#include "achievements.h"
#include "goals.h"
#include "quests.h"
#include "server/lord/profiles.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/wire.h"

namespace server {

constexpr int kFirstOwnedLevel = 3;  // of a medal

using Series = std::map<int, std::vector<const Dictionary*>>;  // each in the order of its steps
static const Series& allSeries() {
    static const Dictionary* read = nullptr;
    static Series series;
    const Dictionary* group = configGroup("achievement");
    if (read == group) return series;
    read = group;
    series.clear();
    for (auto& [id, entry] : *group) {
        const auto* step = static_cast<Dictionary*>(entry);
        series[step->getInt("series")].push_back(step);
    }
    for (auto& [number, steps] : series) std::ranges::sort(steps, {}, [](auto* step) { return step->getInt("level"); });
    return series;
}

constexpr const char* kClaimed = "_achievements";  // steps, by series
static bool isMet(const Player& lord, const Dictionary& step) { return goalValue(lord, step) >= step.getLong("para1"); }

// Sample lords have claimed all that they have reached.
static size_t stepsTaken(const Player& lord, int series, const std::vector<const Dictionary*>& steps) {
    if (!lord.isNeighbour()) return std::min(steps.size(), size_t(lord.section(kClaimed).getInt(std::to_string(series))));
    return size_t(std::ranges::find_if(steps, [&](auto* step) { return !isMet(lord, *step); }) - steps.begin());
}

static Dictionary* toWire(Player& lord, const Dictionary& step, bool isTaken) {
    const bool isComplete = isTaken || isMet(lord, step);
    return wireOf({{"id", step.getString("id")},
                   {"num", isTaken ? step.getLong("para1") : goalValue(lord, step)},
                   {"state", isTaken ? 2 : int(isComplete)},
                   {"reward", previewOf(parseRewards(step.getString("reward")))}});
}

// --- deeds

// Complete or not: clients show how far he is.
void checkAchievements(Player& lord, const Deed* deed) {
    if (!isHeard(lord)) return;
    Array* moved = Array::create();
    for (auto& [series, steps] : allSeries()) {
        const size_t taken = stepsTaken(lord, series, steps);
        if (taken < steps.size() && (!deed || mayMove(*steps[taken], *deed))) moved->addObject(toWire(lord, *steps[taken], false));
    }
    if (moved->count()) tell(lord, "push.achieve.complete", wireOf("achieve", moved));
}

// --- requests

static Dictionary* listAchievements(Call& call) {
    Array* list = Array::create();
    for (auto& [series, steps] : allSeries()) {
        const size_t taken = stepsTaken(call.player, series, steps);
        for (size_t step = 0; step < std::min(taken + 1, steps.size()); ++step)
            list->addObject(toWire(call.player, *steps[step], step < taken));
    }
    // This request also follows a claim without an answer.
    if (call.player.section(kClaimed).has("paid")) tellStock(call.player, {});
    call.player.section(kClaimed).removeObjectForKey("paid");
    return wireOf("list", list);
}

static Dictionary* claimAchievement(Call& call) {
    Player& lord = call.player;
    const std::string id = call.params.getString("id");
    const int series = configRecord(id)->getInt("series");
    const auto found = allSeries().find(series);
    const size_t taken = found == allSeries().end() ? 0 : stepsTaken(lord, series, found->second);
    if (found == allSeries().end() || taken == found->second.size() || found->second[taken]->getString("id") != id ||
        !isMet(lord, *found->second[taken]))
        return refusal("quest_not_complete");
    const auto& steps = found->second;
    lord.section(kClaimed).set(std::to_string(series), int(taken) + 1);
    lord.section(kClaimed).set("paid", 1);
    Dictionary* reply = wireOf("reward", give(lord, parseRewards(steps[taken]->getString("reward"))));
    if (taken + 1 < steps.size()) reply->setObject(toWire(lord, *steps[taken + 1], false), "next");
    return reply;
}

// --- medals

Array* medalsOf(const Player& lord) {
    Array* medals = Array::create();
    for (auto& [series, steps] : allSeries())
        if (const size_t level = stepsTaken(lord, series, steps); level >= kFirstOwnedLevel)
            medals->addObject(wireOf({{"id", steps[0]->getString("medal")}, {"level", int(level)}}));
    return medals;
}

std::string medalWornBy(const Player& lord) {
    if (!lord.isNeighbour()) return lord.section("lord").getString("medal");
    const std::vector<Dictionary*> medals = rows(*medalsOf(lord));
    return medals.empty() ? "" : medals[0]->getString("id");
}

static Dictionary* wearMedal(Call& call) {
    const std::string wanted = call.params.getString("medal");
    const std::vector<Dictionary*> owned = rows(*medalsOf(call.player));
    if (std::ranges::none_of(owned, [&](auto* medal) { return medal->getString("id") == wanted; })) return refusal(kOddRequest);
    call.player.section("lord").set("medal", wanted);
    return Dictionary::create();
}

// Two are left to claim, and three medals earned: one of them far.
static void giveSampleAchievements(Player& lord, int, double) {
    constexpr int kMedals = 3, kFarLevel = 7;
    int left = 2, medals = 0;
    for (auto& [series, steps] : allSeries()) {
        size_t taken = size_t(std::ranges::find_if(steps, [&](auto* step) { return !isMet(lord, *step); }) - steps.begin());
        if (medals < kMedals) {
            taken = std::max(taken, medals == 0 ? std::min<size_t>(kFarLevel, steps.size()) : kFirstOwnedLevel);
            ++medals;
        } else if (taken > 0 && left > 0) {
            --taken;
            --left;
        }
        lord.section(kClaimed).set(std::to_string(series), int(taken));
    }
}

void addAchievementRules(Rules& rules) {
    rules.add(HandlerRow{"achieve.ls", listAchievements});
    rules.add(HandlerRow{"achieve.find", [](Call& call) {
                             checkAchievements(call.player, nullptr);
                             return Dictionary::create();
                         }});
    rules.add(HandlerRow{"achieve.reward", claimAchievement});
    rules.add(HandlerRow{"medal.list", [](Call& call) { return wireOf("medal", medalsOf(call.player)); }});
    rules.add(HandlerRow{"medal.save", wearMedal});
    rules.add(SampleRow{giveSampleAchievements});
    addProfileField({"medalList", [](const Player& lord) -> Ref* { return medalsOf(lord); }});
}

}  // namespace server
