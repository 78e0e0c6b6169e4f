#include "TDGameController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/RewardController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/itemHooks.h"
#include "controller/platform/AppLibHelper.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/heroes/notices.h"
#include "records/lord/GeneralState.h"
#include "records/stages/notices.h"

// --- configuration

Dictionary* TDGameController::getChapterInfo(int chapter) {
    Dictionary* record = LocalController::shared()->getObjectByKey(recordOfChapter(chapter));
    return record && record->count() ? record : nullptr;
}

const std::vector<StageConfig>& TDGameController::getStageSelectInfo(int chapter) {
    auto [known, isNew] = m_stages.try_emplace(chapter);
    const Dictionary* config = isNew ? getChapterInfo(chapter) : nullptr;
    for (int stage = 1; config && stage <= config->getInt("stage_num"); ++stage)
        known->second.emplace_back(*LocalController::shared()->getObjectByKey(recordOfStage(chapter * kStagesOfChapter + stage)));
    return known->second;
}

const StageConfig* TDGameController::stage(int id) {
    const auto& all = getStageSelectInfo(id / kStagesOfChapter);
    return firstWith(all, id, &StageConfig::id);
}

TowerMap TDGameController::mapOf(const StageConfig& stage) const {
    return TowerMap::of(*LocalController::shared()->getObjectByKey(stage.map));
}

// --- progress

const TDstageSelectData* TDGameController::victoryIn(int stage) const {
    const auto chapter = stageState().stageSelectMap.find(stage / kStagesOfChapter);
    if (chapter == stageState().stageSelectMap.end()) return nullptr;
    return findIn(chapter->second, stage % kStagesOfChapter);
}

int TDGameController::stageToPlay(int chapter) const {
    int stage = 1;
    while (victoryIn(chapter * kStagesOfChapter + stage)) ++stage;
    return stage;
}

StageProgress TDGameController::progressOf(const StageConfig& stage) const {
    const int next = stageToPlay(stage.chapter);
    return stage.stage < next ? kStagePassed : stage.stage == next ? kStageOpen : kStageLocked;
}

bool TDGameController::isComplete(int chapter) {
    const auto& all = getStageSelectInfo(chapter);
    return !all.empty() && stageToPlay(chapter) > int(all.size());
}

int TDGameController::getLatestChapter(int difficulty) const {
    const auto& latest = stageState().latestChapterMap;
    const auto found = latest.find(difficulty);
    return found == latest.end() ? difficulty * kChaptersOfDifficulty + 1 : found->second;
}

int TDGameController::starsOf(int chapter) const {
    const auto found = stageState().stageSelectMap.find(chapter);
    int stars = 0;
    if (found != stageState().stageSelectMap.end())
        for (auto& [stage, victory] : found->second) stars += victory.rate;
    return stars;
}

TDGameController::Box TDGameController::chapterBox(int chapter, int number) {
    const Dictionary* config = getChapterInfo(chapter);
    if (!config) return Box::closed;
    const auto& opened = stageState().chapterStarAwardMap;
    if (const auto found = opened.find(config->getInt(fmt::format("cmd_reward_{}_id", number)));
        found != opened.end() && found->second == 1)
        return Box::opened;
    return starsOf(chapter) >= config->getInt(fmt::format("star_{}", number)) ? Box::ready : Box::closed;
}

TDGameController::Box TDGameController::boxOf(const StageConfig& stage) const {
    const TDstageSelectData* victory = victoryIn(stage.id);
    return !victory ? Box::closed : victory->gotBoxReward == 0 ? Box::ready : Box::opened;
}

int TDGameController::battlesLeft(const StageConfig& stage) const {
    const TDstageSelectData* victory = victoryIn(stage.id);
    return std::max(0, stage.battlesADay - (victory ? victory->customsNum : 0));
}

int TDGameController::sweepsOfTen(const StageConfig& stage) const {
    const int affordable = stage.energy > 0 ? data().stageStrength / stage.energy : kMostSweeps;
    return std::min({kMostSweeps, affordable, battlesLeft(stage)});
}

bool TDGameController::hasEnergyFor(const StageConfig& stage) const { return data().stageStrength >= stage.energy; }

int TDGameController::stageWith(int item) {
    int found = 0;
    for (int chapter = 1; getChapterInfo(chapter); ++chapter)
        for (const StageConfig& stage : getStageSelectInfo(chapter))
            if (std::ranges::count(stage.again, item, &Reward::id) > 0) {
                if (found == 0) found = stage.id;
                if (chapter <= getLatestChapter(0) && progressOf(stage) != kStageLocked) return stage.id;
            }
    return found;
}

bool TDGameController::isHardOpen(int chapter) {
    return isComplete(chapter) && (chapter < 2 || isComplete(kChaptersOfDifficulty + chapter - 1));
}

int TDGameController::chapterOf(int difficulty, int shown) {
    const int number = shown % kChaptersOfDifficulty;
    return difficulty == 1 && isHardOpen(number) ? kChaptersOfDifficulty + number : getLatestChapter(difficulty);
}

std::vector<int> TDGameController::newKindsIn(const StageConfig& stage, int wave) {
    std::vector<int> kinds;
    if (victoryIn(stage.id) || stage.chapter >= kFirstZoneChapter || wave < 1 || wave > int(stage.waves.size())) return kinds;
    const auto comes = [](const StageConfig& other, size_t waves, int kind) {
        return std::any_of(other.waves.begin(), other.waves.begin() + long(waves), [kind](const StageConfig::Wave& each) {
            return std::ranges::count(each, kind, &std::pair<int, int>::first) > 0;
        });
    };
    for (auto [kind, count] : stage.waves[wave - 1]) {
        bool isKnown = comes(stage, wave - 1, kind);
        for (int chapter = 1; chapter <= stage.chapter && !isKnown; ++chapter)
            for (const StageConfig& other : getStageSelectInfo(chapter))
                isKnown = isKnown || (other.id < stage.id && comes(other, other.waves.size(), kind));
        if (!isKnown) kinds.push_back(kind);
    }
    return kinds;
}

void TDGameController::startDay() {
    for (auto& [chapter, victories] : stageState().stageSelectMap)
        for (auto& [stage, victory] : victories) victory.customsNum = 0;
    postNotification(notice::lineSwept);
}

// --- battles

double TDGameController::treesGive(int value) {
    const GeneralInfo* lord = lordGeneral();
    double sum = 0;
    for (const char* tree : {abilityGroups::kHeroes, abilityGroups::kTurrets}) {
        if (!lord || !lord->abilitySkills.contains(tree)) continue;
        for (auto& [id, skill] : lord->abilitySkills.at(tree))
            for (size_t i = 0; i < skill->config->effectIds.size(); ++i)
                if (skill->config->effectIds[i] == value) sum += skill->config->effectAt(i, skill->level);
    }
    return sum;
}

static TurretCard makeCard(const std::string& id, int level, int quality, int star, double (*more)(int value)) {
    constexpr std::pair<int, double TurretCard::*> attributes[] = {
        {101, &TurretCard::attack},
        {102, &TurretCard::defence},
        {103, &TurretCard::health},
        {104, &TurretCard::speed},
        {105, &TurretCard::crit},
        {106, &TurretCard::dodge},
        {107, &TurretCard::hit},
        {108, &TurretCard::harder},
    };
    constexpr int kRangeValue = 120;
    const HeroConfig& config = heroConfig(id);
    TurretCard card{.hero = id, .kind = toInt(CCCommonUtils::getPropById(config.turret, "towerType"))};
    for (auto [number, member] : attributes)
        card.*member = config.attribute(number, std::max(1, level), quality, star) * (1 + more(number) / 100);
    card.range *= 1 + more(kRangeValue) / 100;
    for (size_t i = 0; i < std::min(config.turretSkills.size(), card.skills.size()); ++i)
        if (const std::string& skill = config.turretSkills[i]; config.opens(skill, quality))
            card.skills[i] = toDouble(CCCommonUtils::getPropById(std::to_string(toInt(skill) * 100 + star + 1), "para"));
    return card;
}

TurretCard TDGameController::cardOf(const std::string& hero, int level, int quality, int star) {
    return makeCard(hero, level, quality, star, treesGive);
}

TowerSkills TDGameController::skills() {
    constexpr const char* ids[] = {"695912", "695913", "695914"};
    TowerSkills skills;
    for (size_t i = 0; i < skills.size(); ++i) {
        const auto of = [id = ids[i]](const char* what) { return toInt(CCCommonUtils::getPropById(id, what)); };
        skills[i] = {.area = TowerSkill::Area(of("skill_areaType")),
                     .effect = TowerSkill::Effect(of("does")),
                     .id = toInt(ids[i]),
                     .cost = of("skillCost"),
                     .cools = of("skill_cd") / 1000.,
                     .lasts = of("lasts") / 1000.,
                     .reach = double(of("skill_areaValue"))};
    }
    return skills;
}

std::vector<TurretCard> TDGameController::cards() const {
    std::vector<TurretCard> cards;
    for (const std::string& id : heroes().getHaveHeroIdlist())
        if (const HeroInfo* hero = heroes().getHeroInfoById(id); hero && hero->isAvailable())
            cards.push_back(cardOf(id, hero->heroLevel, hero->quality, hero->star));
    std::ranges::stable_sort(cards, std::greater(), &TurretCard::attack);
    return cards;
}

std::vector<TurretCard> TDGameController::cardsFor(const StageConfig& stage) const {
    if (stage.lent.empty()) return cards();
    std::vector<TurretCard> cards;
    for (const std::string& id : stage.lent) cards.push_back(makeCard(id, stage.heroLevel, 0, 0, [](int) { return 0.; }));
    return cards;
}

static void readEnergy(const Dictionary& reply) {
    if (const Dictionary* energy = reply.getDictionary("stageStrengthObj"))
        world().syncTDStrength(energy->getDouble("lastStageStrengthTime"), energy->getInt("stageStrength"));
}

// As chests hand things out, and as the rewards of any other reply are read.
static Array* wrapped(const Array* things) {
    Array* rewards = Array::create();
    eachDictionary(things, [rewards](Dictionary& thing) {
        Dictionary* reward = Dictionary::create();
        reward->set("type", std::to_string(Reward::kGoods));
        reward->setObject(&thing, "value");
        rewards->addObject(reward);
    });
    return rewards;
}

void TDGameController::keepVictory(const Dictionary& reply) {
    const Dictionary* news = reply.getDictionary("stageData");
    if (!news) return;  // a defeat
    TDstageSelectData victory;
    victory.fill(*news);
    stageState().stageSelectMap[victory.chapter][victory.stage] = victory;
    for (int difficulty = 0; difficulty < 3; ++difficulty)
        stageState().latestChapterMap[difficulty] = CCCommonUtils::getLatestChapter(difficulty);
    if (isZoneChapter(victory.chapter)) {
        buildings().warResult.isWin = true;
        buildings().updateBlockId();
        buildings().readField(&reply);
    }
    readEnergy(reply);
    Array* rewards = wrapped(reply.getArray("rewardArray"));
    lastRewards = rewardsOf(rewards);
    rewarder().retReward(rewards, false, false);
    postNotification(notice::stagesOfLineChanged);
    postNotification(notice::heroTips);
}

CommandBase* TDGameController::enter(int stage) {
    lastStage = stage;
    CommandBase* request = (new Request("zombie.stage.enter"))->with("stageId", stage);
    return request->then([stage](const Dictionary&) { AppLibHelper::fbEventTD(stage); });
}

CommandBase* TDGameController::end(int stage, int stars) {
    auto* request = new Request("zombie.stage.end");
    lastRewards.clear();
    request->onReply([stage, stars](const Dictionary& reply) {
        AppLibHelper::fbEventTDResult(stage, stars);
        stages().keepVictory(reply);
        postNotification(notice::lineRewards);
    });
    return request->with("stageId", stage)->with("rate", stars);
}

CommandBase* TDGameController::strike(int stage, bool ten) {
    auto* request = new Request("zombie.stage.sweep");
    lastStage = stage;
    lastRewards.clear();
    request->onReply([](const Dictionary& reply) {
        stages().keepVictory(reply);
        postNotification(notice::lineSwept);
    });
    return request->with("id", stage)->with("sweepType", ten ? 2 : 1);
}

static void showBoxRewards(const Dictionary& reply) {
    postNotification(notice::stagesOfLineChanged);
    Dictionary* effects = Dictionary::create();
    effects->setObject(wrapped(reply.getArray("boxReward")), "reward");
    showChest(*effects);
}

CommandBase* TDGameController::openBox(int stage) {
    auto* request = new Request("zombie.stage.open.box");
    request->onReply([stage](const Dictionary& reply) {
        stageState().stageSelectMap[stage / kStagesOfChapter][stage % kStagesOfChapter].gotBoxReward = 1;
        showBoxRewards(reply);
    });
    return request->with("id", stage);
}

CommandBase* TDGameController::openChapterBox(int chapter, int number) {
    auto* request = new Request("zombie.chapter.open.box");
    request->onReply([](const Dictionary& reply) {
        stageState().chapterStarAwardMap[reply.getInt("id")] = 1;
        showBoxRewards(reply);
    });
    const Dictionary* config = getChapterInfo(chapter);
    return request->with("id", config ? config->getInt(fmt::format("cmd_reward_{}_id", number)) : 0);
}
