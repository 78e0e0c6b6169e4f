/*
 * Describes resources by type number, reads how much the player holds, and reports changes of
 * those amounts. Names and pictures come from a constant table, amounts from the live records
 * through amountOf. The reports compare the new amount with the stored one, so they must be made
 * before it is overwritten.
 */
#include "resourceUtils.h"
#include "records/data.h"
#include "textUtils.h"
#include "utilHooks.h"
#include <optional>

using namespace CCCommonUtils;

namespace {

struct ResourceType {
    int type;
    const char *name, *icon, *product;  // text key, picture, text key
};
constexpr ResourceType resourceTypes[] = {
    {0, "102209", "ui_wood", "108576"},
    {1, "102208", "ui_stone", "108577"},
    {2, "102210", "ui_iron", "108578"},
    {3, "102211", "ui_food", "108579"},
    {4, "102212", "ui_steel", "108580"},
    {5, "107518", "ui_gold", "108581"},
    {6, "111101", "item409", ""},
    {7, "111102", "", ""},
    {10, "170243", "Contribution_icon", ""},
    {11, "", "Contribution_icon1", ""},
    {14, "", "ui_chip", ""},
    {15, "", "ui_wood_max", ""},
    {16, "", "ui_food_max", ""},
    {18, "", "icon_exp", ""},
    {22, "190009", "ui_chip", ""},
};
// An unknown type gets a row of empty texts, so callers need no check.
const ResourceType& resourceOf(int type) {
    static constexpr ResourceType none{-1, "", "", ""};
    auto found = std::find_if(std::begin(resourceTypes), std::end(resourceTypes), [&](auto& row) { return row.type == type; });
    return found == std::end(resourceTypes) ? none : *found;
}

// No value means that the stock of this type isn't known here, which differs from holding 0.
std::optional<int> amountOf(int type) {
    const ResourceInfo& stock = data().resourceInfo;
    switch (type) {
        case 0: return stock.wood;
        case 1: return stock.stone;
        case 2: return stock.iron;
        case 3: return stock.food;
        case 4: return stock.silver;
        case 5: return player().gold;
        case 10: return player().vipActivePoint;
    }
    return {};
}

// Reports old minus new: from 300 to 250 gives 50, from 300 to 400 gives -100, and an equal amount
// gives no report. Only types known to amountOf may be passed.
void reportChange(int type, const char* category, int newAmount) {
    if (int now = *amountOf(type); now != newAmount) utilHooks().countChange(category, "Change", now - newAmount);
}
}

std::string CCCommonUtils::getResourceNameByType(int type) { return lang(resourceOf(type).name); }
std::string CCCommonUtils::getResourceProductByType(int type) { return lang(resourceOf(type).product); }
std::string CCCommonUtils::getResourceIconByType(int type) {
    std::string icon = resourceOf(type).icon;
    return icon.empty() ? icon : icon + ".png";
}
// The check keeps the index within the six weights; other types weigh 1.
int CCCommonUtils::getResourceLoadByType(int type) { return type >= 0 && type <= 5 ? data().resourcesWeight[type] : 1; }
int CCCommonUtils::getCurResourceByType(int type) { return type <= 4 ? amountOf(type).value_or(0) : 0; }
bool CCCommonUtils::isEnoughResourceByType(int type, int amount) {
    std::optional<int> held = amountOf(type);
    return held && *held >= amount;
}
// Holding 80 of 200 gives 120. A surplus gives 0, and so does an unknown type.
int CCCommonUtils::getNeedCountByTypeAndCurrNum(int type, int amount) { return std::max(0, amount - amountOf(type).value_or(amount)); }
bool CCCommonUtils::isLackOfGold(int amount) { return player().gold < amount; }

void CCCommonUtils::goldChange(int newAmount) { reportChange(5, "GoldChange", newAmount); }
// The category is the reports' own name for the resource, so it must stay as it is even where it
// differs.
void CCCommonUtils::woodChange(int newAmount) { reportChange(0, "FuelChange", newAmount); }
void CCCommonUtils::foodChange(int newAmount) { reportChange(3, "FoodChange", newAmount); }
void CCCommonUtils::ironChange(int newAmount) { reportChange(2, "SteelChange", newAmount); }
void CCCommonUtils::stoneChange(int newAmount) { reportChange(1, "AlloyChange", newAmount); }
void CCCommonUtils::amountChange(const std::string& resource, int newAmount) {
    static const std::map<std::string, void (*)(int)> changes = {
        {"food", foodChange}, {"gold", goldChange}, {"iron", ironChange}, {"stone", stoneChange}, {"wood", woodChange}};
    if (auto found = changes.find(resource); found != changes.end()) found->second(newAmount);
}
// Goes through amountChange, so a name added to this list also needs an entry in that table, or it
// is ignored. Null and absent keys report nothing.
void CCCommonUtils::resourceChange(const Dictionary* amounts) {
    for (const char* resource : {"wood", "iron", "stone", "food"})
        if (amounts && amounts->has(resource)) amountChange(resource, amounts->getInt(resource));
}
