#pragma once
// Soldiers, traps and the wounded.
#include "server/handlers.h"

namespace server {

int armyPower(Player& player);
int trapPower(Player& player);
Dictionary* unitsInWork(Player& player, const Dictionary& job);
void cancelHealing(Player& player, const Dictionary& job);
void finishRescue(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes);
int addUnits(Player& player, const std::string& unit, int count);  // answers how many are at home then

}  // namespace server
