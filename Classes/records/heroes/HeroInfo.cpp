/*
 * Keeps the table of heroes up to date from server dictionaries and answers questions about their
 * skills, effects and equipment. keepHero() and keepHeroes() find or create the entry by owner and
 * hero id, let fill() write into it, and then post heroesChanged. fill() itself posts nothing, so
 * that many heroes can be stored under one notice. Configurations are read when first asked for
 * and kept in the shared hero state.
 */
#include "HeroInfo.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "HeroState.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/heroes/notices.h"
#include "records/lord/GeneralState.h"
#include "records/lord/SkillCDInfo.h"

using H = HeroInfo;
constexpr Field<H> heroFields[] = {
    {"isPlayed", &H::isPlayed, isOne},
    SAME_NAMES(H, heroId, heroUid, heroCurrentExp, heroLvMaxExp, heroLevel, ownerUid, captureTime, cdTime, thrashTime, thrashNum),
    {"killCD", &H::killTime},
    SAME_NAMES(H, name, userLevel, pic, picVer, ownerName, ownerPoint, ownerPic, ownerPicVer),
    {"rotCD", &H::rotCD, [](const ValueObject& value) { return value.doubleValue(); }},
    {"killTime", &H::killNow},
    SAME_NAMES(H, revivalCD, revivalTime, canKill, quality, star, power),
};

static void addEffects(std::map<int, float>& effects, const Dictionary* dict) {
    if (!dict) return;
    // Adds to what the map holds, so callers clear it first if they want a fresh total.
    for (auto& [number, value] : *dict)
        if (auto* object = dynamic_cast<ValueObject*>(value)) effects[toInt(number.view())] += float(object->doubleValue());
}

void HeroInfo::update(const Dictionary& dict) {
    fill(dict);
    postNotification(notice::heroesChanged);
}

// No slot is filled: only the lord wears equipment.
void HeroInfo::fill(const Dictionary& dict) {
    fillRecord(*this, heroFields, dict);
    // Read outside the field table, so it is set on each call, not only when the dictionary brings
    // it.
    heroState = HeroStateType(dict.getInt("heroState"));
    // Compares heroUid, which the table has just filled; asked earlier, a new record would not
    // know its owner.
    const bool own = isOwn();
    if (own && isPlayed && heroId != kLordHero) player().playedHeroId = heroId;
    // A hero without an id is the lord. heroKey() follows the same rule, so record and key agree.
    if (heroId.empty()) {
        isPlayed |= own;
        heroId = kLordHero;
    }
    if (own) {
        // A missing or empty list leaves the known levels and effects alone; any other replaces
        // the levels.
        if (Array* skills = dict.getArray("heroSkills"); skills && skills->count()) {
            skillLevels.clear();
            eachDictionary(skills, [&](Dictionary& skill) {
                skillLevels[skill.getString("skillId")] = skill.getInt("skillLevel");
                // Active skills keep a cooldown and perhaps running effects. The return ends only
                // this skill's turn, and the passive effects stay untouched.
                if (skill.getInt("isNitiative") != 0) {
                    keepSkillCooldown(skill);
                    // The leading colons reach the function, since inside the class the name means
                    // the member. The entry goes by heroId, which must be settled by now.
                    if (const Dictionary* runs = skill.getDictionary("effective"))
                        ::heroState().skillEffects[heroId][skill.getInt("skillId")].parse(*runs);
                    return;
                }
                // The table holds those of the last passive skill.
                passiveEffects.clear();
                eachDictionary(skill.getArray("heroEffect"), [&](Dictionary& effects) { addEffects(passiveEffects, &effects); });
            });
        }
        if (const Array* trees = dict.getArray("abilityArray")) {
            // The trees are added first, then the levels are read into them.
            for (const char* ability : abilityGroups::kOfLord) addAbilityTree(abilityTrees, ability, heroId);
            readSkillLevels(abilityTrees, trees);
        }
        // Runs on each fill of an own hero, so a dictionary without "heroAllEffects" leaves the
        // map empty.
        updateEffectMap(dict);
    }
    // Emptied for other players' heroes too; a dictionary without the list means no items.
    advanceItems.clear();
    if (Array* items = dict.getArray("usedQualityItems"))
        for (size_t i = 0; i < items->count(); ++i) advanceItems.push_back(items->getString(i));
}

void HeroInfo::updateEffectMap(const Dictionary& dict) {
    allEffects.clear();
    addEffects(allEffects, dict.getDictionary("heroAllEffects"));
}

void HeroInfo::setHeroState(HeroStateType state) {
    heroState = state;
    postNotification(notice::heroesChanged);
}

bool HeroInfo::isOwn() const { return heroUid == player().uid; }

int HeroInfo::getSkillLevel(const std::string& skillId) const {
    const auto found = skillLevels.find(skillId);
    // A skill that no list has named counts as level 1, not 0.
    return found == skillLevels.end() ? 1 : found->second;
}

float HeroInfo::getEffectValueByNum(int effect) const { return valueIn(allEffects, effect); }

const GeneralSkillInfo* HeroInfo::getSkill(const std::string& abilityId, const std::string& skillId) const {
    const auto* tree = findIn(abilityTrees, abilityId);
    // Null if either the tree or the skill in it is unknown.
    return tree ? objectIn(*tree, skillId) : nullptr;
}

bool HeroInfo::checkIsHaveOfficeSkill(const std::string& skillId) const {
    const HeroConfig& config = heroConfig(heroId);
    // The hero must have the skill in his configuration, and his quality must have reached an
    // opening of it.
    return std::ranges::count(config.skills, skillId) && config.opens(skillId, quality);
}

bool HeroInfo::checkStudySkillById(const std::string& skillId) const {
    if (checkIsHaveOfficeSkill(skillId)) return true;
    // Skills opened by quality need no study. For others the first tree that holds the skill
    // decides, and level 0 there means not learnt.
    for (auto& [ability, tree] : abilityTrees)
        if (const GeneralSkillInfo* skill = getSkill(ability, skillId)) return skill->level >= 1;
    return false;
}

// --- worn equipment

void HeroInfo::addEquipped(int slot, const std::string& uuid) {
    // A negative slot asks for the next number: with two entries it becomes 3.
    equipPosList.emplace(slot < 0 ? int(equipPosList.size()) + 1 : slot, uuid);
}
void HeroInfo::removeEquipped(const std::string& uuid) {
    const auto worn = std::ranges::find_if(equipPosList, [&](auto& entry) { return entry.second == uuid; });
    // An empty uuid matches nothing, so entries that hold an empty one are not removed by
    // accident.
    if (!uuid.empty() && worn != equipPosList.end()) equipPosList.erase(worn);
}
bool HeroInfo::isEquipped(const std::string& uuid) const {
    return !uuid.empty() && std::ranges::any_of(equipPosList, [&](auto& entry) { return entry.second == uuid; });
}

// --- skills that run

void HeroSkillEffectives::parse(const Dictionary& dict) {
    // Effects are replaced as a whole, while a time that the dictionary lacks keeps its former
    // value.
    effects.clear();
    if (dict.has("startTime")) startTime = GlobalData::shared()->changeTime(dict.getDouble("startTime"));
    if (dict.has("endTime")) endTime = GlobalData::shared()->changeTime(dict.getDouble("endTime"));
    addEffects(effects, dict.getDictionary("effects"));
}

float HeroSkillEffectives::getEffectiveValue(int effect) const {
    const auto found = effects.find(effect);
    // From the very second of endTime the effect is 0, though the map still holds it. The start is
    // not checked here.
    return found == effects.end() || GlobalData::shared()->getWorldTime() >= endTime ? 0 : found->second;
}

// --- the table

std::string heroKey(const std::string& owner, const std::string& id) { return owner + (id.empty() ? kLordHero : id); }

// Here an empty id gives null; it does not stand for the lord as in heroKey().
HeroInfo* ownHero(const std::string& heroId) { return heroId.empty() ? nullptr : findIn(heroState().heroMap, player().uid + heroId); }

const HeroConfig& heroConfig(const std::string& heroId) {
    // An id without a record keeps its empty config, whose exists() is false, so the group is not
    // searched again for it.
    auto [known, isNew] = heroState().configs.try_emplace(heroId);
    if (isNew) {
        const CCSafeObject<Dictionary> heroes = LocalController::shared()->getGroupByKey("hero");
        if (const Dictionary* record = heroes->getDictionary(heroId)) known->second = HeroConfig(*record);
    }
    return known->second;
}

static HeroInfo& fillHero(const Dictionary& hero) {
    // Creates the entry if it is new. A known one is filled in place, so fields that this
    // dictionary lacks survive.
    HeroInfo& record = heroState().heroMap[heroKey(hero.getString("heroUid"), hero.getString("heroId"))];
    record.fill(hero);
    return record;
}

HeroInfo* keepHero(const Dictionary& hero) {
    HeroInfo& record = fillHero(hero);
    postNotification(notice::heroesChanged);
    // Points into the shared table, which keeps ownership.
    return &record;
}

void keepHeroes(const Ref* heroes) {
    bool any = false;
    eachDictionary(heroes, [&](const Dictionary& hero) {
        fillHero(hero);
        any = true;
    });
    // One notice after the last hero, so listeners see the whole list stored; none if there was no
    // hero in it.
    if (any) postNotification(notice::heroesChanged);
}
