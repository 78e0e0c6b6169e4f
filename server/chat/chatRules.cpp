#include "moderation.h"

namespace server {

void addChatRules(Rules& rules) { addModerationRules(rules); }

}  // namespace server
