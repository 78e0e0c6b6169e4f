#pragma once
// Each server has a folder of its own in the home, also the player's: what it sends counts there alone, and so does all by which it knows
// him. It is told apart by the key that it proves to have, so it may move to another address.
#include <functional>
#include <optional>
#include <string>

std::string ownServerFolder(const std::string& home);

std::string numericAddress(const std::string& server);  // "HOST:PORT"; "": there is no such machine
// Of the one whose services the game was told to use, under the name by which the player has called it. Nothing: nobody answers.
std::optional<std::string> joinedServerFolder(const std::string& home, const std::string& server);

// The key that this server proves to have; "": it proves none; nothing: nobody answers.
void askServerKey(std::function<void(std::optional<std::string> key)> then);

// Homes of before had one folder for all servers.
void takeOverOldHome(const std::string& home);
// At another address a server has neither the address nor perhaps the lord that is kept. It tells by the device who plays here.
void forgetOtherAddress(const std::string& address);
