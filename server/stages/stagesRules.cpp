#include "server/handlers.h"

namespace server {

void addStageRules(Rules&) {}

}  // namespace server
