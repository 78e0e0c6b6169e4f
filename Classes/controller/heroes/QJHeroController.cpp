/*
 * Answers questions about heroes from the records in HeroState, the configuration and the goods
 * that the player holds. Many methods walk through ownHeroes or look one hero up with ownHero,
 * which keeps captives in the same table out of the answer. The checks for improvements share
 * learner, and canImproveAny joins them with the check for recruiting. Pointers and references
 * that are handed out lead into the table, so they end when removeHero erases their hero.
 */
#include "QJHeroController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/lord/GeneralState.h"
#include <ranges>

// The view is lazy and yields the records themselves, not copies, so nothing may be erased from
// the table during a walk over it.
static auto ownHeroes() {
    return std::views::values(heroState().heroMap) |
           std::views::filter([](const HeroInfo& hero) { return hero.isOwn() && !hero.heroId.empty(); });
}

// Asked for by each red dot, and the group of all goods is long.
static const std::vector<int>& allExpItems() {
    std::vector<int>& items = heroState().expItems;
    // Only the ids are kept; how many there are is read afresh through held. As long as nothing
    // matches, the list stays empty and each call searches again.
    if (items.empty())
        for (auto& [id, item] : tools().getTools())
            if (item.type == ToolInfo::kResource && item.type2 == 14) items.push_back(id);
    return items;
}

static int held(int item) { return tools().getToolInfoById(item).getCNT(); }

// --- who is there

HeroInfo* QJHeroController::getHeroInfoById(const std::string& key) const {
    // A full key finds whoever is in the table, also a captive; a bare id is left to ownHero.
    const auto found = heroState().heroMap.find(key);
    return found != heroState().heroMap.end() ? &found->second : ownHero(key);
}

HeroInfo& QJHeroController::getIsPlayedHeroInfo() {
    for (HeroInfo& hero : ownHeroes())
        if (hero.isPlayed) return hero;
    HeroInfo* lord = ownHero(kLordHero);
    // The spare record is emptied each time it is handed out, so nothing that an earlier caller
    // wrote into it shows up. Changes to it never reach the table.
    return lord ? *lord : m_spare = {};
}

bool QJHeroController::isIncludeGeneralEffect(const std::string& key) {
    const HeroInfo* hero = key.empty() ? &getIsPlayedHeroInfo() : getHeroInfoById(key);
    // A hero who can't be found doesn't stand in the way: the answer is yes.
    return !hero || hero->isAvailable();
}

HeroInfo* QJHeroController::getHeroCurMaxExp() const {
    HeroInfo* most = nullptr;
    // With equal experience the first in the table wins; the result is null only when the table is
    // empty.
    for (auto& [key, hero] : heroState().heroMap)
        if (!most || hero.heroCurrentExp > most->heroCurrentExp) most = &hero;
    return most;
}

std::vector<std::string> QJHeroController::getHaveHeroIdlist() const {
    std::vector<std::string> ids;
    for (const HeroInfo& hero : ownHeroes()) ids.push_back(hero.heroId);
    return ids;
}

QJHeroController::Lists QJHeroController::getRecruitAndNotRecruitIdList() const {
    // It has to be false here: with true, getHeroIdList would call this method again without end.
    Lists lists{getHeroIdList(false), {}};
    const CCSafeObject<Dictionary> all = LocalController::shared()->getGroupByKey("hero");
    for (const std::string& id : all->allKeys())
        if (const HeroConfig& hero = heroConfig(id); !ownHero(id) && hero.isShown && CCCommonUtils::isOnlineServerId(hero.online))
            lists.others.push_back(id);
    return lists;
}

std::vector<std::string> QJHeroController::getHeroIdList(bool withOthers) const {
    std::vector<std::string> ids = getHaveHeroIdlist();
    // Stable, so heroes of the same level keep the table's order. The ids were just taken from own
    // heroes, which is why ownHero's result is used without a check.
    std::ranges::stable_sort(ids, std::greater(), [](const std::string& id) { return ownHero(id)->heroLevel; });
    if (withOthers) std::ranges::copy(getRecruitAndNotRecruitIdList().others, std::back_inserter(ids));
    return ids;
}

HeroInfo* QJHeroController::getRandomHeroInfo() {
    const std::vector<std::string> ids = getHaveHeroIdlist();
    if (ids.empty()) return nullptr;
    // What is remembered is the place in the list, and the roll is repeated until it differs. The
    // check of the size keeps a single hero from looping forever.
    int index = data().getRand(0, int(ids.size()));
    while (ids.size() > 1 && index == m_lastRandom) index = data().getRand(0, int(ids.size()));
    return ownHero(ids[m_lastRandom = index]);
}

void QJHeroController::removeHero(const Array* ids) {
    // A key in the table is the owner's uid followed by the hero's id. A null list removes
    // nothing, but the notice is still posted.
    for (size_t i = 0; ids && i < ids->count(); ++i) heroState().heroMap.erase(player().uid + ids->getString(i));
    postNotification(notice::heroesChanged);
}

// --- figures and names

int QJHeroController::getHeroAttributeValue(const std::string& heroId, int level, int attribute, int quality) {
    const HeroInfo* hero = ownHero(heroId);
    // Level and quality come from the caller, so values ahead of the present ones can be asked
    // for; only the star is the hero's own, and 0 if the player doesn't have him.
    return heroConfig(heroId).attribute(attribute, level, quality, hero ? hero->star : 0);
}

int QJHeroController::getHeroArmyLimitBuff(const std::string& heroId) {
    const HeroInfo* hero = ownHero(heroId);
    return hero ? heroConfig(heroId).marchRoom(hero->quality, hero->star) : 0;
}

std::string QJHeroController::getHeroAttributeName(int attribute) {
    constexpr const char* names[] = {"103600", "103601", "103605", "192036", "192032", "192033", "192034", "192035", "103601", "103602"};
    // 101 to 110 become places 0 to 9, so 105 gives "192032"; anything else gets the first name.
    return attribute > 100 && attribute <= 110 ? names[attribute - 101] : names[0];
}

std::string QJHeroController::getHeroQualityName(int quality) {
    // Tier 2 gives "76300003"; a quality above the top one falls back to the key of tier 0.
    return std::to_string(76300001 + (quality <= kTopQuality ? tierOfQuality(quality).tier : 0));
}

std::string QJHeroController::getHeroQuality(int tier, Frame frame) {
    constexpr const char* colours[] = {"white", "green", "blue", "purple", "oriange", "yellow"};
    constexpr const char* ends[] = {"", "-1", "_new"};
    // Tier 3 in the small frame gives "hero_quality_purple-1.png", and a tier outside 0 to 5 is
    // shown as white. The endings have to stay in the order of Frame.
    return fmt::format("hero_quality_{}{}.png", colours[tier >= 0 && tier <= 5 ? tier : 0], ends[int(frame)]);
}

// --- what can be done for them. Captives and the dead learn nothing.

static const HeroInfo* learner(const std::string& heroId) {
    const HeroInfo* hero = ownHero(heroId);
    return hero && hero->isAvailable() ? hero : nullptr;
}

std::vector<std::vector<QJHeroController::ExpItem>> QJHeroController::expItems() {
    std::vector<std::vector<ExpItem>> slots(6);
    for (int id : allExpItems()) {
        const ToolInfo& item = tools().getToolInfoById(id);
        // The property counts slots from 1, so 1 to 6 become 0 to 5; goods with another number are
        // left out.
        const int slot = toInt(CCCommonUtils::getPropById(std::to_string(id), "ui_use")) - 1;
        if (slot >= 0 && slot < int(slots.size())) slots[slot].push_back({id, toInt(item.getPara()), item.getCNT(), item.price > 0});
    }
    for (auto& slot : slots) std::ranges::sort(slot, {}, &ExpItem::id);
    return slots;
}

bool QJHeroController::checkCanLevelUp(const std::string& heroId) const {
    const HeroInfo* hero = learner(heroId);
    // A single item in stock is enough; whether it fills a whole level isn't asked.
    return hero && hero->heroLevel < CCCommonUtils::getQualityLVMax(heroId) &&
           std::ranges::any_of(allExpItems(), [](int item) { return held(item) > 0; });
}

// Exactly six kinds of parts are asked for; an entry with fewer can't be met.
bool QJHeroController::checkCanAdvance(const std::string& heroId) const {
    constexpr size_t kSlots = 6;
    const HeroInfo* hero = learner(heroId);
    const HeroConfig::Promotion* next = hero ? heroConfig(heroId).promotion(hero->quality) : nullptr;
    // The size has to be checked before the parts, as the search runs up to the sixth without
    // looking for the end. Parts after the sixth aren't looked at.
    return next && hero->heroLevel >= next->level && next->parts.size() >= kSlots &&
           std::all_of(
               next->parts.begin(), next->parts.begin() + kSlots, [](const HeroCost& part) { return held(part.item) >= part.count; });
}

bool QJHeroController::checkCanEvolution(const std::string& heroId) const {
    const HeroInfo* hero = learner(heroId);
    const HeroConfig::Evolution* next = hero ? heroConfig(heroId).evolution(hero->star) : nullptr;
    // Null covers both a hero who can't learn and one without a further step. The shards alone
    // don't do: his quality must be high enough too.
    return next && hero->quality >= next->quality && held(next->shards.item) >= next->shards.count;
}

QJHeroController::Recruiting QJHeroController::getHeroRecruitType(const std::string& heroId) const {
    if (getHeroInfoById(heroId)) return kOwned;
    const HeroConfig& hero = heroConfig(heroId);
    if (hero.way == HeroConfig::kByStars) return heroState().stars >= hero.starsNeeded ? kReady : kNotYet;
    // A hero who is won in some other way than by stars or shards is never ready here.
    return hero.way == HeroConfig::kByShards && held(hero.shards.item) >= hero.shards.count ? kReady : kNotYet;
}

bool QJHeroController::canImproveAny() const {
    // Heroes who are hidden or not online on this server are already missing from the others, so
    // enough shards for one of them don't count.
    const Lists lists = getRecruitAndNotRecruitIdList();
    return std::ranges::any_of(
               lists.owned,
               [this](const std::string& id) { return checkCanLevelUp(id) || checkCanAdvance(id) || checkCanEvolution(id); }) ||
           std::ranges::any_of(lists.others, [this](const std::string& id) { return checkCanUnlockCard(id); });
}

// --- skills

bool QJHeroController::checkSkillCanUse(const std::string& skillId) const {
    // The lord's skills count wherever he is, a hero's only while he is available.
    const GeneralInfo* lord = lordGeneral();
    return (lord && lord->checkHaveStudy(skillId)) ||
           std::ranges::any_of(ownHeroes(), [&](const HeroInfo& hero) { return hero.isAvailable() && hero.checkStudySkillById(skillId); });
}

bool QJHeroController::checkStudySkillByIdFromAllOfficer(const std::string& skillId) const {
    // Having learned it is enough, so a skill can be known here while checkSkillCanUse still says
    // no.
    const GeneralInfo* lord = lordGeneral();
    return (lord && lord->checkHaveStudy(skillId)) ||
           std::ranges::any_of(ownHeroes(), [&](const HeroInfo& hero) { return hero.checkStudySkillById(skillId); });
}

std::string QJHeroController::getOfficerIdByOfficerSkillId(const std::string& skillId) const {
    for (const HeroInfo& hero : ownHeroes())
        if (hero.checkIsHaveOfficeSkill(skillId)) return hero.heroId;
    return "";
}

// An id of eight characters is cut to six, while one of six stays as it is.
int QJHeroController::getHeroSkillLevel(const std::string& skillId) const {
    // A level's record has two digits more.
    const std::string skill = skillId.size() > 6 ? skillId.substr(0, skillId.size() - 2) : skillId;
    // The first own hero whose configuration lists the skill decides, whether he has learned it or
    // not. If nobody lists it, the level is 1.
    for (const HeroInfo& hero : ownHeroes())
        if (const HeroConfig& config = heroConfig(hero.heroId);
            std::ranges::count(config.skills, skill) || std::ranges::count(config.turretSkills, skill))
            return hero.getSkillLevel(skill);
    return 1;
}

float QJHeroController::getEffectValue(const std::string& heroId, int effect) const {
    // Running skills are added for the given hero alone, while the second loop adds the effect of
    // each own hero, available or not. A hero with nothing running adds nothing in the first part.
    float sum = 0;
    if (const auto running = heroState().skillEffects.find(heroId); running != heroState().skillEffects.end())
        for (auto& [skill, effects] : running->second) sum += effects.getEffectiveValue(effect);
    for (const HeroInfo& hero : ownHeroes()) sum += hero.getEffectValueByNum(effect);
    return sum;
}

void QJHeroController::refreshMap(AbilityTrees& target, const AbilityTrees& source) {
    // With three trees in the source, the target's levels are cleared first, because zeros aren't
    // copied below: a skill at 5 whose source says 0 ends at 0, but would stay at 5 if only one
    // tree came. The source needs skill objects of its own; shared ones would be cleared before
    // they are read.
    if (source.size() == 3)
        for (const char* ability : {"50000", "50001", "50002"})
            if (const auto tree = target.find(ability); tree != target.end())
                for (auto& [id, skill] : tree->second) skill->level = 0;
    // Trees and skills that the target lacks are skipped, so it gets new levels but no new
    // entries.
    for (auto& [ability, skills] : source) {
        const auto tree = target.find(ability);
        if (tree == target.end()) continue;
        for (auto& [id, skill] : skills)
            if (const auto own = tree->second.find(id); skill->level && own != tree->second.end()) own->second->level = skill->level;
    }
}

// --- requests and news

CommandBase* QJHeroController::selectHero(const std::string& heroId) {
    // This method changes no record itself; it only sends the request.
    auto* request = new HeroCommand(HeroCommand::kPlay, heroId);
    return request->withSpinner()->sendAndRelease();
}
