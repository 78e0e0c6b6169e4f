#pragma once
// Stands in for the social network itself: friends, requests to come into the game, posts and likes. Who signs in is sign_in.h's business.
#include <string>
#include <vector>

void provideSocialNetwork(bool asksPlayer);
// "send" or "cancel" for the next dialog; "request NAME": that test person asks who is signed in; "link ADDRESS" opens the game by it.
// Null, or why not.
const char* useSocialNetwork(const std::vector<std::string>& words);
