#pragma once
// Each server has a folder of its own in the home, also the player's: what it sends counts there alone, and so does all by which it knows
// him. It is told apart by the key that it proves to have, so it may move to another address.
#include <optional>
#include <string>

std::string ownServerFolder(const std::string& home);

std::string numericAddress(const std::string& server);  // "HOST:PORT"; "": there is no such machine
// Of the one whose services the game was told to use, at that numeric address. Nothing: nobody answers.
std::optional<std::string> joinedServerFolder(const std::string& home, const std::string& server, const std::string& address);

// Homes of before had one folder for all servers.
void takeOverOldHome(const std::string& home);
// At another address a server has neither the address nor perhaps the lord that is kept. It tells by the device who plays here.
void forgetOtherAddress(const std::string& address);
