#include "server/handlers.h"

namespace server {

void addAccountRules(Rules&) {}

}  // namespace server
