#include "server/handlers.h"

namespace server {

void addCityViewRules(Rules&) {}

}  // namespace server
