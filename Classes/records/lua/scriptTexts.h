#pragma once
// Records as scripts read them. Names and order are what the servers' scripts rely on.
#include <string>

class ArmyInfo;
class GoldExchangeItem;
class HireArmyShop;

std::string toString(const GoldExchangeItem& offer);  // its values, each followed by ","
std::string toJson(const HireArmyShop& shop);
std::string toJson(const ArmyInfo& army, int weight);  // `weight`: the load of one, with its bonuses
