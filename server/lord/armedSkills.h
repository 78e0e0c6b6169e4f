#pragma once
// Skills of the lord that are armed, and act on the next thing of their kind. The state's "_skills" holds {"stat"} by skill id.
#include "server/handlers.h"

namespace server {

constexpr int kSkillArmed = 1, kSkillCoolingDown = 2;

inline bool isSkillArmed(Player& player, const char* skill) {
    const Dictionary* record = player.section("_skills").getDictionary(skill);
    return record && record->getInt("stat") == kSkillArmed;
}

// False: it wasn't armed.
inline bool spendArmedSkill(Player& player, const char* skill) {
    if (!isSkillArmed(player, skill)) return false;
    player.section("_skills").getDictionary(skill)->set("stat", kSkillCoolingDown);
    return true;
}

}  // namespace server
