#pragma once
// The outside accounts by which players find their games again: each leads to one player, and a player has one of each kind.
#include "server/handlers.h"

namespace server {

Dictionary* gameOf(Player& owner);  // what a device needs to go on as him, with a new secret; for who has proved that he is it

bool rewardFirstLink(Player& player);  // once in a lifetime; false: he has had it
void addLinkRules(Rules& rules);

}  // namespace server
