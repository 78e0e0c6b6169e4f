#include "channels.h"
#include "moderation.h"

namespace server {

void addChatRules(Rules& rules) {
    addChannelRules(rules);
    addModerationRules(rules);
    addModeratorRules(rules);
    addSuggestionRules(rules);
    addChatSamples(rules);
}

}  // namespace server
