#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char lordRenamed[] = "msg_change_player_NAME";
constexpr char portraitChanged[] = "msg_change_player_pic";
constexpr char lordExpChanged[] = "msg_leader_exp_changed";
constexpr char lordStateChanged[] = "msg_leader_state_changed";
constexpr char officeChanged[] = "lord.office.changed";  // the player's, or another's
constexpr char lordSkillsChanged[] = "generalSkillUpdate";
constexpr char skillsSaved[] = "saveSkillSuccess";
constexpr char skillsRefused[] = "saveSkillFAIL";
constexpr char skillsReset[] = "Skill_Reset_Effect";
constexpr char towerTalentSaved[] = "saveTalentSuccess";  // String: the skill
constexpr char towerTalentRefused[] = "saveTalentFail";
constexpr char towerTalentsChanged[] = "updateTreeTipsCard";
constexpr char talentsChanged[] = "talentStatusChange";
constexpr char medalGained[] = "ACHIEVEMENT_MEDAL_GET";
}
