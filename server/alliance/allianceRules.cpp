#include "server/handlers.h"

namespace server {

void addAllianceRules(Rules&) {}

}  // namespace server
