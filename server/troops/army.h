#pragma once
// Soldiers and traps. A soldier is at home, away, wounded, being treated, or lost; a trap stands on the wall. Whatever changes a count
// here also tells the lord ("army.info", his power), so a march sends its own push first.
#include "server/handlers.h"
#include <map>

namespace server {

using Troops = std::map<std::string, int>;  // unit id, count

Troops troopsOf(const Dictionary* counts);  // {"107000": 50}, as requests name them; those of count 0 are left out
Dictionary* toWire(const Troops& troops);
long long sizeOf(const Troops& troops);

Troops soldiersAtHome(const Player& player);
Troops soldiersAway(const Player& player);
Troops trapsOf(const Player& player);
Troops woundedOf(Player& player);  // without those who are being treated
double powerOf(const Troops& troops);
int armyPower(const Player& player);
int trapPower(const Player& player);

// --- marches

struct MarchLimit {
    int item = 0;  // one that widens the march (types 16 and 23) or sets its size (32). The caller charges it.
    bool reinforces = false;
    int hero = 0;  // who leads it, and makes room for more
};
int largestMarch(Player& player, const Troops& troops = {}, const MarchLimit& limit = {});   // some soldiers make room for more
const char* checkMarch(Player& player, const Troops& troops, const MarchLimit& limit = {});  // null, or the text of the refusal
// Of one soldier of each type, as the march window shows it.
using Loads = std::map<std::string, double>;
Loads loadsOf(const Player& player, const Troops& troops, bool hasHero, bool gathers);
double loadOf(const Troops& troops, const Loads& loads);
double slowestSpeed(const Troops& troops);

void sendOut(Player& player, const Troops& troops);  // after `checkMarch`
void comeHome(Player& player, const Troops& troops);
void setAway(Player& player, const Troops& marching);  // after marches were lost: who is in none of them is at home

// The fallen take the free beds, highest tier first; the rest are lost, for the rescue station. Traps are just gone.
struct Losses {
    Troops wounded, lost;
};
enum class Fell { atHome, away };
Troops whoFindBeds(Player& player, const Troops& fallen);  // highest tier first; traps never do
Losses takeLosses(Player& player, const Troops& fallen, Fell where, bool mayUseBeds = true);

// --- other ways to come by units

int addUnits(Player& player, const std::string& unit, int count);    // tells nothing; answers how many are at home then
void giveUnits(Player& player, const std::string& unit, int count);  // with the hint of a gift
void tellAllSoldiers(Player& player);                                // those of whom there are none, too

int refitLevel(const Player& player, int soldierClass);  // 1 infantry, 2 gunners, 3 vehicles, 4 zombies
int refitPower(const Player& player);
Troops wallDefenders(Player& player);                      // generals and soldier types that the lord has posted
void giveSampleReinforcements(Player& player, int level);  // of two neighbours, allies if he has any; his city must stand

// --- for the queues

Dictionary* unitsInWork(Player& player, const Dictionary& job);
void cancelHealing(Player& player, const Dictionary& job);
void finishHealing(Player& player, Dictionary& queue);  // one that was sped to its end: clients ask no more for it
void finishRescue(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes);
void hastenRescue(Player& player, double now);  // the station's boost has begun

}  // namespace server
