#pragma once
// Whether a skill that the lord or a hero uses by hand is armed, runs or cools down.
#include "records/GlobalData.h"

struct SkillCDInfo {
    std::string uuid, ownerId, skillId;
    double startTime = 0, endTime = 0;  // world seconds
    int stat = 0;

    void parse(const Dictionary& dict);  // times as the server sends them, in milliseconds
};

struct SkillCDState {
    std::map<std::string, SkillCDInfo> skillCDMap;  // by skill id
};

void keepSkillCooldown(const Dictionary& skill);         // the one that "skillId" names
inline int lordSkillState(const std::string& skillId) {  // 0: no record
    const auto& skills = GlobalData::state<SkillCDState>().skillCDMap;
    const auto found = skills.find(skillId);
    return found == skills.end() ? 0 : found->second.stat;
}
