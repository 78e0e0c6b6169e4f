// More of a resource, of stamina or of the stages' energy: from packs that the player holds, or buys and opens at once.
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/world/WorldController.h"
#include "engine/base/convert.h"
#include "records/core/notices.h"
#include "records/items/notices.h"
#include "records/marches/notices.h"
#include "records/payment/StoreState.h"
#include "storeKit.h"
#include "view/payment/paymentWindows.h"

// Lists the packs for one resource and lets the player open those he holds or buy more.
// ResourceItemsWindow does the shared work, and its subclasses add the tabs for resources and
// stamina or the plain window for energy. Their init calls start before showResource: the first
// stores needs and callbacks and makes the list, the second sets m_resource and fills that list
// through listedItems. The needs decide how many packs are proposed, and the callbacks tell the
// caller that an item has been used or that the window is leaving.
class ResourceItemsWindow : public ItemListWindow {
public:
    void use(int itemId) override;
    void buy(int itemId) override;
    void onExit() override {
        ItemListWindow::onExit();
        if (auto exit = m_callbacks.exit) exit();
    }

protected:
    void start(ResourcePrices needs, ResourceCallbacks callbacks);
    void showResource(int resource);
    std::vector<int> listedItems() override;
    // Lets a subclass narrow the list beyond the checks that listedItems makes.
    virtual bool isListed(const ToolInfo&) const { return true; }
    // The resource now shown; it selects the packs, the need and the offers. showResource sets it
    // before it refreshes anything.
    int m_resource = 0;
    CCSafeObject<Node> m_adNode;

private:
    int packsToCoverNeed(const ToolInfo& pack) const;
    ResourcePrices m_needs;
    ResourceCallbacks m_callbacks;
};

void ResourceItemsWindow::start(ResourcePrices needs, ResourceCallbacks callbacks) {
    m_needs = std::move(needs);
    m_callbacks = std::move(callbacks);
    makeList();
    // The notice does not say which item was used, so done can run several times while the window
    // is open and also for uses begun elsewhere.
    m_observers.on(notice::toolUseEnded, [this] {
        // Called through a copy, which stays valid even if the callback leads to the window's own
        // being replaced or destroyed.
        if (auto done = m_callbacks.done) done();
    });
}

void ResourceItemsWindow::showResource(int resource) {
    constexpr int kResourceOffers = 2;
    m_resource = resource;
    m_adNode->removeAllChildren();
    Node* offers = makeOfferStrip(kResourceOffers, resource);
    if (offers) m_adNode->addChild(offers);
    // Without offers the list takes over their space: for a strip at 600 with a height of 120 it
    // is placed at 720 instead of 600.
    placeList(m_adNode->getPositionY() + (offers ? 0 : m_adNode->getContentSize().height));
    // Refreshed before the scroll, so that the jump to the first row applies to the new resource's
    // packs. The call is virtual and brings the subclass's amounts up to date as well.
    refreshItems();
    m_list.scrollTo(0, false);
}

std::vector<int> ResourceItemsWindow::listedItems() {
    std::vector<int> ids;
    for (int id : tools().typeMap[ToolInfo::kResource]) {
        const ToolInfo& item = toolOf(id);
        // A pack with a price is listed from its city level on, whether or not one is held. A pack
        // without a price cannot be bought and is listed only while the player holds some.
        const bool isOffered = item.price > 0 ? buildings().getMainCityLv() >= item.lv : item.getCNT() > 0;
        if (item.type2 == m_resource && isOffered && isListed(item)) ids.push_back(id);
    }
    return ids;
}

int ResourceItemsWindow::packsToCoverNeed(const ToolInfo& pack) const {
    const auto need = m_needs.find(m_resource);
    const long long each = toLong(pack.para);
    // Without a need for this resource one pack is proposed. The same answer for packs worth 0 or
    // less keeps the division below from failing.
    if (need == m_needs.end() || each <= 0) return 1;
    // Rounds up: 2,500 wanted from packs of 1,000 gives (2,500 + 999) / 1,000 = 3. If nothing is
    // wanted the division gives 0, which is raised to 1.
    return int(std::max(1LL, (CCCommonUtils::getNeedCountByTypeAndCurrNum(m_resource, need->second) + each - 1) / each));
}

void ResourceItemsWindow::use(int itemId) {
    const ToolInfo& pack = toolOf(itemId);
    // With fewer than two there is no amount to ask for, so the use is sent at once; otherwise the
    // amount window opens with the number that covers the need.
    if (pack.getCNT() < 2) waitFor(sendItemUse(itemId, 1));
    else if (tools().mayBuyAndUse(itemId)) openToolNumSelect(itemId, packsToCoverNeed(pack));
}

void ResourceItemsWindow::buy(int itemId) {
    Purchase purchase = Purchase::ofItem(itemId);
    purchase.description = lang("102371");
    purchase.proposed = packsToCoverNeed(toolOf(itemId));
    // Captures the item id and not the window, so the function does not depend on this window
    // staying open.
    purchase.buy = [itemId](int count) -> CommandBase* {
        // Null when the purchase is not allowed now; the confirmation then stays open without
        // waiting for an answer.
        CommandBase* request = tools().mayBuyAndUse(itemId) ? sendItemPurchase(itemId, count, "UseResToolView") : nullptr;
        // The packs are opened after the purchase has succeeded, and their number is read at that
        // moment, when the bag has been updated.
        return request ? request->then(holding(itemId, [](int id) { sendItemUse(id, toolOf(id).getCNT()); })) : nullptr;
    };
    confirmPurchase(std::move(purchase));
}

// --- resources and stamina

class UseResToolView : public ResourceItemsWindow {
public:
    static UseResToolView* create(int resource, ResourcePrices needs, ResourceCallbacks callbacks) {
        return make<UseResToolView>(resource, std::move(needs), std::move(callbacks));
    }
    using PopupBaseView::init;
    bool init(int resource, ResourcePrices needs, ResourceCallbacks callbacks);
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override {
        setTitleName(lang("104904"));
        refreshItems();
    }

private:
    BIND_ALL(m_infoList, m_adNode, m_itemIcon, m_tabNode, m_woodNode, m_foodNode, m_ironNode, m_stoneNode, m_woodBtn, m_foodBtn, m_ironBtn,
             m_stoneBtn, m_woodLabel, m_foodLabel, m_ironLabel, m_stoneLabel);
    // What belongs to one tab. The pointers are not owned; the window's members below keep the
    // nodes alive.
    struct Stock {
        int resource;
        Node* holder;
        ControlButton* button;
        CCLabelVQ* amount;
    };
    void arrangeTabs(int resource);
    void updateResInfo();
    // Applies to packs the player holds as well: one that is not marked for the shop does not
    // appear here.
    bool isListed(const ToolInfo& item) const override { return item.showInShop; }
    void refreshItems() override {
        ResourceItemsWindow::refreshItems();
        updateResInfo();
    }

    // In the order of the tabs: a tab's index is also the index here.
    std::vector<Stock> m_stocks;
    Tabs m_tabs;
    CCSafeObject<Node> m_tabNode, m_woodNode, m_foodNode, m_ironNode, m_stoneNode;
    CCSafeObject<Sprite> m_itemIcon;
    CCSafeObject<ControlButton> m_woodBtn, m_foodBtn, m_ironBtn, m_stoneBtn;
    CCSafeObject<CCLabelVQ> m_woodLabel, m_foodLabel, m_ironLabel, m_stoneLabel;
};

bool UseResToolView::init(int resource, ResourcePrices needs, ResourceCallbacks callbacks) {
    if (!load("UseResToolView", {itemIcons()})) return false;
    start(std::move(needs), std::move(callbacks));
    // Has to come before the choice of a tab, which looks the resource up in m_stocks, and after
    // start, since showing a resource needs the list.
    arrangeTabs(resource);
    m_observers.on({notice::resourcesChanged, notice::staminaChanged}, [this] { updateResInfo(); });
    const auto open = std::ranges::find(m_stocks, resource, &Stock::resource);
    // A resource without a tab, such as iron below its city level, opens the first one.
    m_tabs.select(open == m_stocks.end() ? 0 : int(open - m_stocks.begin()));
    return true;
}

void UseResToolView::arrangeTabs(int resource) {
    constexpr float kGap = 6;
    const int level = buildings().getMainCityLv();
    if (resource == kStaminaResource) {
        // Stamina stands alone and borrows the wood tab's nodes, with its own picture put in place
        // of the icon.
        m_stocks = {{kStaminaResource, m_woodNode, m_woodBtn, m_woodLabel}};
        m_itemIcon->setSpriteFrame(CCLoadSprite::loadResource("Ui_tili.png"));
        CCCommonUtils::setSpriteMaxSize(m_itemIcon, 40, true);
    } else {
        m_stocks = {{Reward::kWood, m_woodNode, m_woodBtn, m_woodLabel}, {Reward::kFood, m_foodNode, m_foodBtn, m_foodLabel}};
        if (level >= buildings().getIronOpenLv()) m_stocks.push_back({Reward::kIron, m_ironNode, m_ironBtn, m_ironLabel});
        if (level >= buildings().getStoneOpenLv()) m_stocks.push_back({Reward::kStone, m_stoneNode, m_stoneBtn, m_stoneLabel});
    }
    // Wood is missing here because its holder is used in both cases. The loop below shows the
    // others again if they have a tab.
    for (Node* holder : {m_foodNode.get(), m_ironNode.get(), m_stoneNode.get()}) holder->setVisible(false);
    // A width of 594 with four tabs gives a step of 600 / 4 = 150: buttons 144 wide, holders at
    // 72, 222, 372 and 522, and the last button ending at 594. The gap is added to the width
    // because none follows the last tab.
    const float step = (m_tabNode->getContentSize().width + kGap) / float(m_stocks.size());
    std::vector<ControlButton*> buttons;
    for (const Stock& stock : m_stocks) {
        stock.holder->setVisible(true);
        // The number of buttons gathered so far is this tab's index, so the position has to be set
        // before the button is added.
        stock.holder->setPositionX(step * float(buttons.size()) + (step - kGap) / 2);
        stock.button->setPreferredSize({step - kGap, stock.button->getPreferredSize().height});
        buttons.push_back(stock.button);
    }
    m_tabs.use(buttons, [this](int tab) { showResource(m_stocks[tab].resource); });
}

void UseResToolView::updateResInfo() {
    // Stamina is written against its maximum, as in 80/120; the other stocks have no limit to show
    // and are shortened.
    for (const Stock& stock : m_stocks)
        stock.amount->setString(stock.resource == kStaminaResource
                                    ? fmt::format("{}/{}", world().stamina.points, data().worldConfig.maxStamina)
                                    : written::brief(CCCommonUtils::getCurResourceByType(stock.resource)));
}

// --- energy

class UseStrengthToolView : public ResourceItemsWindow {
public:
    static UseStrengthToolView* create(int needed, ResourceCallbacks callbacks) {
        return make<UseStrengthToolView>(needed, std::move(callbacks));
    }
    using PopupBaseView::init;
    bool init(int needed, ResourceCallbacks callbacks) {
        if (!load("UseStrengthToolView", {itemIcons()})) return false;
        start({{kEnergyResource, needed}}, std::move(callbacks));
        // There are no tabs here to trigger this, so the single resource is shown directly, after
        // start has made the list.
        showResource(kEnergyResource);
        return true;
    }

private:
    BIND_ALL(m_infoList, m_adNode, m_goldNum, onPopupReturnClick);
    void onPopupReturnClick() { closeSelf(); }
    // The gold is written along with the list, so a purchase that refreshes the rows also corrects
    // the amount shown.
    void refreshItems() override {
        ResourceItemsWindow::refreshItems();
        m_goldNum->setString(written::count(player().gold));
    }

    CCSafeObject<CCLabelVQ> m_goldNum;
};

PopupBaseView* openResourceItems(int resource, ResourcePrices needs, ResourceCallbacks callbacks) {
    return asPanel(UseResToolView::create(resource, std::move(needs), std::move(callbacks)));
}

PopupBaseView* openEnergyItems(ResourceCallbacks callbacks, int needed) {
    return asDialog(UseStrengthToolView::create(needed, std::move(callbacks)));
}
