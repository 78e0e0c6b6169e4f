#include "friends.h"

namespace server {

void addSocialRules(Rules& rules) { addFriendRules(rules); }

}  // namespace server
