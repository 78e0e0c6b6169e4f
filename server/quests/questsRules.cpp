#include "server/handlers.h"

namespace server {

void addQuestRules(Rules&) {}

}  // namespace server
