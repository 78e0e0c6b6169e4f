// The item store: the mall, where gold buys items, and the bag.
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "StoreBagView.h"
#include "commands/items/ItemCommands.h"
#include "controller/city/FunBuildController.h"
#include "records/core/notices.h"
#include "records/items/notices.h"
#include "records/store/notices.h"
#include "view/stages/defence.h"

// Shows the goods on sale and the player's bag as two tabs of one window. StoreView creates both
// pages once and hangs the chosen one into its place. The mall page requests the hot goods when it
// enters the screen, filters the ids of the chosen category and fills its cells with them. A
// cell's buy button turns its item into a Purchase and passes it to confirmPurchase; the bag's tab
// button is handed down from the window to the cells because the bought goods fly there.
class StoreMallCell : public LayoutCell<StoreMallCell> {
public:
    bool init() override { return load("StoreMallCell"); }
    void setData(int itemId, Node* bagTab) {
        m_itemId = itemId;
        m_bagTab = bagTab;
        setName("item" + std::to_string(itemId));
        ItemCell::in(m_picBG1, Reward::item(itemId, 0), 112, {.tip = false});
        showDetailsOnHold(m_picBG1, itemId);
        m_nameLabel1->setString(toolOf(itemId).getName());
        m_priceLabel1->setString(written::count(int(toolOf(itemId).price)));
    }

private:
    BIND_ALL(m_picBG1, m_nameLabel1, m_priceLabel1, onClickBuyBtn1);
    void onClickBuyBtn1() {
        Purchase purchase = Purchase::ofItem(m_itemId);
        purchase.from = m_picBG1;
        purchase.target = m_bagTab;
        // The id is copied into the function, so the request keeps its item even if the cell is
        // given another one meanwhile.
        purchase.buy = [id = m_itemId](int count) { return tools().buyInStore(id, count); };
        confirmPurchase(std::move(purchase));
    }
    int m_itemId = 0;
    // Not owned: the button belongs to StoreView, whose window contains the cell.
    Node* m_bagTab = nullptr;
    CCSafeObject<Node> m_picBG1;
    CCSafeObject<CCLabelVQ> m_nameLabel1, m_priceLabel1;
};

class StoreMallView : public Node, public LayoutView {
public:
    static StoreMallView* create(int category, Node* bagTab) { return make<StoreMallView>(category, bagTab); }
    using Node::init;
    bool init(int category, Node* bagTab) {
        if (!load("StoreMallView")) return false;
        m_bagTab = bagTab;
        m_list.make(m_infoList, {308, 160}, nullptr, {.columns = 2, .empty = "80170011"});
        m_tabs.use({m_hotBtn, m_warBtn, m_buffBtn, m_resBtn, m_othBtn}, [this](int) { refreshView(false); });
        // Categories outside 1 to 4 open the hot goods: 3 stays 3, while 7 or -1 becomes 0.
        m_tabs.select(category >= 1 && category <= 4 ? category : 0);
        // Keeps the place, because the answer may arrive while the player is already scrolling.
        m_observers.on(notice::hotGoodsCame, [this] { refreshView(true); });
        m_observers.on(notice::dayTurned, [this] { fetch(); });
        return true;
    }
    // Also runs when the player comes back from the bag, since the page is taken out of the window
    // and added again.
    void onEnter() override {
        Node::onEnter();
        fetch();
    }

    // Searches the categories in the order of the tabs and stops at the first that offers the
    // item. An item that is in none of them leaves tab and list as they are.
    void showItem(int item) {
        for (int category = 0; category < int(std::size(kCategories)); ++category) {
            const std::vector<int> ids = goodsOf(category);
            const auto place = std::ranges::find(ids, item);
            if (place == ids.end()) continue;
            // The tab comes first, so that the list holds this category when it scrolls. The row
            // is the position in the filtered ids: item 13 in 11, 12, 13 is row 2.
            m_tabs.select(category);
            return m_list.scrollTo(int(place - ids.begin()), false);
        }
    }

private:
    using T = ToolController;
    // The index is that of the tab, so the order has to match the buttons given to m_tabs in init.
    static constexpr T::Ids T::* kCategories[] = {
        &T::mallHotList, &T::mallPage1List, &T::mallPage2List, &T::mallPage3List, &T::mallOtherList};
    BIND_ALL(m_infoList, m_hotBtn, m_warBtn, m_buffBtn, m_resBtn, m_othBtn);
    void fetch() { (new ToolHotGetCommand)->sendAndRelease(); }
    static std::vector<int> goodsOf(int category) {
        std::vector<int> ids;
        // An item of level 10 appears once the main city has reached level 10. Items without a
        // price are left out even if they are marked for the shop.
        std::ranges::copy_if(tools().*kCategories[category], std::back_inserter(ids), [](int id) {
            return toolOf(id).showInShop && toolOf(id).price > 0 && toolOf(id).lv <= buildings().getMainCityLv();
        });
        return ids;
    }
    void refreshView(bool keepPlace) {
        const std::vector<int> ids = goodsOf(m_tabs.selected());
        // The ids are copied into the function, which the list may call after this vector has
        // gone. The count and the rows thus come from the same filtering.
        m_list.show(int(ids.size()), [this, ids](StoreMallCell* cell, int index) { cell->setData(ids[index], m_bagTab); }, keepPlace);
    }
    Node* m_bagTab = nullptr;
    CCSafeObject<Node> m_infoList;
    CCSafeObject<ControlButton> m_hotBtn, m_warBtn, m_buffBtn, m_resBtn, m_othBtn;
    Tabs m_tabs;
    ListOf<StoreMallCell> m_list;
    Observers m_observers{this};
};

class StoreView : public PopupBaseView {
public:
    static StoreView* create(StoreTab tab, int category) { return make<StoreView>(tab, category); }
    using PopupBaseView::init;
    bool init(StoreTab tab, int category) {
        if (!load("StoreView", {itemIcons()})) return false;
        // Cleared before the bag page is created, so that no choice from an earlier opening
        // reaches it.
        tools().bagSelectedItemId = 0;
        m_bag = StoreBagView::create();
        m_mall = StoreMallView::create(category, m_bagBtn);
        // Both pages have to exist by now, because choosing a tab runs updateInfo, which handles
        // the two of them.
        m_tabs.use({m_storeBtn, m_bagBtn}, [this](int chosen) { updateInfo(StoreTab(chosen)); });
        // With byBag the comparison itself is the tab's index: an empty bag gives 0, the mall, and
        // a filled one gives 1, the bag.
        m_tabs.select(tab == StoreTab::byBag ? tools().getTotalCountInBag() > 0 : int(tab));
        Badge::on(m_bagBtn, [] { return int(tools().newGoodsList.size()); }, {notice::newTools});
        m_observers.on(notice::supplyChestsLeft, [this](Integer* item) {
            // A page has a parent just while its tab is chosen, so the notice moves the player
            // only away from the bag.
            if (!m_bag->getParent()) return;
            // The mall is set to the item while it is still off the screen. The fetch on its entry
            // then refreshes the list with the place kept.
            if (item) m_mall->showItem(item->getValue());
            m_tabs.select(int(StoreTab::mall));
        });
        return true;
    }
    void onEnter() override {
        PopupBaseView::onEnter();
        // Paired with the call in onExit; without that one the defence would stay paused after the
        // store has gone.
        pauseDefence(true);
    }
    void onExit() override {
        pauseDefence(false);
        PopupBaseView::onExit();
    }
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override { setTitleName(lang("102160")); }
    void onNewLogin() override { postNotification(notice::toolUseEnded); }
    Node* getGuideNode(const std::string& name) { return m_bag->getParent() ? m_bag->getGuideNode(name) : nullptr; }

private:
    BIND_ALL(m_storeBtn, m_bagBtn, m_mallNode, m_bagNode);
    // The other page leaves the screen and keeps its place in its list.
    void updateInfo(StoreTab tab) {
        // Both are taken out first, since a node may have only one parent when it is added. m_mall
        // and m_bag hold the references that keep a removed page alive, and without cleanup its
        // actions and timers are kept too.
        for (Node* page : std::initializer_list<Node*>{m_mall, m_bag}) page->removeFromParentAndCleanup(false);
        if (tab == StoreTab::mall) m_mallNode->addChild(m_mall);
        else m_bagNode->addChild(m_bag);
    }
    CCSafeObject<Node> m_mallNode, m_bagNode;
    CCSafeObject<ControlButton> m_storeBtn, m_bagBtn;
    CCSafeObject<StoreMallView> m_mall;
    CCSafeObject<StoreBagView> m_bag;
    Tabs m_tabs;
    Observers m_observers{this};
};

PopupBaseView* openStore(StoreTab tab, int category) { return asPanel(StoreView::create(tab, category)); }

// A null window or one of another type gives null, as does a store that is showing the mall.
Node* storeGuideNode(PopupBaseView* window, const std::string& name) {
    auto* store = dynamic_cast<StoreView*>(window);
    return store ? store->getGuideNode(name) : nullptr;
}
