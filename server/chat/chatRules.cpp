#include "server/handlers.h"

namespace server {

void addChatRules(Rules&) {}

}  // namespace server
