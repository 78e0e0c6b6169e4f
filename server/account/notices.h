#pragma once
// Why somebody can't play now.
#include "server/handlers.h"

namespace server {

// "" when he may play; else what the login is refused with. The device that has been told no longer leads to him.
std::string banOf(Player& player, const std::string& device);
bool isBanned(const Player& player);
void addNoticeRules(Rules& rules);

}  // namespace server
