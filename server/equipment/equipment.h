#pragma once
// Equipment. A lord's pieces are the list "equipArray", as clients read them; only he wears them, as hero 1.
#include "server/handlers.h"

namespace server {

Dictionary* giveEquipment(Player& lord, int kind);  // a new piece with values of its own; null: there is no such kind
int equipmentPower(const Player& lord);             // of what he wears
bool isMaterial(int item);                          // that pieces are forged of

// The jobs of the Armory's queues, as clients are told.
Dictionary* pieceInWork(Player& player, const Dictionary& job);
Dictionary* materialsInWork(Player& player, const Dictionary& job);

}  // namespace server
