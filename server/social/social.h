#pragma once
// What the files of this folder add, and what other rules ask of them.
#include "server/handlers.h"

namespace server {

Dictionary* describeMine(Player& lord);  // the friends' gold mine, as clients read it

void addMineRules(Rules& rules);
void addInvitationRules(Rules& rules);
void addShareRules(Rules& rules);

}  // namespace server
