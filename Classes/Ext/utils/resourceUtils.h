#pragma once
// Resources by their type: 0 wood, 1 stone, 2 iron, 3 food, 4 silver, 5 gold, 6 experience... What they are called, how they look, and what
// the player has of them.
#include "engine/base/values.h"

namespace CCCommonUtils {
std::string getResourceNameByType(int type);
std::string getResourceIconByType(int type);
std::string getResourceProductByType(int type);
int getResourceLoadByType(int type);  // what one unit weighs
int getCurResourceByType(int type);
bool isEnoughResourceByType(int type, int amount);
int getNeedCountByTypeAndCurrNum(int type, int amount);  // what is missing
bool isLackOfGold(int amount);

// Reports of changes, before the new amount is stored.
void goldChange(int newAmount);
void woodChange(int newAmount);
void foodChange(int newAmount);
void ironChange(int newAmount);
void stoneChange(int newAmount);
void amountChange(const std::string& resource, int newAmount);  // "wood"...
void resourceChange(const Dictionary* amounts);
}
