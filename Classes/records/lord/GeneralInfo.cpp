/*
 * Builds generals with their trees of skills out of messages and configuration. What the
 * configuration says of a skill is read on first use into the map in GeneralState and shared by
 * pointer, so a general's own skill objects add just an owner and a level. A tree has to be added
 * before levels are read into it, since levels for an ability without a tree are dropped. Lookups
 * go by ability id and then skill id, and an ability without configured skills gets no tree.
 */
#include "GeneralInfo.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/heroUtils.h"
#include "Ext/utils/textUtils.h"
#include "GeneralState.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"
#include "records/fillRecord.h"

using CCCommonUtils::getPropById, CCCommonUtils::splitString;

// --- configuration

static std::vector<float> fromTheEnd(const std::string& list) {
    // Inserting at the front turns the list round: "5|10|20" gives {20, 10, 5}.
    std::vector<float> values;
    for (std::string_view entry : splitText(list, "|")) values.insert(values.begin(), float(toDouble(entry)));
    return values;
}

static std::shared_ptr<const SkillConfig> readSkill(const std::string& skillId, const std::string& abilityId, std::string_view position,
                                                    const std::string& relation) {
    auto skill = std::make_shared<SkillConfig>();
    const Dictionary& record = *LocalController::shared()->getObjectByKey(skillId);
    skill->skillId = skillId;
    skill->abilityId = abilityId;
    // "2;3" means row 2, column 3. With fewer than two parts both stay 0.
    if (const auto place = splitText(position, ";"); place.size() >= 2) {
        skill->row = toInt(place[0]);
        skill->column = toInt(place[1]);
    }
    if (!relation.empty()) skill->relations = splitString(relation, ";");
    skill->maxLevel = record.getInt("max_lv");
    skill->type = record.getInt("type");
    skill->typeValue = record.getInt("type_value");
    skill->pointCost = record.getInt("pointcost");
    // base, add and para1 are all turned round, so one index still means the same effect in the
    // three lists. Reversing just one of them would pair a base with another effect's growth.
    skill->baseValues = fromTheEnd(record.getString("base"));
    skill->addValues = fromTheEnd(record.getString("add"));
    for (float effect : fromTheEnd(record.getString("para1"))) skill->effectIds.push_back(int(effect));
    skill->desValues = splitString(record.getString("des_value"), "|");
    skill->values = splitString(record.getString("value"), "|");
    // "7;3|9;5" asks for skill 7 at level 3 or skill 9 at level 5. An entry without a level is
    // left out.
    for (const std::string& need : splitString(record.getString("condition_skill"), "|"))
        if (const auto parts = splitText(need, ";"); parts.size() >= 2) skill->needs.push_back({std::string(parts[0]), toInt(parts[1])});
    return skill;
}

// An ability without skills is kept as an empty group, so it isn't looked up again. The returned
// reference stays good while other abilities are added, because a std::map doesn't move its
// entries.
const AbilityConfig& abilityConfig(const std::string& abilityId) {
    auto& groups = generalState().abilityConfigs;
    const auto known = groups.find(abilityId);
    if (known != groups.end()) return known->second;
    AbilityConfig& group = groups[abilityId];
    const std::string skillText = getPropById(abilityId, "skill"), placeText = getPropById(abilityId, "position"),
                      relationText = getPropById(abilityId, "relation");
    // The three lists belong together by index. An empty skill is skipped without shifting the
    // others, and where places or relations run short the skill gets empty text, thus row 0,
    // column 0 and no relations.
    const auto skills = splitText(skillText, "|"), places = splitText(placeText, "|"), relations = splitText(relationText, "|");
    const auto at = [](auto& list, size_t index) { return index < list.size() ? std::string(list[index]) : std::string(); };
    for (size_t i = 0; i < skills.size(); ++i)
        if (!skills[i].empty()) group.push_back(readSkill(at(skills, i), abilityId, at(places, i), at(relations, i)));
    return group;
}

// Grows linearly from level 1, with fractions of base and growth cut off. Base 500 and growth 50
// at level 3 give 500 + 2 * 50 = 600, which is 6 if typeValue is 0. Level 0, an index past the end
// or lists of unequal length give 0.
float SkillConfig::effectAt(size_t index, int level) const {
    if (level <= 0 || index >= baseValues.size() || baseValues.size() != addValues.size()) return 0;
    const float value = float(int(baseValues[index])) + float(level - 1) * float(int(addValues[index]));
    return typeValue == 0 ? value / 100 : value;
}

// --- skills

GeneralSkillInfo* GeneralSkillInfo::create(const std::string& skillId, int level, const std::string& ownerUid,
                                           const std::string& abilityId) {
    const AbilityConfig& group = abilityConfig(abilityId);
    const auto known = std::ranges::find(group, skillId, [](auto& config) -> const std::string& { return config->skillId; });
    // A skill that its ability doesn't list gets a configuration of its own, without place or
    // relations, which isn't put into the shared map.
    auto* skill = autoreleased(new GeneralSkillInfo(known == group.end() ? readSkill(skillId, abilityId, "", "") : *known, ownerUid));
    skill->level = level;
    return skill;
}

// The order of the tests matters: a skill without an owner is locked whatever its level, and one
// with points is open even if its needs are no longer met. After that the general's own levels
// decide, and a general who can't be found means locked.
bool GeneralSkillInfo::isLocked(bool useGivenGeneral, const GeneralInfo* general) const {
    if (ownerUid.empty()) return true;
    if (level > 0) return false;
    if (!useGivenGeneral) general = findIn(generalState().generalMap, ownerUid);
    if (!general) return true;
    // No needs means open; otherwise one fulfilled need is enough. Needs are looked up in the
    // skill's own ability, so a skill of another tree can't fulfil them.
    return !config->needs.empty() && std::ranges::none_of(config->needs, [&](const SkillConfig::Need& need) {
        const GeneralSkillInfo* skill = general->getSkill(abilityId(), need.skillId);
        return skill && skill->level >= need.level;
    });
}

void addAbilityTree(AbilityTrees& trees, const std::string& abilityId, const std::string& ownerUid) {
    const AbilityConfig& group = abilityConfig(abilityId);
    // Leaves before trees[abilityId] could create an empty tree.
    if (group.empty()) return;
    auto& tree = trees[abilityId];
    for (auto& config : group) tree[config->skillId] = CCSafeObject<GeneralSkillInfo>::adopt(new GeneralSkillInfo(config, ownerUid));
}

void readSkillLevels(AbilityTrees& trees, const Array* abilities) {
    eachDictionary(abilities, [&](const Dictionary& levels) {
        const auto tree = trees.find(levels.getString("id"));
        if (tree == trees.end()) return;
        // Goes through the skills of the tree, not the keys of the message, so ids that the tree
        // doesn't have are ignored.
        for (auto& [id, skill] : tree->second) storeValue(skill->level, levels.objectForKey(id));
    });
}

// --- generals

constexpr Field<GeneralInfo> generalFields[] = {
    SAME_NAMES(GeneralInfo, att, defence, exp, generalId, hp, level, maxExp, maxForces, num, pos, rank, status, uuid),
};

GeneralInfo* GeneralInfo::create(const Dictionary& dict) {
    auto* general = autoreleased(new GeneralInfo());
    fillRecord(*general, generalFields, dict);
    // Comes after the fields, because addAbility gives the uuid to the skills as their owner, and
    // before readSkills, which needs the trees to exist.
    for (const char* ability : abilityGroups::kAll) general->addAbility(ability);
    general->readSkills(dict);
    return general;
}

void GeneralInfo::readSkills(const Dictionary& dict) {
    // Back to 0 first: after a reset of skills the message may not name them, and their old levels
    // would stay.
    for (auto& [ability, tree] : abilitySkills)
        for (auto& [id, skill] : tree) skill->level = 0;
    const Array* abilities = dict.getArray(dict.has("ability") ? "ability" : "abilityArray");
    readSkillLevels(abilitySkills, abilities);
    eachDictionary(abilities, [&](const Dictionary& entry) {
        // Stays as it was if no entry has "ids"; if several do, the last one counts.
        if (entry.has("ids")) abilityIds = splitString(entry.getString("ids"), "|");
    });
}

void GeneralInfo::updateGeneralData(const Dictionary& dict) {
    constexpr Field<GeneralInfo> fields[] = {SAME_NAMES(GeneralInfo, maxForces, level, exp, maxExp, att, defence, status, hp, color, rank)};
    for (auto& field : fields)
        if (!dict.getString(field.key).empty()) storeField(*this, field, dict.objectForKey(field.key));
}

void GeneralInfo::setXMLGeneralInfo(const std::string& id) {
    const Dictionary& record = *LocalController::shared()->getObjectByKey(id);
    generalId = id;
    color = record.getInt("color");
    hp = record.getInt("captain");
    open = record.getInt("open");
    level = 1;
    // The level is 1 here, so with heroUpK1 at 9 an attack of 2.5 gives int((1 + 9) * 2.5) = 25.
    // The level must be set before these two lines.
    att = int((level + double(data().generalConfig.heroUpK1)) * record.getDouble("attack"));
    defence = int((level + double(data().generalConfig.heroUpK2)) * record.getDouble("defense"));
    // Anything but exactly two parts leaves both costs as they were.
    if (const auto costs = splitString(record.getString("cost"), ";"); costs.size() == 2) {
        costFirst = toInt(costs[0]);
        costSecond = toInt(costs[1]);
    }
    ability = record.getString("ability");
    addAbility(ability);
    exp = 0;
    maxExp = 25;
    // getName goes by generalId, which is set above.
    name = getName();
}

// Adding an ability again replaces its skill objects, so their levels start at 0 and pointers to
// the old ones shouldn't be kept.
void GeneralInfo::addAbility(const std::string& abilityId) {
    if (abilityConfig(abilityId).empty()) return;
    addAbilityTree(abilitySkills, abilityId, uuid);
    addedAbilities.push_back(abilityId);
}

std::string GeneralInfo::getName() const { return CCCommonUtils::getNameById(generalId); }

// Points spent in one tree: levels 3, 0 and 2 make 5. An ability that the general doesn't have
// gives 0.
int GeneralInfo::getUsePoint(const std::string& abilityId) const {
    int sum = 0;
    if (const auto tree = abilitySkills.find(abilityId); tree != abilitySkills.end())
        for (auto& [id, skill] : tree->second) sum += skill->level;
    return sum;
}

GeneralSkillInfo* GeneralInfo::getSkill(const std::string& abilityId, const std::string& skillId) const {
    const auto* tree = findIn(abilitySkills, abilityId);
    return tree ? objectIn(*tree, skillId) : nullptr;
}

bool GeneralInfo::checkHaveStudy(const std::string& skillId) const {
    // Adjutant skills count as not studied here, whatever the trees hold.
    if (CCCommonUtils::isAdjutantSkill(skillId)) return false;
    const GeneralSkillInfo* skill = getSkill(getAbilityBySkillId(skillId), skillId);
    return skill && skill->level > 0;
}

// War is the answer when the three others don't have the skill, so it doesn't prove that the war
// tree has it. checkHaveStudy therefore looks the skill up again and tests for null.
std::string GeneralInfo::getAbilityBySkillId(const std::string& skillId) const {
    for (const char* ability : {abilityGroups::kHeroes, abilityGroups::kSupport, abilityGroups::kGrowth})
        if (getSkill(ability, skillId)) return ability;
    return abilityGroups::kWar;
}
