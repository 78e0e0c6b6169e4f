// The stages of the last line. Clients fight; here stands what a battle takes, what it gives, and whether it can have been one.
#include "stages.h"
#include "energy.h"
#include "server/city/city.h"
#include "server/deeds.h"
#include "server/lord/skillTrees.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store/vip.h"
#include "server/wire.h"

namespace server {

constexpr const char *kLocked = "192227", *kNoBattles = "190972", *kNoEnergy = "stage_no_energy";

StageConfig stageOf(int id) { return StageConfig(*configRecord(recordOfStage(id))); }

// "_stages": those that are won, by id: {rate, battles, day: that of the battles, box: 1 when it is open}.
const Dictionary* victoryIn(const Player& lord, int stage) { return lord.section("_stages").getDictionary(std::to_string(stage)); }
static int battlesOf(const Dictionary* victory, double now) {
    return victory && victory->getInt("day") == dayOf(now) ? victory->getInt("battles") : 0;
}
static Dictionary* newsOf(int stage, const Dictionary& victory, double now) {
    return wireOf({{"stageId", stage},
                   {"stage", stage % kStagesOfChapter},
                   {"chapter", stage / kStagesOfChapter},
                   {"rate", victory.getInt("rate")},
                   {"customsNum", battlesOf(&victory, now)},
                   {"gotBoxReward", victory.getInt("box")}});
}

static int starsOf(Player& lord, int chapter = 0) {  // 0: of all
    int stars = 0;
    Dictionary& all = lord.section("_stages");
    for (const std::string& stage : all.allKeys())
        if (chapter == 0 || atoi(stage.c_str()) / kStagesOfChapter == chapter) stars += all.getDictionary(stage)->getInt("rate");
    return stars;
}

static bool isComplete(const Player& lord, int chapter) {
    const Dictionary& record = *configRecord(recordOfChapter(chapter));
    return record.getInt("stage_num") > 0 && victoryIn(lord, chapter * kStagesOfChapter + record.getInt("stage_num"));
}

// The first hard chapter waits for the first normal one, all others for the one before them.
static bool isOpen(const Player& lord, const StageConfig& stage) {
    if (isZoneChapter(stage.chapter)) return isFoughtFor(lord, stage.id);
    if (stage.stage > 1) return victoryIn(lord, stage.id - 1);
    if (stage.chapter % kChaptersOfDifficulty > 1) return isComplete(lord, stage.chapter - 1);
    return stage.chapter == 1 || isComplete(lord, stage.chapter - kChaptersOfDifficulty);
}

static const char* whyNotFight(Player& lord, const StageConfig& stage, double now) {
    if (!stage.exists() || stage.id == kDemoStage) return kOddRequest;
    if (!isOpen(lord, stage)) return kLocked;
    const Dictionary* before = victoryIn(lord, stage.id);
    if (!before && highestLevel(lord, kHeadquarters) < stage.baseLevel) return "stage_city_low";
    if (battlesOf(before, now) >= stage.battlesADay) return kNoBattles;
    return energyOf(lord, now) < stage.energy ? kNoEnergy : nullptr;
}

static Dictionary* enterStage(Call& call) {
    const StageConfig stage = stageOf(call.params.getInt("stageId"));
    if (const char* why = whyNotFight(call.player, stage, call.now)) return refusal(why);
    call.player.section("_stageEntry").removeAllObjects();
    setAll(call.player.section("_stageEntry"), {{"stage", stage.id}, {"time", call.now}});
    return Dictionary::create();
}

// Clients want each thing as they get it from a chest.
static Array* thingsOf(const Array& given) {
    Array* things = Array::create();
    for (size_t i = 0; i < given.count(); ++i)
        if (Dictionary* entry = given.getDictionary(i); entry && entry->getDictionary("value"))
            things->addObject(entry->getDictionary("value"));
    return things;
}

Dictionary* winStage(Player& lord, const StageConfig& stage, int stars, int times, double now) {
    const Dictionary* before = victoryIn(lord, stage.id);
    Rewards rewards = before ? stage.again : stage.first;
    for (Reward& reward : rewards) reward.count *= times;
    useEnergy(lord, stage.energy * times, now);
    Dictionary* victory = wireOf({{"rate", std::max(stars, before ? before->getInt("rate") : 0)},
                                  {"battles", battlesOf(before, now) + times},
                                  {"day", dayOf(now)},
                                  {"box", before ? before->getInt("box") : 0}});
    lord.section("_stages").setObject(victory, std::to_string(stage.id));
    setStageStars(lord, starsOf(lord));
    for (int i = 0; i < times; ++i) happened(lord, {Deed::wonStage, 1, stage.id, stars});
    Dictionary* reply = wireOf({{"stageData", newsOf(stage.id, *victory, now)},
                                {"stageStrengthObj", energyNews(lord, now)},
                                {"rewardArray", thingsOf(*give(lord, rewards))}});
    if (isZoneChapter(stage.chapter)) reply->setObject(fieldOf(lord), "currentField");
    return reply;
}

// Each entry is good for one result.
static Dictionary* endStage(Call& call) {
    Dictionary& entry = call.player.section("_stageEntry");
    const StageConfig stage = stageOf(call.params.getInt("stageId"));
    const int stars = call.params.getInt("rate");
    if (!stage.exists() || entry.getInt("stage") != stage.id || stars < 0 || stars > 3) return refusal(kOddRequest);
    if (const Dictionary* told = entry.getDictionary("won")) return copyOf(*told);  // it was lost on the way
    const double lasted = call.now - entry.getDouble("time");
    entry.removeAllObjects();
    if (stars == 0) return Dictionary::create();
    if (lasted < stage.lastWaveAt() / StageConfig::kTopSpeed) return refusal(kOddRequest);
    if (const char* why = whyNotFight(call.player, stage, call.now)) return refusal(why);
    Dictionary* reply = winStage(call.player, stage, stars, 1, call.now);
    setAll(entry, {{"stage", stage.id}, {"won", reply}});
    return copyOf(*reply);
}

static Dictionary* sweepStage(Call& call) {
    constexpr int kTen = 2, kVipForTen = 3, kStagesForOne = 5;
    const StageConfig stage = stageOf(call.params.getInt("id"));
    const bool isTen = call.params.getInt("sweepType") == kTen;
    if (const char* why = whyNotFight(call.player, stage, call.now)) return refusal(why);
    if (isTen && vipOf(call.player).level < kVipForTen) return refusal("190974");
    if (!isTen && !victoryIn(call.player, kStagesOfChapter + kStagesForOne)) return refusal("190973");
    const Dictionary* before = victoryIn(call.player, stage.id);
    if (!before || before->getInt("rate") < 3) return refusal("190978");
    const int affordable = stage.energy > 0 ? energyOf(call.player, call.now) / stage.energy : kMostSweeps;
    return winStage(
        call.player, stage, 3, isTen ? std::min({kMostSweeps, affordable, stage.battlesADay - battlesOf(before, call.now)}) : 1, call.now);
}

// --- a stage's own box

static Dictionary* tellBox(Call& call) {
    const StageConfig stage = stageOf(call.params.getInt("id"));
    Array* things = Array::create();
    for (const Reward& reward : stage.box) things->addObject(wireOf({{"id", reward.id}, {"num", reward.count}}));
    return wireOf({{"id", stage.id}, {"boxInfo", things}});
}

static Dictionary* openBox(Call& call) {
    const StageConfig stage = stageOf(call.params.getInt("id"));
    const Dictionary* victory = victoryIn(call.player, stage.id);
    if (stage.box.empty() || !victory || victory->getInt("box")) return refusal(kOddRequest);
    call.player.section("_stages").setObject(merged(copyOf(*victory), wireOf("box", 1)), std::to_string(stage.id));
    return wireOf({{"id", stage.id}, {"boxReward", thingsOf(*give(call.player, stage.box))}});
}

// --- the boxes of a chapter. Their ids end in 1 to 3; those that are open stand in "chapter_star_award", as clients read it.

static Dictionary* openChapterBox(Call& call) {
    const int box = call.params.getInt("id"), number = box % 10, chapter = box / 10;
    const Dictionary& record = *configRecord(recordOfChapter(chapter));
    const std::string opened = call.player.state->getString("chapter_star_award"), id = std::to_string(box);
    if (number < 1 || number > 3 || record.getString(fmt::format("cmd_reward_{}_id", number)) != id) return refusal(kOddRequest);
    if (("," + opened + ",").find("," + id + ",") != std::string::npos) return refusal(kOddRequest);
    if (starsOf(call.player, chapter) < record.getInt(fmt::format("star_{}", number))) return refusal("stage_few_stars");
    call.player.state->set("chapter_star_award", opened.empty() ? id : opened + "," + id);
    const Rewards rewards = itemRewardsOf(record.getString(fmt::format("reward_{}", number)));
    return wireOf({{"id", box}, {"boxReward", thingsOf(*give(call.player, rewards))}});
}

// --- what clients know from the start

static void fillStages(Player& lord, double now, Dictionary& init) {
    Array* list = Array::create();
    Dictionary& all = lord.section("_stages");
    for (const std::string& stage : all.allKeys()) list->addObject(newsOf(atoi(stage.c_str()), *all.getDictionary(stage), now));
    init.setObject(list, "stage_select_data");
}

static void winStages(Player& lord, int chapter, int last, int stars) {
    for (int stage = 1; stage <= last; ++stage)
        lord.section("_stages").setObject(wireOf("rate", stars ? stars : 1 + stage * 2 % 3),
                                          std::to_string(chapter * kStagesOfChapter + stage));
    setStageStars(lord, starsOf(lord));
}

// All chapters below the city's level, and half of the next.
static void sampleStages(Player& lord, int level, double) {
    for (int chapter = 1;; ++chapter) {
        const Dictionary& next = *configRecord(recordOfChapter(chapter + 1));
        const int stages = configRecord(recordOfChapter(chapter))->getInt("stage_num");
        if (stages == 0) return;
        const bool isBelow = next.count() && stageOf((chapter + 1) * kStagesOfChapter + 1).baseLevel <= level;
        winStages(lord, chapter, isBelow ? stages : stages / 2, 0);
        if (!isBelow) return;
    }
}

static const char* orderStages(Order& order) {
    const int chapter = order.number(0), stage = order.number(1);
    if (!stageOf(chapter * kStagesOfChapter + stage).exists()) return "there is no such stage";
    winStages(order.player, chapter, stage, order.number(2, 3));
    return nullptr;
}

constexpr HandlerRow stageHandlers[] = {
    {"zombie.chapter.open.box", openChapterBox},
    {"zombie.stage.box.info", tellBox},
    {"zombie.stage.end", endStage},
    {"zombie.stage.enter", enterStage},
    {"zombie.stage.open.box", openBox},
    {"zombie.stage.sweep", sweepStage},
};

void addStageBattles(Rules& rules) {
    rules.add(stageHandlers);
    rules.add(InitRow{fillStages});
    rules.add(SampleRow{sampleStages});
    rules.add(WordRow{"stages", "CHAPTER STAGE [STARS]: wins it and those before it, which the next login tells", orderStages});
}

}  // namespace server
