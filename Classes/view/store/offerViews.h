#pragma once
// What stands in the HUD for an offer of the gold store.
#include <string>

class Node;

enum OfferBoxKind { kPackageBox = 1, kMonthCardBox = 2, kRandomOfferBox = 3 };
Node* makeOfferBox(int kind, const std::string& packageId = "");  // that package while it runs, else the best one; null: there is none
