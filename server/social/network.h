#pragma once
// The stand-in for the social network, as far as the server plays it. All its people are friends of each other: five sign in on test
// devices (desktop/sign_in.h), six are linked to sample lords, the others don't play. Their ids begin with "fb70".
#include "server/handlers.h"

struct OutsidePerson {
    std::string id, name;
};
const std::vector<OutsidePerson>& playingOutsiders();  // the six
const std::vector<OutsidePerson>& idleOutsiders();     // 120 of them

namespace server {

bool isOutsider(const std::string& id);
Id playerOfOutsider(const std::string& id);       // "": he plays no game
std::string outsideIdOf(const Player& player);    // "": none is linked
std::string outsideNameOf(const Player& player);  // by which his friends there know him

// Requests to come into the game, from one outside id to another.
bool hasRequest(const std::string& toId, const std::string& fromId);

void addNetworkRules(Rules& rules);

}  // namespace server
