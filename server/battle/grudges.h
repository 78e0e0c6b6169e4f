#pragma once
// What each lord remembers of his enemies, for his graveyard.
#include "server/handlers.h"

namespace server {

struct Harm {  // that one enemy did in one fight
    long long killed = 0, wounded = 0, power = 0;
};
void noteFight(const Id& lord, const Id& enemy, const Harm& harm, bool isVictory);
void addGrudgeRules(Rules& rules);

}  // namespace server
