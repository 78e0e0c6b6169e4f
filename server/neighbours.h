#pragma once
// The sample lords that a new home begins with: ordinary players, the same in every home, who act only where a rule says so.
#include "server/handlers.h"

namespace server {

constexpr int kFirstNeighbourUid = 900001, kNeighbourCount = 200;
constexpr int kNeighboursAbroad = 20;  // the last ones live in the second kingdom

void makeNeighbour(Player& player, int number, double now);  // of a new lord: name, kingdom, city, stock and troops
void restock(Player& neighbour);                             // his Depot is full, and a raid finds something beyond it

}  // namespace server
