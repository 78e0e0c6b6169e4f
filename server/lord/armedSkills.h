#pragma once
// Skills that the lord uses by hand. Some are armed, and act on the next thing of their kind: whoever carries that out spends them here.
#include "server/handlers.h"

namespace server {

// Armed ones, which wait without an end.
constexpr const char* kMedicsSkill = "602700";      // the fallen of an attack on a lord find beds
constexpr const char* kPlunderSkill = "605200";     // the next plunder carries half as much again
constexpr const char* kGatheringSkill = "615200";   // and so does the next gathering
constexpr const char* kQuickBatchSkill = "615300";  // the next batch takes a second
void armSkill(Player& player, const std::string& skill);
bool isSkillArmed(Player& player, const std::string& skill);
bool spendArmedSkill(Player& player, const std::string& skill);     // its cool-down begins, and he is told. False: it wasn't armed.
void giveBackArmedSkill(Player& player, const std::string& skill);  // it was spent in vain: armed again, or else ready
void disarmSkill(Player& player, const std::string& skill);         // he has forgotten it

void startCooldown(Player& player, const std::string& skill);
bool coolsDown(Player& player, const std::string& skill);
Dictionary* cooldownOf(Player& player, const std::string& skill);  // as clients read it

// What a type of skill does. A feature adds the types that are its own, where it adds its rules. Null: it is done, and cools down; else
// the text of why not.
struct SkillUse {
    Call& call;
    Player& player;
    const std::string id;
    const Dictionary& skill;  // its record
    Dictionary& reply;
    bool coolsDown = true;  // false: it may be used again at once
};
struct SkillKind {
    int type;
    const char* (*use)(SkillUse& use);
    const char* onlySkill = nullptr;  // where skills of one type differ
};
void addSkillKind(const SkillKind& kind);

}  // namespace server
