/*
 * Keeps the refit of each class as the server reports it and adds up what the points give.
 * initTransfromInfo passes each known class on to refreshTransfromInfo, which replaces that class
 * and then has sumEffects rebuild the totals that effect() reads. A point stores just its numbers;
 * texts, icon and values are looked up in the configuration by skillId.
 */
#include "RefitState.h"
#include "Ext/LocalController.h"
#include "Ext/utils/textUtils.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/json.h"
#include "records/fillRecord.h"

// --- a point

void SkillInfo::update(const Dictionary& dict) {
    skillId = dict.getInt("id");
    skillLevel = dict.getInt("level");
    pointType = dict.getInt("pointType");
}

Dictionary* SkillInfo::getSkillXmlInfo() const {
    return skillId < 1 ? nullptr : LocalController::shared()->getObjectByKey(std::to_string(skillId), kXmlRandomEffect);
}

std::string SkillInfo::getXmlPropById(const std::string& key) const {
    const Dictionary* record = getSkillXmlInfo();
    return record ? record->getString(key) : "";
}

std::string SkillInfo::getPropType(const std::string& value) const {
    constexpr std::pair<const char*, const char*> around[] = {{"+", "%"}, {"-", "%"}, {"", "%"}, {"+", ""}, {"-", ""}, {"", ""}};
    // show_type counts from 1 and picks the pair of sign and unit: a value of 15 becomes "+15%"
    // for type 1 and "-15" for type 5. Other types give an empty string.
    const int type = toInt(getXmlPropById("show_type"));
    if (value.empty() || type < 1 || type > int(std::size(around))) return "";
    return around[type - 1].first + value + around[type - 1].second;
}

// Parts and fields count from 0: of "a;5|b;7", part 1 and field 0 give "b". Anything beyond the
// end gives an empty string, so a plain value without a second part needs no special case.
static std::string fieldOfEffect(const std::string& effect, size_t part, size_t field) {
    const auto parts = splitText(effect, "|");
    if (part >= parts.size()) return "";
    const auto fields = splitText(parts[part], ";");
    return field < fields.size() ? std::string(fields[field]) : "";
}

std::string SkillInfo::name() const { return lang(fieldOfEffect(getXmlPropById("effect"), 0, 0)); }
std::string SkillInfo::description() const { return lang(fieldOfEffect(getXmlPropById("effect"), 1, 0)); }
std::string SkillInfo::valueOf(const char* attribute) const { return getPropType(fieldOfEffect(getXmlPropById(attribute), 0, 1)); }

std::string SkillInfo::toJson() const {
    Value all = Value::map();
    all.set("skillId", skillId);
    all.set("skillLevel", skillLevel);
    all.set("pointType", pointType);
    for (const char* key : {"skillEffects", "skillSkills"}) all.set(key, 0);
    for (const char* key : {"icon", "effect"}) all.set(key, getXmlPropById(key));
    return all.toJson();
}

// --- a class

constexpr Field<TransfromEventObj> refitFields[] = {
    SAME_NAMES(TransfromEventObj, exp, level, power, singleCostAmount, todayTranTimes),
    {"total", &TransfromEventObj::totalExp},
    {"type", &TransfromEventObj::type},
};

void TransfromEventObj::parse(const Dictionary& dict) {
    constexpr int kPoints = 12;
    fillRecord(*this, refitFields, dict);
    int count = 0;
    eachDictionary(dict.getArray("details"), [&](const Dictionary& detail) {
        // Counts all details, also those without a record, and ignores what comes after the
        // twelfth.
        if (++count > kPoints) return;
        SkillInfo skill;
        skill.update(detail);
        if (skill.getXmlPropById("icon").empty()) logWarn("the refit's point {} has no record", skill.skillId);
        else skills[skill.pointType] = skill;
    });
}

const SkillInfo* TransfromEventObj::getSkillInfoByPointType(int pointType) const { return findIn(skills, pointType); }

std::string TransfromEventObj::toJson() const {
    Value all = Value::map();
    all.set("id", id);
    for (auto [key, number] : {std::pair("m_exp", exp),
                               {"m_level", level},
                               {"m_totalExp", totalExp},
                               {"m_type", type},
                               {"m_todayTranTimes", todayTranTimes},
                               {"m_singleCostAmount", singleCostAmount}})
        all.set(key, number);
    all.set("isUpgrade", isUpgrade);
    return all.toJson();
}

// --- all four

void TransfromSoldiersController::initTransfromInfo(const Array* list) {
    eachDictionary(list, [this](const Dictionary& dict) {
        // Entries whose type has no trainer are left out. Classes that the list doesn't name keep
        // what they had.
        if (trainerOfClass(dict.getInt("type"))) refreshTransfromInfo(&dict);
    });
}

// The class starts from an empty object, so points that the dictionary doesn't name are gone
// afterwards.
void TransfromSoldiersController::refreshTransfromInfo(const Dictionary* dict) {
    if (!dict) return;
    (m_classes[dict->getInt("type")] = {}).parse(*dict);
    sumEffects();
}

void TransfromSoldiersController::sumEffects() {
    // Rebuilt from nothing, since a replaced class may have lost points or levels. Several points
    // can share a number: totals of 3 and 4.5 under one number give 7.5.
    m_effects.clear();
    for (auto& [type, refit] : m_classes)
        for (auto& [point, skill] : refit.skills)
            if (skill.skillLevel > 0) m_effects[toInt(skill.getXmlPropById("number"))] += float(toDouble(skill.getXmlPropById("total")));
}

const TransfromEventObj* TransfromSoldiersController::getTransfromEventObj(int type) const { return findIn(m_classes, type); }

// The result points into the class's map of points, so it mustn't be kept over a
// refreshTransfromInfo of that class.
const SkillInfo* TransfromSoldiersController::findSkill(int type, int pointType) const {
    const TransfromEventObj* refit = getTransfromEventObj(type);
    return refit ? refit->getSkillInfoByPointType(pointType) : nullptr;
}

float TransfromSoldiersController::effect(int number) const { return valueIn(m_effects, number); }
