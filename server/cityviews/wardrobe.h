#pragma once
// The looks of a lord's city. Each that he owns has its end in the wardrobe, worn or not; at most one is worn, as a state.
#include "server/handlers.h"

namespace server {

bool ownsForGood(Player& lord, int item);  // a look that he can't buy or use again
void addWardrobeRules(Rules& rules);

}  // namespace server
