#pragma once
// What the rules of heroes share among themselves.
#include "heroes.h"

namespace server {

Dictionary* wireOfHero(const Player& lord, const Dictionary& hero);  // without what stays here
void refreshHero(Player& lord, Dictionary& hero);                    // what follows from his level, quality, stars and place
void heroChanged(Player& lord, Dictionary& hero);                    // that, and tells it ahead of a reply
Dictionary* addHero(Player& lord, int id);                           // tells nothing
void welcomeHero(Player& lord, int id);
void leavePost(Player& lord, int hero);
Dictionary* useHeroSkill(Call& call, int id);
void endSkillsOf(Player& lord, Dictionary& hero);  // those that run
void settleExp(Dictionary& hero);                  // turns EXP into levels
long long expToCap(const Dictionary& hero);        // 0: he is there

}  // namespace server
