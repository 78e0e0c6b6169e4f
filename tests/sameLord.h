#pragma once
// Whether client and server agree about all that a lord owns: gold, resources, items, soldiers, traps, wounded, buildings, queues,
// sciences, heroes, equipment, running states, marches, levels and power. Each difference fails the test with a line of its own.
#include <map>
#include <string>
#include <vector>

class Game;

void checkSameLord(Game& game);
void checkSameStock(Game& game);                        // only gold, resources and items
std::vector<std::string> stockDifferences(Game& game);  // their differences, a line each
std::map<std::string, long long> stockOnServer(Game& game);
