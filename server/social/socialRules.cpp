#include "friends.h"
#include "network.h"
#include "social.h"

namespace server {

void addSocialRules(Rules& rules) {
    addNetworkRules(rules);
    addFriendRules(rules);
    addMineRules(rules);
    addInvitationRules(rules);
    addShareRules(rules);
}

}  // namespace server
