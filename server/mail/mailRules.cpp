#include "server/handlers.h"

namespace server {

void addMailRules(Rules&) {}

}  // namespace server
