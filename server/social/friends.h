#pragma once
// Friends in the game, across kingdoms. Either side's list changes in the same turn. The people of a social network are others: they dig in
// a lord's gold mine, and are invited. links.h tells whose account is whose.
#include "records/social/FriendInfo.h"
#include "server/handlers.h"

namespace server {

Contact contactOf(const Player& lord, const Id& other);
bool areFriends(const Player& lord, const Id& other);

// For samples and tests: no rule is asked, and nobody is told.
void befriend(Player& a, Player& b);
void askFriendship(Player& from, Player& to);

void endFriendRequest(Player& lord, const Id& other);  // whoever of them has asked

void addFriendRules(Rules& rules);

}  // namespace server
