#pragma once
// The store's windows, as other features open them.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include "engine/base/weak.h"
#include "records/core/Reward.h"
#include <functional>
#include <map>

class CommandBase;
class PopupBaseView;

// --- the mall and the bag

enum class StoreTab { byBag = -1, mall, bag };                                // the first: the bag, unless it is empty
PopupBaseView* openStore(StoreTab tab = StoreTab::byBag, int category = -1);  // 1 war, 2 boosts, 3 resources, 4 others; else hot
Node* storeGuideNode(PopupBaseView* window, const std::string& name);         // "GD_first", "GD_use"; null when it shows no bag

// What the bag's use button does with an item that another feature completes: it has been asked and checked where the bag does that.
// An item without its way is kept, and the player is told so.
struct ItemWay {
    int id = 0;                // or 0, and:
    int type = 0, type2 = -1;  // -1: any
    void (*use)(int itemId) = nullptr;
};
void addItemWay(const ItemWay& way);

// --- items for one purpose

constexpr int kStaminaResource = 13, kEnergyResource = 15;
struct ResourceCallbacks {
    std::function<void()> done = {}, exit = {};  // after each change of the list; whenever the window leaves the screen
};
using ResourcePrices = std::map<int, int>;  // whole prices by resource: the window proposes the packs that cover the gap
// 0 wood, 1 stone, 2 iron, 3 food, or stamina
PopupBaseView* openResourceItems(int resource, ResourcePrices needs = {}, ResourceCallbacks callbacks = {});
PopupBaseView* openEnergyItems(ResourceCallbacks callbacks = {}, int needed = 0);

// Keys: "march.cancel" and "march.cancel.rally" with "marchId", "change.pic" with "pic", "use.vip", "use.vip.activity",
// "use.vip.guide", and "qj.lottery.buy" with "cost", the price of ten draws.
PopupBaseView* openUseTool(const std::string& key, Dictionary* params = nullptr);
PopupBaseView* openMarchSpeedUp(const std::string& marchUuid);

PopupBaseView* openToolNumSelect(int itemId, int proposed = 0, const std::string& heroId = "");  // how many to use; it sends the use
PopupBaseView* openToolFuseSelect(int itemId, const std::string& target, int recipe);            // how often to merge
PopupBaseView* openChestUse(int chestId);                                                        // how many to open, with their keys
PopupBaseView* openPropGuide(int itemId);

PopupBaseView* openItemStatusList();
PopupBaseView* openItemStatus(int key, bool fromStatusList = false);  // 1 shield, 8 gathering, 14 march size...

// --- the question before each purchase

struct Purchase {
    static constexpr int kGold = 5, kStorePoints = 10;
    Reward goods = {};  // for the picture; its count shows above 1
    std::string title = {}, description = {};
    int unitPrice = 0, costType = kGold;  // a resource, or above 10 an item's id
    int most = 0, proposed = 1;           // 0: there is no count to choose
    Node* from = nullptr;                 // the picture comes from there
    Node* target = nullptr;               // and flies there when it is bought
    bool shrinksInPlace = false;
    std::function<CommandBase*(int count)> buy = {};  // sends the request and answers it; null: nothing went out
    std::function<void(bool bought)> closed = {};

    static Purchase ofItem(int itemId);  // at its price in the mall, as many as the player's gold buys
};
PopupBaseView* confirmPurchase(Purchase purchase);

// --- the rest

PopupBaseView* openVip(bool guided = false);
PopupBaseView* openPointMall();
PopupBaseView* openWebPayment(const std::string& packageId, const std::string& priceText);
