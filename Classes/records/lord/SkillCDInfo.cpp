/*
 * Reads cooldowns and keeps them by skill id, so a new record for a skill is parsed into the entry
 * it already has.
 */
#include "SkillCDInfo.h"
#include "records/fillRecord.h"

constexpr Field<SkillCDInfo> skillCDFields[] = {
    SAME_NAMES(SkillCDInfo, uuid, ownerId, skillId),
    {"startTime", &SkillCDInfo::startTime, worldSeconds},
    {"endTime", &SkillCDInfo::endTime, worldSeconds},
    {"stat", &SkillCDInfo::stat},
};

void SkillCDInfo::parse(const Dictionary& dict) { fillRecord(*this, skillCDFields, dict); }

void keepSkillCooldown(const Dictionary& skill) {
    // A record without a skill id is dropped, which keeps an empty key out of the map.
    if (const std::string id = skill.getString("skillId"); !id.empty()) GlobalData::state<SkillCDState>().skillCDMap[id].parse(skill);
}
