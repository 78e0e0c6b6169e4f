#pragma once
// The trees of the lord and of the last line, and his talents. The state's "_skills" and "_talents" hold what he has learned, by id.
#include "server/handlers.h"

namespace server {

std::string generalUid(const Player& player);  // the lord as a general
int skillLevel(const Player& player, const std::string& skill);

// Whether a tree may be saved so: only its own skills, none lower than before or above its top, each opened by another, and all within
// the points. Null: yes. Heroes ask it too.
const char* whyNotTree(const std::string& tree, const Dictionary& before, const Dictionary& wanted, int points);
const char* payReset(Player& player, const Dictionary& params);  // with the item that "itemUUid" names, else for gold

// Other levels take the place of those in the lord's three trees, which come back: {tree: {skill: level}}.
Dictionary* changeLordTrees(Player& player, const Dictionary& next);

int skillPoints(Player& player);         // of all levels whose reward he has claimed
constexpr int kTurretPointsOfHorde = 5;  // for the first of each level that he beats
int stageStars(Player& player);
void setStageStars(Player& player, int stars);  // the hero tree's points
void tellDefenderTrees(Player& player);         // after a change of levels or points

}  // namespace server
