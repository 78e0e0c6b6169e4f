#pragma once
// The shooting contest: while it runs, each diamond that a shot costs is a point, and points reach prizes.
#include "server/handlers.h"

namespace server {

void scoreShots(Player& lord, int diamonds);
void addShootingRules(Rules& rules);

}  // namespace server
