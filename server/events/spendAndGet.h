#pragma once
// The spend-and-get event: while it runs each base gold of a purchase is a point, and each tier that they reach pays by mail.
#include "server/handlers.h"

namespace server {

int spendPointsOf(Player& lord);                                   // for a payment's "repay_add"; 0 while it doesn't run
void countSpending(Player& lord, int baseGold, double orderedAt);  // also after its end, when the order was made before
void addSpendAndGetRules(Rules& rules);

}  // namespace server
