#pragma once
// Achievements, and the medals that they earn.
#include "server/handlers.h"

namespace server {

Array* medalsOf(const Player& lord);          // {"id", "level"} of those that he may wear, for whoever looks at his profile
std::string medalWornBy(const Player& lord);  // "": none

}  // namespace server
