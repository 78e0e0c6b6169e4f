#pragma once
// What the social network last told: lists that the Java part leaves in the settings, or posts as an array. Damaged ones are empty.
#include "engine/base/values.h"

struct OutsideFriend {
    std::string id, name, picture;  // an address
};
std::vector<OutsideFriend> playingFriends(Ref* posted = nullptr);    // they have the game
std::vector<OutsideFriend> invitableFriends(Ref* posted = nullptr);  // they haven't

struct FriendRequest {  // a friend asks the player to come into the game
    std::string id, fromId, fromName, time;
};
std::vector<FriendRequest> receivedRequests(Ref* posted = nullptr);

std::string outsidePicture(const std::string& id);  // of anybody there; "": no such service
std::string linkedOutsideId();                      // the account that is linked to the player's; "": none
std::string linkedOutsideName();
std::string joined(const std::vector<std::string>& parts, const char* between);
