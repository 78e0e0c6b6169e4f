#pragma once
// Friends in the game, across kingdoms. Either side's list changes in the same turn.
#include "records/social/FriendInfo.h"
#include "server/handlers.h"

namespace server {

Contact contactOf(Player& lord, const Id& other);
bool areFriends(Player& lord, const Id& other);

// For samples and tests: no rule is asked, and nobody is told.
void befriend(Player& a, Player& b);
void askFriendship(Player& from, Player& to);

void addFriendRules(Rules& rules);

}  // namespace server
