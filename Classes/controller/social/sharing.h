#pragma once
// What the player shows to people outside: posts, and his own link into the game.
#include "engine/base/values.h"
#include <vector>

namespace sharing {
constexpr const char* kPostName = "Brannock Thrones";  // over posts that have no name of their own
const Dictionary* record(const std::string& id);       // of the server's "fbShare"; null: there is no such post
std::string pageOf(const Dictionary& post);            // what it leads to, and what it shows: the game's own, unless it says otherwise
std::string pictureOf(const Dictionary& post);
// Offers that post; {0} of its texts becomes `word`. False: there is none.
bool publish(const std::string& id, const std::string& word, int flag);
bool mayPublish(const std::string& id);  // it is on, and granted by the player
// Tells that story at once, unless it was told lately. {0}, {1}... of its object become `words`.
void tellStory(const std::string& id, const std::vector<std::string>& words);
void tellOfQuest();  // that one is finished; likewise

void followAppLink();  // the one that started the app: a friend's post or request is rewarded, once

// --- the link. Whoever installs the game by it counts for the player. It is made once for each player, device and kingdom, by the Java
// part, which answers by `notice::inviteLinkCame`; then `keepLink`. Until it is there, it is empty.
const std::string& link();
void prepareLink();
void keepLink();
void forgetLink();
}
