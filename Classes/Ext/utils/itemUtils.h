#pragma once
// Items by their configuration.
#include "engine/base/geometry.h"
#include "engine/base/values.h"

namespace CCCommonUtils {
// Colours and background of a quality: 0 to 6.
Color3B getItemColor(int quality);
Color3B getToolTitleByColor(int quality);
std::string getToolBgByColor(int quality);

int getGoldBuyItem(const std::string& id);  // price
Array* getTypeArray(int type2);             // usable items of a kind, in the order of the shop

// --- for features to come; nobody uses these yet
bool isEquip(int id);
}
