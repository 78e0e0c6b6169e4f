/*
 * Keeps the generals' levels, skill points and summed skill effects, and sends skill changes to
 * the server. The constructor indexes the "lordDetails" configuration once; the generals
 * themselves live in generalState(), which the methods here read and change. A study raises a
 * level first, then saveSkill recalculates the effects and sends the tree, and saveSkillFail takes
 * the step back. Since getValueByEffect reads stored sums, resetGeneralSkillEffectValue has to run
 * after levels change. Pushes about skills in use go through refershSkillCDAndEffect to the
 * cool-downs and state end times.
 */
#include "GeneralManager.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/LocalController.h"
#include "commands/heroes/HeroCommands.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/heroes/QJHeroController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/heroes/HeroState.h"
#include "records/lord/SkillCDInfo.h"
#include "records/lord/levelRecords.h"

using CCCommonUtils::getPropById, CCCommonUtils::splitString;

static GeneralManager* s_generalManager = nullptr;

GeneralManager* GeneralManager::getInstance() {
    if (!s_generalManager) s_generalManager = new GeneralManager;
    return s_generalManager;
}

void GeneralManager::purgeData() {
    // The pointer is cleared before the release, so the next getInstance() builds a new manager
    // from the configuration. Pointers and references taken earlier must not be used after this.
    if (GeneralManager* old = std::exchange(s_generalManager, nullptr)) old->release();
}

GeneralManager::GeneralManager() {
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("lordDetails")) {
        const Dictionary& record = *CCCommonUtils::castDict(entry);
        AttributeInfo attribute;
        attribute.initInfo(record);
        attributesByArea[attribute.area].push_back(attribute.id);
        attributesByProfile[attribute.profile].push_back(attribute.id);
        const std::string buildings = record.getString("building");
        // Each effect of the record is linked to each of its buildings, without zeros or repeats.
        // A record with effects 10 and 11 and the buildings "3|4" lists 3 and 4 under both
        // effects.
        if (!buildings.empty() && buildings != "0")
            for (const std::string& number : splitString(attribute.effect, "|;"))
                for (const std::string& building : splitString(buildings, "|"))
                    if (auto& known = buildingsByEffect[toInt(number)]; toInt(building) && !std::ranges::count(known, toInt(building)))
                        known.push_back(toInt(building));
        // The move comes last because the lines above still read the attribute.
        attributes[attribute.id] = std::move(attribute);
    }
    // Sorting waits until the loop is done, since it looks up types in attributes. The sort is
    // stable: ids of equal type stay in the order in which the configuration gave them.
    for (auto& [area, ids] : attributesByArea) std::ranges::stable_sort(ids, {}, [this](int id) { return attributes[id].type; });
}

// --- generals

void GeneralManager::addGeneral(const Dictionary& dict) {
    GeneralInfo& general = *GeneralInfo::create(dict);
    general.maxExp = player().maxExp;
    general.exp = player().exp;
    general.level = player().level;
    addGeneral(general);
}

void GeneralManager::addGeneral(const GeneralInfo& general) {
    auto& generals = generalState().generalMap;
    // A general with the same uuid is replaced.
    generals[general.uuid] = general;
    postNotification("generalNumChange");
    // The places list generals of status 1, so one of another status leaves them as they are.
    if (general.status != 1) return;
    constexpr int kSlots = 3;
    // Places are rebuilt from 1 without gaps, then filled up to three with empty uuids. With two
    // such generals, places 1 and 2 hold their uuids and place 3 an empty string; a fourth general
    // would get place 4.
    generalSlots.clear();
    for (auto& [uuid, each] : generals)
        if (each.status == 1) generalSlots[int(generalSlots.size()) + 1] = uuid;
    for (int slot = 1; slot <= kSlots; ++slot) generalSlots.try_emplace(slot);
}

void GeneralManager::updateGenerals(const Array* list) {
    auto& generals = generalState().generalMap;
    eachDictionary(list, [&](const Dictionary& entry) {
        auto general = generals.find(entry.getString("generalId"));
        // An entry may name its general under either key; "generalId" is tried first.
        if (general == generals.end()) general = generals.find(entry.getString("uuid"));
        if (general != generals.end()) general->second.updateGeneralData(entry);
    });
}

void GeneralManager::followPlayer() {
    GeneralInfo* general = lordGeneral();
    if (!general) return;
    general->level = player().level;
    general->exp = player().exp;
    general->maxExp = player().maxExp;
}

// --- points

int GeneralManager::endowmentOf(int level) { return toInt(getPropById(levelRecordId(level), "endowment")); }

int GeneralManager::getTotalSkillPoint() const { return endowmentOf(data().levelUpReward); }

int GeneralManager::getTotalUsedSkillPoint(const GeneralInfo& general) const {
    int sum = 0;
    for (const char* ability : abilityGroups::kOfLord) sum += general.getUsePoint(ability);
    return sum;
}

// The points come either from the general's own level or from the claimed rewards. The difference
// is not clamped: 40 points with 35 used leave 5, and more used than given yields a negative
// number.
int GeneralManager::getTotalFreeSkillPoint(const GeneralInfo& general, bool byGeneralLevel) const {
    return (byGeneralLevel ? getTotalSkillPointByGeneralInfoLevel(general) : getTotalSkillPoint()) - getTotalUsedSkillPoint(general);
}

// Each level of a skill costs the same. Level 3 at cost 2 and level 1 at cost 5 add up to 11; a
// tree that the general lacks counts as 0.
int GeneralManager::getTotalUsedEnergyPoint(const GeneralInfo& general, const std::string& abilityId) const {
    int sum = 0;
    if (const auto tree = general.abilitySkills.find(abilityId); tree != general.abilitySkills.end())
        for (auto& [id, skill] : tree->second) sum += skill->level * skill->config->pointCost;
    return sum;
}

int GeneralManager::getTotalFreeEnergyPoint(const GeneralInfo& general, const std::string& abilityId) const {
    // Both limits arrive through TowerTalentController::readPush. Every tree other than kHeroes is
    // measured against the plant limit.
    const GeneralState& state = generalState();
    return (abilityId == abilityGroups::kHeroes ? state.heroSciencePointLimit : state.plantSciencePointLimit) -
           getTotalUsedEnergyPoint(general, abilityId);
}

bool GeneralManager::canLearnNewItem(const GeneralInfo& general, const std::string& abilityId) const {
    const auto tree = general.abilitySkills.find(abilityId);
    const int free = getTotalFreeEnergyPoint(general, abilityId);
    // One skill is enough, but it must meet all three conditions: not complete, affordable with
    // the free points, and not locked for this general. With no free points the answer is false,
    // whatever a skill costs.
    return tree != general.abilitySkills.end() && free > 0 && std::ranges::any_of(tree->second, [&](auto& entry) {
               const GeneralSkillInfo& skill = *entry.second;
               return !skill.isComplete() && skill.getUpgradeSkillPointNeed() <= free && !skill.isLocked(true, &general);
           });
}

// --- effects

void GeneralManager::resetGeneralSkillEffectValue() {
    // The values are sums over all generals, not just the lord's, so they are rebuilt from
    // nothing; adding to the old ones would count each skill twice.
    m_effectValues.clear();
    for (auto& [uuid, general] : generalState().generalMap)
        for (auto& [ability, tree] : general.abilitySkills)
            for (auto& [id, skill] : tree) {
                const SkillConfig& config = *skill->config;
                // Counts learned skills of type 0. The equal sizes let one index stand for both an
                // effect and its base value, so a record with lists of different length adds
                // nothing.
                if (skill->level <= 0 || config.type != 0 || config.baseValues.size() != config.effectIds.size()) continue;
                // Skills that share an effect add up: 5 from one and 7 from another make 12.
                for (size_t i = 0; i < config.effectIds.size(); ++i)
                    m_effectValues[config.effectIds[i]] += config.effectAt(i, skill->level);
            }
}

float GeneralManager::getValueByEffect(int effect) const { return valueIn(m_effectValues, effect); }

// --- saving

Dictionary* GeneralManager::levelsOf(const GeneralInfo& general, const std::string& abilityId) {
    // Skills at level 0 are left out, and a tree that the general lacks gives an empty dictionary,
    // not null.
    Dictionary* levels = Dictionary::create();
    if (const auto tree = general.abilitySkills.find(abilityId); tree != general.abilitySkills.end())
        for (auto& [id, skill] : tree->second)
            if (skill->level != 0) levels->set(id, skill->level);
    return levels;
}

// The caller must have raised the level already: both the effects and the levels sent are read
// from the general as he stands now. The effects thus change before the server has answered.
void GeneralManager::saveSkill(const std::string& abilityId, const std::string& skillId) {
    const GeneralInfo* general = lordGeneral();
    if (!general || !general->abilitySkills.contains(abilityId)) return;
    resetGeneralSkillEffectValue();
    (new GeneralSkillSaveCommand(general->uuid, abilityId, levelsOf(*general, abilityId), true, skillId))->sendAndRelease();
}

void GeneralManager::saveSkillFail(const std::string& abilityId, const std::string& skillId) {
    const GeneralInfo* general = lordGeneral();
    // Takes back the single level that was added before saveSkill. The check for a level above 0
    // keeps it from going negative, and an unknown skill changes nothing.
    if (GeneralSkillInfo* skill = general ? general->getSkill(abilityId, skillId) : nullptr; skill && skill->level > 0) --skill->level;
    resetGeneralSkillEffectValue();
}

// Takes the levels from the given hero instead of the lord's general, and leaves the effect sums
// alone.
CommandBase* GeneralManager::saveSkillForMultiHero(const std::string& abilityId, const std::string& skillId, const GeneralInfo& hero,
                                                   int before) {
    return HeroCommand::saveTree(hero.uuid, abilityId, levelsOf(hero, abilityId), skillId, before)->withSpinner()->withHint();
}

// Sends the ids alone. No level is raised here, so there is nothing to take back on failure.
void GeneralManager::TowerTalentStudy(const std::string& abilityId, const std::string& skillId) {
    if (const GeneralInfo* general = lordGeneral(); general && general->abilitySkills.contains(abilityId))
        (new GeneralTowerTalentStudyCommand(general->uuid, abilityId, skillId))->sendAndRelease();
}

// --- cool-downs

// "userSkill": the lord's own. "heroSkill": those of his heroes; where they go is the heroes' business.
void GeneralManager::refershSkillCDAndEffect(const Dictionary& push) {
    // Sets the end time of a state that is already known to 0. An entry without "statusId" ends
    // nothing, and an unknown state is not added.
    const auto endState = [](const Dictionary& entry) {
        auto& ends = effectState().stateEndTimeMap;
        if (const auto state = ends.find(entry.getInt("statusId")); entry.has("statusId") && state != ends.end()) state->second = 0;
    };
    eachDictionary(push.getArray("userSkill"), [&](const Dictionary& entry) {
        if (entry.getString("skillId").empty()) return;
        keepSkillCooldown(entry);
        readHideout(entry);
        endState(entry);
    });
    const bool isApart = CCCommonUtils::checkIsOpenByKey("hero_skill_separate");
    eachDictionary(push.getArray("heroSkill"), [&](const Dictionary& entry) {
        // Entries not marked with 1 are skipped whole, cool-down included.
        if (entry.getInt("isNitiative") != 1) return;
        keepSkillCooldown(entry);
        const std::string skill = entry.getString("skillId"), hero = heroes().getOfficerIdByOfficerSkillId(skill);
        // The cool-down above is kept in any case. The running effect is stored under its hero
        // only if the feature is switched on and some hero owns the skill.
        if (const Dictionary* runs = entry.getDictionary("effective"); runs && isApart && !hero.empty())
            heroState().skillEffects[hero][toInt(skill)].parse(*runs);
        endState(entry);
    });
}

void GeneralManager::readHideout(const Dictionary& reply) {
    constexpr const char* kNoPlunder = "501051";
    const Dictionary* states = reply.getDictionary("effectState");
    // Without this state in the reply, the earlier end times stay.
    if (!states || !states->has(kNoPlunder)) return;
    // The player keeps the number as sent, while the state map gets it divided by 1000 and passed
    // through changeTime. The two are therefore in different units and can't be compared directly.
    player().extraStateEndTime = states->getDouble(kNoPlunder);
    effectState().stateEndTimeMap[toInt(kNoPlunder)] = data().changeTime(states->getDouble(kNoPlunder) / 1000);
}

// --- bonuses and pictures

Dictionary* GeneralManager::getGeneralAtt(const std::string& key) const {
    return LocalController::shared()->getGroupByKey("lordDetails")->getDictionary(key);
}

int GeneralManager::getBustPlistIndex(const std::string& generalId) {
    const std::string icon = getPropById(generalId, "icon");
    // The last three characters of the icon's name are its number, and four pictures share a
    // sheet: 1 to 4 give 1, 5 to 8 give 2. For 7 that is (7 - 1) / 4 + 1 = 2. The minimum keeps
    // the start of substr in range for names shorter than three characters.
    return (toInt(icon.substr(icon.size() - std::min<size_t>(icon.size(), 3))) - 1) / 4 + 1;
}

std::string GeneralManager::getGeneralArmyIcon(const std::string& generalId) {
    // Takes two lookups: the general's "arms" is the id of another record, whose "arm" goes into
    // the file name. An "arm" of 3 gives "arm3_icon.png".
    return "arm" + getPropById(getPropById(generalId, "arms"), "arm") + "_icon.png";
}

std::string GeneralManager::getBgByAbility(const std::string& abilityId) {
    // Two trees share the blue frame; any id not named here, even an unknown one, gets the red
    // one.
    const bool isBlue = abilityId == abilityGroups::kGrowth || abilityId == abilityGroups::kTurrets;
    return isBlue                                 ? "UI_Skill_icon_frame_blue.png"
           : abilityId == abilityGroups::kSupport ? "UI_Skill_icon_frame_green.png"
                                                  : "UI_Skill_icon_frame_red.png";
}

std::string GeneralManager::getBgBySkill(const std::string& skillId) {
    // Searches the configuration of the lord's trees one by one. A skill found in none of them
    // gets the frame of kWar.
    for (const char* ability : abilityGroups::kOfLord)
        for (auto& config : abilityConfig(ability))
            if (config->skillId == skillId) return getBgByAbility(ability);
    return getBgByAbility(abilityGroups::kWar);
}
