#include "server/handlers.h"

namespace server {

void addBattleRules(Rules&) {}

}  // namespace server
