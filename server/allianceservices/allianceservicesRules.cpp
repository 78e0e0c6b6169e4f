#include "server/handlers.h"

namespace server {

void addAllianceServiceRules(Rules&) {}

}  // namespace server
