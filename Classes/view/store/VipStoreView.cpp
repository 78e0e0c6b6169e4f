/*
 * Leads a player into the VIP store and sells its daily goods there. Entry depends on the VIP
 * level, on whether VIP is active and on whether the store has been opened; whoever does not pass
 * gets a preview or a question instead. The store window draws the goods already on hand, asks the
 * server for fresh ones and draws again when a notice reports a change. The preview lists the
 * items of a store level, and its button either sends the request to upgrade or leads to items
 * that give VIP points. Both windows read the shared player and store records and keep no copy of
 * the points or the store level.
 */
#include "VipStoreView.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "controller/store/VipStoreController.h"
#include "engine/base/convert.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/store/VipUtil.h"
#include "records/store/notices.h"
#include "storeKit.h"

// The preview's texts and its button both rely on this one test, so what the button says and what
// it does agree. Having exactly the needed points is enough.
static bool hasPointsForNextStep() { return player().vipActivePoint >= player().vipUpgradePoint; }

class VipStoreViewCell : public LayoutCell<VipStoreViewCell> {
public:
    bool init() override { return load("VipStoreCell"); }
    void setData(const VipItem& goods);

private:
    BIND_ALL(m_picBG1, m_lock1, m_countLabel1, m_nameLabel1, m_hotpriceLabel1, m_hotLineSpr1, m_BuyBtn1, m_costNode1, m_priceLabel1,
             onClickBuyBtn1);
    void onClickBuyBtn1();
    VipItem m_goods;
    CCSafeObject<Node> m_picBG1, m_lock1, m_hotLineSpr1, m_costNode1;
    CCSafeObject<CCLabelVQ> m_countLabel1, m_nameLabel1, m_hotpriceLabel1, m_priceLabel1;
    CCSafeObject<ControlButton> m_BuyBtn1;
};

void VipStoreViewCell::setData(const VipItem& goods) {
    // The goods are stored in the cell within this call, because the buy button needs them long
    // after the caller's reference may have gone.
    const int left = vipStore().leftToday(m_goods = goods);
    const bool isLocked = goods.isGray != 0;
    setName("goods" + goods.id);
    ItemCell::in(m_picBG1, Reward::item(goods.itemId, 0), 108, {.tip = false, .gray = isLocked});
    showDetailsOnHold(m_picBG1, goods.itemId);
    m_nameLabel1->setString(toolOf(goods.itemId).getName());
    m_lock1->setVisible(isLocked);
    m_countLabel1->setString(CC_ITOA(left));
    m_countLabel1->setColor(left > 0 ? palette::green : palette::red);
    strikeThrough(m_hotpriceLabel1, m_hotLineSpr1, goods.hot_price);
    showCurrency(m_costNode1, goods.currency, 34);
    CCCommonUtils::setAllSpriteGray(m_costNode1, isLocked);
    m_priceLabel1->setString(written::count(goods.price));
    // Two things block buying: nothing left for today and a locked offer. A count of 0 also turns
    // red above, while a locked offer is shown grey with its lock.
    m_BuyBtn1->setEnabled(left > 0 && !isLocked);
}

// The confirmation is built from the cell's stored goods. The id is copied as a number into the
// buy function, so the purchase still means this offer if the cell is filled with another
// meanwhile. The number handed to that function is ignored: one confirmation buys the offer once.
void VipStoreViewCell::onClickBuyBtn1() {
    const Reward item = Reward::item(m_goods.itemId, m_goods.count);
    confirmPurchase({.goods = item,
                     .title = rewardName(item),
                     .description = rewardDescription(item),
                     .unitPrice = m_goods.price,
                     .costType = m_goods.currency,
                     .from = m_picBG1,
                     .buy = [id = toInt(m_goods.id)](int) { return vipStore().itemBuy(id); }});
}

class VipStoreView : public PopupBaseView {
public:
    static VipStoreView* create() { return make<VipStoreView>(); }
    bool init() override {
        if (!load("VipStoreView", {itemIcons(), equipIcons()})) return false;
        m_vipGradeLab->setBMFontFilePath("Pve_Fnt_Vip.fnt");
        m_list.make(m_infoList, {308, 176}, nullptr, {.columns = 2, .empty = "80170011"});
        m_observers.on(notice::vipStoreChanged, [this] { refreshView(); });
        // What is left is counted by the day, so a new day calls for fresh data and not just
        // another drawing.
        m_observers.on(notice::dayTurned, [this] { fetch(); });
        return true;
    }
    HudMode hudMode() const override { return HudMode::store; }
    void onShown() override {
        setTitleName(lang("170204"));
        // Drawn first from what is known, so the window is not blank while the server's answer is
        // awaited.
        refreshView();
        fetch();
    }

private:
    BIND_ALL(m_infoList, m_vipLab1, m_vipPointLab, m_vipGradeLab, m_vipPointsInNeed, m_refreshTime, onUpBtnClick,
             onTipBtnClick);
    void fetch() { (new VipStoreCommand("getpanelInfo"))->fills(m_list)->sendAndRelease(); }
    void refreshView();
    void onUpBtnClick() {
        // Null means that the store is at its highest level and there is nothing to preview.
        if (!openVipStorePreview(VipStorePreview::upgrade)) toast("170242");
    }
    void onTipBtnClick() {
        openDialog(TipsVipView::create(lang("103030"), lang("170239") + "\n\n" + lang("170240") + "\n\n" + lang("170241")));
    }

    CCSafeObject<Node> m_infoList;
    CCSafeObject<Label> m_vipLab1, m_vipPointLab, m_vipGradeLab, m_vipPointsInNeed, m_refreshTime;
    ListOf<VipStoreViewCell> m_list;
    Countdown m_reset{this};
    Observers m_observers{this};
};

void VipStoreView::refreshView() {
    m_vipLab1->setString(lang("170200", ""));
    m_vipPointLab->setString(written::count(player().vipActivePoint));
    m_vipGradeLab->setString(CC_ITOA(vipStore().storeLevel));
    // With the store at the player's highest possible level no further step exists, so a fixed
    // text replaces the number of points.
    m_vipPointsInNeed->setString(vipStore().storeLevel < player().vipMaxLevel ? written::count(player().vipUpgradePoint)
                                                                              : lang("80170012"));
    m_list.show(vipStore().goods);
    // Each refresh starts the countdown anew toward the next daily reset. When it runs out, the
    // refresh works out the following reset, so the clock carries on into the next day.
    m_reset.start([this](int left) { m_refreshTime->setString(lang("170238", written::countdown(left))); },
                  data().changeTime(nextDailyReset()),
                  [this] { refreshView(); });
}

// --- the preview

class VipstoreUpShowView : public PopupBaseView {
public:
    static VipstoreUpShowView* create(VipStorePreview mode) { return make<VipstoreUpShowView>(mode); }
    using PopupBaseView::init;
    bool init(VipStorePreview mode);

private:
    // The window uses two layouts, and the middle text is bound only for the upgrade one. This
    // runs while the layout loads and reads the mode, which must therefore be set by then.
    void bindLayout(const Layout& layout) override {
        using W = VipstoreUpShowView;
        static constexpr Binding<W> table[] = {SAME_NAMES(W, m_bgNode, m_infoNode, m_newItemTxt, m_buttonVipstore, onButtonVipstore)};
        static constexpr Binding<W> ofUpgrade[] = {SAME_NAMES(W, m_midTxt)};
        layout.bind(*this, table);
        if (m_mode == VipStorePreview::upgrade) layout.bind(*this, ofUpgrade);
    }
    void initCtrlData();
    void onButtonVipstore();

    VipStorePreview m_mode{};
    CCSafeObject<Node> m_bgNode, m_infoNode;
    CCSafeObject<CCLabelVQ> m_midTxt, m_newItemTxt;
    CCSafeObject<ControlButton> m_buttonVipstore;
};

bool VipstoreUpShowView::init(VipStorePreview mode) {
    // Has to come before load, since bindLayout picks its names by the mode.
    m_mode = mode;
    const bool upgrades = mode == VipStorePreview::upgrade;
    // No window is made when there is no higher level to show; openVipStorePreview then returns
    // null.
    if (upgrades && vipStore().storeLevel >= player().vipMaxLevel) return false;
    if (!load(upgrades ? "VipstoreUpShowView" : "VipstoreLockShowView", {itemIcons()})) return false;
    initCtrlData();
    Rewards items;
    // The row's id is made by appending the store level: level 2 reads "8700102". Its item field
    // holds ids separated by bars, and each becomes one entry in the grid.
    for (const std::string& id :
         CCCommonUtils::splitString(CCCommonUtils::getPropById("870010" + CC_ITOA(vipStore().storeLevel), "item"), "|"))
        items.push_back(Reward::item(toInt(id), 0));
    RewardGrid::in(m_infoNode, items, {.size = 108, .gap = 20, .centred = true, .item = {.named = true}});
    closeOutside(m_bgNode);
    return true;
}

void VipstoreUpShowView::initCtrlData() {
    const std::string points = written::count(player().vipUpgradePoint);
    // This title stands unless a case replaces it, so in the locked and upgrade modes it is what a
    // player without enough points sees.
    std::string button = lang("170218"), body;
    switch (m_mode) {
        case VipStorePreview::belowTopLevel:
            button = lang("170220");
            body = lang("170219", points);
            break;
        case VipStorePreview::locked:
            if (hasPointsForNextStep()) button = lang("170206");
            body = lang("170221", points) + "\n" + lang("170200", written::count(player().vipActivePoint));
            break;
        case VipStorePreview::upgrade:
            if (hasPointsForNextStep()) button = lang("170216", points);
            body = lang("170232");
            // The middle text is touched in this case alone, as the other layout does not bind it.
            // The level named is the one to be reached: a store at level 2 announces 3.
            m_midTxt->setString(lang(hasPointsForNextStep() ? "170229" : "170230", points, vipStore().storeLevel + 1));
    }
    m_newItemTxt->setString(body);
    CCCommonUtils::setButtonTitle(m_buttonVipstore, button);
}

void VipstoreUpShowView::onButtonVipstore() {
    closeSelf();
    // Below the top VIP level the points do not matter, and without enough of them an upgrade is
    // not possible; either way the player is sent to the items for VIP.
    if (m_mode == VipStorePreview::belowTopLevel || !hasPointsForNextStep()) return void(openUseTool("use.vip"));
    // Captures nothing from the preview, which has been closed before the answer arrives. Store
    // level 1 means the store has just been opened, so it is shown; a raise from 1 to 2 opens no
    // second window.
    auto enterWhenNew = [](const Dictionary&) {
        if (vipStore().storeLevel == 1) openPanel(VipStoreView::create());
    };
    (new VipStoreCommand("upgradeVipStore"))->withSpinner()->then(enterWhenNew)->sendAndRelease();
}

PopupBaseView* openVipStore() { return asPanel(VipStoreView::create()); }

PopupBaseView* openVipStorePreview(VipStorePreview mode) {
    auto* preview = VipstoreUpShowView::create(mode);
    // Null is passed on without being made into a dialog, so callers can tell that no preview was
    // opened.
    return preview ? asDialog(preview) : nullptr;
}

// The tests run from the most basic condition up, and the first one not met decides what opens. A
// top-level player whose VIP has run out is asked about activating it even if the store was opened
// before.
void enterVipStore() {
    if (VipUtil::ownLevel() < VipUtil::kTopLevel) openVipStorePreview(VipStorePreview::belowTopLevel);
    else if (!VipUtil::isActive())
        YesNoDialog::open({.text = lang("170223"), .ok = lang("170224"), .yes = CallFunc::create([] { openUseTool("use.vip.activity"); })});
    else if (player().vipStoreOpen) openVipStore();
    else openVipStorePreview(VipStorePreview::locked);
}
