#pragma once
// Skills of the lord that are armed, and act on the next thing of their kind. The state's "_armedSkills" names them.
#include "server/handlers.h"

namespace server {

inline void armSkill(Player& player, const std::string& skill) { player.section("_armedSkills").set(skill, true); }

// False: it wasn't armed.
inline bool spendArmedSkill(Player& player, const std::string& skill) {
    Dictionary* armed = player.state->getDictionary("_armedSkills");
    if (!armed || !armed->has(skill)) return false;
    armed->removeObjectForKey(skill);
    return true;
}

}  // namespace server
