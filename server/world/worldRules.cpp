#include "server/handlers.h"

namespace server {

void addWorldRules(Rules&) {}

}  // namespace server
