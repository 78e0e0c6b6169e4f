#include "server/handlers.h"

namespace server {

void addHeroRules(Rules&) {}

}  // namespace server
