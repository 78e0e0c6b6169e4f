#pragma once
// Research: sciences with their levels, and the effects they have.
#include "server/handlers.h"

namespace server {

int scienceLevel(Player& player, int science);
double scienceEffect(Player& player, int number);
int sciencePower(Player& player);
Dictionary* scienceInfo(Player& player, int science);  // what clients know of one: its level, and what the next takes and gives
void finishScience(Player& player, const Dictionary& job, double end, std::vector<Message>& pushes);

}  // namespace server
