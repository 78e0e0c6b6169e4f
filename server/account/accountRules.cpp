#include "server/handlers.h"

namespace server {

void addLinkRules(Rules& rules);

void addAccountRules(Rules& rules) { addLinkRules(rules); }

}  // namespace server
