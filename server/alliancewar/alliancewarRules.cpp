#include "server/handlers.h"

namespace server {

void addAllianceWarRules(Rules&) {}

}  // namespace server
