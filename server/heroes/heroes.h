#pragma once
// A lord's heroes: the records of his state's "userHero", as clients get them. Whatever changes one here tells the lord, with the whole
// hero ("push.edit.hero"). His bonuses count wherever he is posted, but not while he is a prisoner. A skill that he uses by hand runs as an
// ordinary state.
#include "records/heroes/HeroConfig.h"
#include "server/battle/fight.h"
#include "server/handlers.h"

namespace server {

constexpr int kLordHero = heroIds::kCommander;

enum HeroPlace { kHeroFree = 0, kHeroMarches = 1, kHeroCaptured = 2, kHeroDead = 3, kHeroCloned = 5 };  // above 1: not available

const HeroConfig& configOfHero(int id);    // an empty one when there is none
Dictionary* heroOf(Player& lord, int id);  // null: he has none such
const Dictionary* heroOf(const Player& lord, int id);
const Dictionary& skillLevelOf(const Dictionary& hero, const std::string& skill);  // the record of it that his stars give
int heroPower(const Player& lord);
bool hasLeader(Player& lord);  // is the hero in play available? Without him, training isn't cheaper

void removeHero(Player& lord, int id);
void gainHeroExp(Player& lord, int id, long long exp);
// `more`: the captor, the times of a prison and the like; they go with that state.
void setHeroPlace(Player& lord, int id, HeroPlace place, const Dictionary* more = nullptr);

int heroMarchRoom(Player& lord, int id);  // the soldiers that he adds to a march
FightHero fightHeroOf(const Player& lord, int id);

// 690008 waits for its hero's next attack on a city, which takes Vehicles only and raises their attack by so many per cent.
constexpr const char* kAttackSkill = "690008";
bool hasHeroAttackSkill(Player& lord, int id);
int spendHeroAttackSkill(Player& lord, int id);        // 0: it doesn't wait
void giveBackHeroAttackSkill(Player& lord, int id);    // he has spent it in vain
int postedHero(const Player& lord, int buildingType);  // 0: nobody, or not at home

}  // namespace server
