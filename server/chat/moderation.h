#pragma once
// Who may not be heard. Chat, mail, boards and friends all ask here.
#include "server/handlers.h"

namespace server {

bool isMuted(Player& lord, double now);
void mute(Player& lord, double until);  // UTC seconds; -1: for good, 0: no longer
bool hasBlocked(Player& lord, const Id& otherUid);
void addModerationRules(Rules& rules);

}  // namespace server
