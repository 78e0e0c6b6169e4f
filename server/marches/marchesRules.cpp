#include "server/handlers.h"

namespace server {

void addMarchRules(Rules&) {}

}  // namespace server
