#pragma once
// Heroes who are taken after a fight, kept in a cell, and come back one way or another. A hero is always in exactly one place: his record
// says where, and his captor only has a list of whom he holds. He goes free as soon as his owner couldn't win him
// back: from behind a shield, another State, an ally, a city that has fallen.
#include "server/battle/battle.h"

namespace server {

struct Alliance;

// After a fight between lords: who has lost his hero, and whether the loser's cells were opened. `city`: that was fought for, or "".
void settleCaptives(BattleOutcome& outcome, const Id& city);
int releaseConvicts(Player& captor, const Alliance* of = nullptr);   // all of them, or its members', walk home; answers how many
void freeHeroesOf(Player& owner, const Alliance* heldBy = nullptr);  // null: whoever holds them

// The types of "user.hero" that are about captives and clones.
Dictionary* releaseHero(Call& call, int id);
Dictionary* executeHero(Call& call, int id);
Dictionary* lashHero(Call& call, int id);
Dictionary* renameHero(Call& call, int id);
Dictionary* cloneHero(Call& call, int id);
Dictionary* reviveHeroNow(Call& call, int id);
Dictionary* cloneHeroNow(Call& call, int id);

void addPrisonRules(Rules& rules);

}  // namespace server
