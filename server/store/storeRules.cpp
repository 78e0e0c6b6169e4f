#include "server/handlers.h"

namespace server {

void addStoreRules(Rules&) {}

}  // namespace server
