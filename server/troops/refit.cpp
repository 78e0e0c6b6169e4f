// The refit of a whole class of soldiers: parts bring experience, and each level raises one of the class's twelve points.
#include "engine/base/convert.h"
#include "server/city/city.h"
#include "server/lord/commander.h"
#include "units.h"
#include <random>

namespace server {

constexpr int kRefitOpensAt = 10, kLastRefitLevel = 80, kPowerOfRefitLevel = 100, kFirstLevelGift = 5;

// The state's "_refit" holds {level, exp, tries, day, triesThatDay} by class, "_refitPoints" the level of each row of "refit_point".
static Dictionary& refitOf(Player& player, int soldierClass) {
    Dictionary& all = player.section("_refit");
    const std::string key = std::to_string(soldierClass);
    if (!all.getDictionary(key)) all.setObject(Dictionary::create(), key);
    return *all.getDictionary(key);
}

int refitLevel(const Player& player, int soldierClass) {
    const Dictionary* all = player.state->getDictionary("_refit");
    const Dictionary* refit = all ? all->getDictionary(std::to_string(soldierClass)) : nullptr;
    return refit ? refit->getInt("level") : 0;
}

int refitPower(const Player& player) {
    int levels = 0;
    for (const Trainer& trainer : trainers) levels += refitLevel(player, trainer.soldierClass);
    return levels * kPowerOfRefitLevel;
}

static int partsOfTry(int level) { return 1 + level / 5; }
static int expOfLevel(int level) { return 50 + 25 * level; }

static std::vector<const Dictionary*> pointsOf(int soldierClass) {
    std::vector<const Dictionary*> points;
    for (auto& [id, entry] : *configGroup("refit_point"))
        if (auto* point = static_cast<Dictionary*>(entry); point->getInt("type") == soldierClass) points.push_back(point);
    return points;
}

static int levelOfPoint(Player& player, const Dictionary& point) { return countIn(player, "_refitPoints", point.getString("id")); }

static double refitEffect(const Player& player, int number, double) {
    const Dictionary* levels = player.state->getDictionary("_refitPoints");
    if (!levels) return 0;
    double sum = 0;
    for (const std::string& id : levels->allKeys())
        if (const Dictionary& point = *configRecord(id); point.getInt("number") == number) sum += levels->getInt(id) * point.getInt("gain");
    return sum;
}

static Dictionary* refitInfo(Player& player, int soldierClass, double now) {
    const Dictionary& refit = refitOf(player, soldierClass);
    const int level = refit.getInt("level");
    Dictionary* info = Dictionary::create();
    info->set("type", soldierClass);
    info->set("level", level);
    info->set("exp", refit.getInt("exp"));
    info->set("total", level < kLastRefitLevel ? expOfLevel(level) : 0);
    info->set("power", level * kPowerOfRefitLevel);
    info->set("singleCostAmount", partsOfTry(level));
    info->set("todayTranTimes", refit.getInt("day") == dayOf(now) ? refit.getInt("triesThatDay") : 0);
    Array* details = Array::create();
    for (const Dictionary* point : pointsOf(soldierClass)) {
        Dictionary* detail = Dictionary::create();
        detail->set("id", point->getInt("first") + levelOfPoint(player, *point));
        detail->set("level", levelOfPoint(player, *point));
        detail->set("pointType", point->getInt("point"));
        details->addObject(detail);
    }
    info->setObject(details, "details");
    return info;
}

// Answers the point that rose.
static int raiseLevel(Player& player, int soldierClass, std::mt19937& dice) {
    Dictionary& refit = refitOf(player, soldierClass);
    const int level = refit.getInt("level") + 1;
    refit.set("level", level);
    // What was over is lost: clients know a new level by this 0.
    refit.set("exp", 0);
    std::vector<const Dictionary*> open = pointsOf(soldierClass);
    std::erase_if(open,
                  [&](auto* point) { return point->getInt("opens") > level || levelOfPoint(player, *point) >= point->getInt("top"); });
    if (open.empty()) return 0;
    const Dictionary& point = *open[dice() % open.size()];
    addCount(player, "_refitPoints", point.getString("id"), 1);
    return point.getInt("point");
}

static std::mt19937 refitDice(const Player& player, int soldierClass, int tries) {
    std::seed_seq seed{toInt(player.uid), soldierClass, tries};
    return std::mt19937(seed);
}

static Dictionary* tryRefit(Call& call) {
    Player& player = call.player;
    const int soldierClass = call.params.getInt("type");
    const Trainer* trainer = trainerOfClass(soldierClass);
    if (!trainer) return refusal(kOddRequest);
    if (highestLevel(player, kHeadquarters) < kRefitOpensAt || highestLevel(player, trainer->building) == 0) return refusal("102196");
    Dictionary& refit = refitOf(player, soldierClass);
    const int level = refit.getInt("level");
    if (level >= kLastRefitLevel) return refusal("refit_at_top");
    if (chargeItem(player, itemIds::kRefitParts, partsOfTry(level))) return refusal("109116");

    std::mt19937 dice = refitDice(player, soldierClass, refit.getInt("tries"));
    refit.set("tries", refit.getInt("tries") + 1);
    refit.set("triesThatDay", 1 + (refit.getInt("day") == dayOf(call.now) ? refit.getInt("triesThatDay") : 0));
    refit.set("day", dayOf(call.now));
    refit.set("exp", refit.getInt("exp") + 10 + int(dice() % 21));

    Dictionary* reply = Dictionary::create();
    const bool rises = refit.getInt("exp") >= expOfLevel(level);
    reply->set("isUpgrade", rises);
    if (rises) {
        if (refitPower(player) == 0) reply->setObject(addItem(player, itemIds::kRefitParts, kFirstLevelGift), "giftItem");
        reply->set("randomResultPointType", raiseLevel(player, soldierClass, dice));
        reply->set("trooptranPower", refitPower(player));
        tellPower(player, call.pushes);
    }
    reply->setObject(addItem(player, itemIds::kRefitParts, 0), "item");
    reply->setObject(refitInfo(player, soldierClass, call.now), "troopTran");
    return reply;
}

static void fillRefit(Player& player, double now, Dictionary& init) {
    Array* all = Array::create();
    for (const Trainer& trainer : trainers)
        if (trainer.soldierClass > 0) all->addObject(refitInfo(player, trainer.soldierClass, now));
    init.setObject(all, "troopTranList");
    init.set("baseBuildingLevel", kRefitOpensAt);
}

static void giveSampleRefit(Player& player, int level, double) {
    constexpr int kRefittedFrom = 25;
    addItem(player, itemIds::kRefitParts, 200);
    for (int soldierClass = 1; soldierClass <= 4 && level >= kRefittedFrom; ++soldierClass) {
        std::mt19937 dice = refitDice(player, soldierClass, 0);
        while (refitLevel(player, soldierClass) < 50 - 10 * soldierClass) raiseLevel(player, soldierClass, dice);
    }
}

void addRefitRules(Rules& rules) {
    rules.add(HandlerRow{"trooptran.tran", tryRefit});
    rules.add(InitRow{fillRefit});
    rules.add(EffectRow{refitEffect});
    rules.add(SampleRow{giveSampleRefit});
}

}  // namespace server
