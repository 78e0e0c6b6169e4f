#include "server/handlers.h"

namespace server {

void addSocialRules(Rules&) {}

}  // namespace server
