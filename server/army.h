#pragma once
// Soldiers, traps and the wounded.
#include "handlers.h"

namespace server {

int armyPower(Player& player);
int trapPower(Player& player);
Dictionary* unitsInWork(Player& player, const Dictionary& job);
void cancelHealing(Player& player, const Dictionary& job);

}  // namespace server
