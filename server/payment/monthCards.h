#pragma once
// Month cards: 9006 pays daily supplies, 9007 has eight benefits.
#include "server/handlers.h"

namespace server {

constexpr const char *kSupplyCard = "9006", *kBenefitCard = "9007";
enum class CardBenefit { secondBuilder = 1, secondResearch, dailyGold, heroExp, speedUps, badge, doubleSupplies, dailyCrate };

bool hasCardBenefit(const Player& lord, CardBenefit benefit, double now = turnTime());
double cardEnd(const Player& lord, const std::string& card);  // UTC seconds; 0: never bought
Array* addCardMonth(Player& lord, const std::string& card);   // starts or lengthens it, and tells him; answers the rewards that it brings

}  // namespace server
