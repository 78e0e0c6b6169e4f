#pragma once
// What the files of this folder share: where counts are kept, and the table of units.
#include "army.h"
#include "records/troops/UnitCost.h"
#include "server/stock.h"

namespace server {

// Sections of the state, each with counts by unit id. Soldiers at home and traps stand together.
constexpr const char *kAtHome = "_units", *kAway = "_away", *kWounded = "_wounded", *kTreated = "_treated", *kLost = "_lost",
                     *kRescued = "_rescued";

int countIn(Player& player, const char* where, const std::string& unit);
void addCount(Player& player, const char* where, const std::string& unit, long long count);  // never below 0
Troops countsIn(const Player& player, const char* where);
std::vector<std::pair<std::string, int>> highestFirst(const Troops& troops);  // by their tier

const Dictionary* findUnit(const std::string& id);  // null: the id is no unit's
std::vector<const Dictionary*> allUnits();
bool isTrap(const Dictionary& unit);
bool isSoldier(const std::string& id);
bool isSpecial(const Dictionary& unit);

int specialTotal(Player& player);  // wherever they are, also in training
void setSpecialTotals(Player& player, Dictionary& reply);
constexpr int kMostSpecials = 5000;

Dictionary* unitInfo(Player& player, const Dictionary& unit);  // the whole record, counts included
void tellCounts(Player& player, const Troops& units);          // of those types, and the lord's power

// What is charged, and what "user.armys" tells.
UnitCost plainCost(const Dictionary& unit);
UnitCost trainingCost(Player& player, const Dictionary& unit);
UnitCost healingCost(Player& player, const Dictionary& unit);
Price priceOf(const UnitBill& bill);

int largestBatch(Player& player, const Dictionary& unit);  // that may be made at once
// The highest tier that its building makes for him; "": none.
std::string bestUnit(Player& player, int building);
int trapRoom(Player& player);  // on the wall; those that are being built have theirs

// Highest tiers first, at once and for nothing. Null: there is nobody.
Dictionary* healAtOnce(Player& player, int count);  // {"army", "hospital", "cure"}
Array* bringLostHome(Player& player, int count);    // {"id", "free"} each

int freeBeds(Player& player);
void tellWounded(Player& player, const Troops& units);
void tellLost(Player& player);

}  // namespace server
