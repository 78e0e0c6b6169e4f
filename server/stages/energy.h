#pragma once
// Energy, which the stages cost: it comes back by itself up to its limit, and items may take it beyond.
#include "server/handlers.h"

namespace server {

int energyOf(Player& lord, double now);
void useEnergy(Player& lord, int points, double now);
Dictionary* energyNews(Player& lord, double now);

}  // namespace server
