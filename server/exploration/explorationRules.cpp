#include "server/handlers.h"

namespace server {

void addExplorationRules(Rules&) {}

}  // namespace server
