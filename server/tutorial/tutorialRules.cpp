#include "server/handlers.h"

namespace server {

void addTutorialRules(Rules&) {}

}  // namespace server
