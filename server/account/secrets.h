#pragma once
// Who may go on as whom. A lord's secrets and devices stand here as digests; only the phones know them in clear. A device goes on as the
// lord who last played there, or as the one whose secret it holds.
#include "server/handlers.h"

namespace server {

std::string newSecret(Player& player);  // for who has proved that he is it. The last eight hold.
// No secret and no device leads to him any more, but for the one with that digest. The others learn why by mail, in their next new game.
void forgetWays(Player& player, const std::string& spared);

std::string deviceKey(const std::string& device);  // the digest by which a device is known; "" for none
// The device's id counts as the secret of whoever last logged in there, in each kingdom; of two when one has moved to the other.
bool mayPlay(const Player& player, const std::string& secret, const std::string& device);
void playsOn(Player& player, const std::string& secret, const std::string& device);  // he has logged in
std::map<Id, int> playersOn(const std::string& device);                              // and their home kingdoms
Player* lastPlayerOn(const std::string& device);                                     // null: the next start begins a new game
void leaveDevice(Player& player, const std::string& device);                         // and so it does from now on, if he was the last

void beginNextIn(const std::string& device, const std::string& zone);  // where the next new game of that device starts
int beginOn(Player& player, const std::string& key);                   // a game begins there; the kingdom in which it does
bool mayBeginOn(const std::string& device);                            // it hasn't had all its games yet

// Wrong guesses at a password or a proof. `door` is what they would open, or who makes them.
bool isLocked(const std::string& door);    // after five, for a quarter of an hour
void countGuess(const std::string& door);  // also in a turn that is refused
void forgetGuesses(const std::string& door);

void addSecretRules(Rules& rules);

}  // namespace server
