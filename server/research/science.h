#pragma once
// Research: sciences with their levels, the fields that they belong to, and the effects of both.
#include "server/handlers.h"

namespace server {

int scienceLevel(const Player& player, int science);
double scienceEffect(const Player& player, int number);  // with the bonuses of complete fields
int sciencePower(const Player& player);
std::string signScience(Player& player);               // the sciences that checking in needs, parted by ";"
Dictionary* scienceInfo(Player& player, int science);  // what clients know of one: its level, and what the next takes and gives
void finishScience(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes);

// The mad scientist speeds up research from now until `end`, in UTC seconds, and the player is told.
void startScientistVisit(Player& player, double end);
Dictionary* scientistVisit(Player& player, bool needShow = false);  // the last one, as clients read it

}  // namespace server
