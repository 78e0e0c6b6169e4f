#pragma once
// Stands in for the billing of every store channel. No money moves: a purchase is a signed receipt, which stays in the home folder until
// the game has it consumed, or until the game server has heard of it where the channel tells that one itself.
#include <functional>
#include <string>
#include <vector>

enum class BillingAnswer { buy, cancel, fail, hold };  // hold: it is charged, and nothing is reported

void provideBilling(const std::string& region, bool asksPlayer);  // the store channel that the game is told, and whose billing it gets
void setNextBillingAnswer(BillingAnswer answer);                  // for one purchase
// `then` hears that answer; else the player's, or without a window "buy".
void askTestPurchase(const std::string& what, std::function<void(BillingAnswer)> then);
std::vector<std::string> unconsumedReceipts();  // "order product buyer"
