#include "server/handlers.h"

namespace server {

void addEventViewRules(Rules&) {}

}  // namespace server
