#include "server/handlers.h"

namespace server {

void addEventRules(Rules&) {}

}  // namespace server
