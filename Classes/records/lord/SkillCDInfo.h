#pragma once
// Whether a skill that the lord uses by hand is armed, runs or cools down.
#include "records/GlobalData.h"

struct SkillCDInfo {
    std::string uuid, ownerId, skillId;
    double startTime = 0, endTime = 0;  // world seconds
    int stat = 0;
};

struct SkillCDState {
    std::map<std::string, SkillCDInfo> skillCDMap;  // by skill id
};

inline int lordSkillState(const std::string& skillId) {  // 0: no record
    const auto& skills = GlobalData::state<SkillCDState>().skillCDMap;
    const auto found = skills.find(skillId);
    return found == skills.end() ? 0 : found->second.stat;
}
