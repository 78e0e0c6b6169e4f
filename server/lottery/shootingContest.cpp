#include "shootingContest.h"
#include "server/events/calendar.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {

constexpr const char* kShootingContest = "57009";

struct ShootingScore {
    int points = 0;
    std::set<Id> taken;
    void fields(auto& field) {
        field("points", points);
        field("taken", taken);
    }
};
constexpr Kind<ShootingScore> kShootingScores{"shootingScore"};

void scoreShots(Player& lord, int diamonds) {
    if (diamonds > 0 && runningEvent(kShootingContest)) edit(kShootingScores, lord.uid).points += diamonds;
}

static Dictionary* tellShooting(Call& call) {
    if (!runningEvent(kShootingContest)) return refusal("170304");
    const ShootingScore* score = read(kShootingScores, call.player.uid);
    Array *stages = Array::create(), *taken = Array::create();
    for (auto& [id, row] : *configGroup("shooting_stage")) {
        const Dictionary& record = *static_cast<Dictionary*>(row);
        stages->addObject(wireOf({{"id", std::string(id.view())},
                                  {"Node", record.getInt("points")},
                                  {"Gift", previewOf(parseRewards(record.getString("rewards")))}}));
    }
    if (score)
        for (const Id& id : score->taken) taken->addObject(String::create(id));
    return wireOf({{"shootingTotal", score ? score->points : 0}, {"shootingReward", stages}, {"shootingRewarded", taken}});
}

static Dictionary* claimShooting(Call& call) {
    const Id id = call.params.getString("id");
    const Dictionary* stage = configGroup("shooting_stage")->getDictionary(id);
    if (!runningEvent(kShootingContest)) return refusal("170304");
    ShootingScore& score = edit(kShootingScores, call.player.uid);
    if (!stage || score.points < stage->getInt("points") || !score.taken.insert(id).second) return refusal("88160027");
    return wireOf({{"id", id}, {"reward", give(call.player, parseRewards(stage->getString("rewards")))}});
}

static void beginShooting(const EventRun&) { eraseAll(kShootingScores); }

void addShootingRules(Rules& rules) {
    addTimedEvent({.id = kShootingContest, .open = beginShooting});
    rules.add(HandlerRow{"shooting.activity.reward", claimShooting});
    rules.add(HandlerRow{"shooting.activity.start", tellShooting});
}

}  // namespace server
