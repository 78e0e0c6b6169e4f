// The travelling merchant: his special goods, four offers, and new ones each day or for gold.
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/shorthands.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "commands/items/ItemCommands.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "itemWindows.h"
#include "records/core/notices.h"
#include "records/store/notices.h"
#include "view/store/storeKit.h"

namespace {
constexpr const char *kLastRefreshCost = "merchante.fresh.cost", *kDayOfRefreshQuestion = "merchante.fresh.key";
constexpr const char* merchantTips[] = {"104934", "104935", "104936", "104937", "104938", "104945", "104946", "104947"};
constexpr int kFirstLaterTip = 5;

Reward lotOf(const MerchantToolInfo& goods) {
    if (goods.itemId <= Purchase::kStorePoints) return {goods.itemId, 0, (long long)goods.itemNum};
    return {goods.type == MerchantToolInfo::kEquipment ? Reward::kEquip : Reward::kGoods, goods.itemId, (long long)goods.itemNum};
}

std::string describeLot(const Reward& lot) {
    constexpr const char* resources[] = {"170041", "170043", "170044", "170042"};
    return lot.type >= Reward::kWood && lot.type <= Reward::kFood ? lang(resources[lot.type], written::count(lot.count))
                                                                  : rewardDescription(lot);
}

// What it would cost elsewhere; 0: there is nothing to compare.
long long referencePriceOf(const MerchantToolInfo& goods) {
    const bool isForGold = goods.priceType == Purchase::kGold;
    if (!isForGold && goods.priceType <= Purchase::kStorePoints) return 0;  // a resource
    if (goods.priceHot > 0) return goods.priceHot;
    return isForGold ? (long long)(toolOf(goods.itemId).priceHot * goods.itemNum) : 0;
}

bool isFeatured(const MerchantToolInfo& goods) {
    const MerchantToolInfo& best = tools().merchantBestItem;
    return best.itemId != 0 && goods.itemId == best.itemId && goods.itemNum == best.itemNum && goods.color == best.color;
}
}

class MerchantCell : public Node, public LayoutView {
public:
    static MerchantCell* create(int index, Node* bagButton) { return make<MerchantCell>(index, bagButton); }
    using Node::init;
    bool init(int index, Node* bagButton) {
        if (!load("MerchantNewCell")) return false;
        setName("goods" + std::to_string(index));
        m_index = index;
        m_bagButton = bagButton;
        m_glow->runAction(RepeatForever::create(RotateBy::create(4.5f, 360)));
        return true;
    }
    void setData();
    void playAnimation(float delay);  // it turns over, and shows what its place holds now
    bool isTurning() const { return m_turning; }

private:
    BIND_ALL(m_glow, m_PurEff_box, m_picNode1, m_nameLabel1, m_hotNode, m_hotpriceLabel1, m_hotLineSpr1, m_costNode1, m_priceLabel1,
             m_superNode, m_lblSuper, onClickBuyBtn1);
    const MerchantToolInfo* goods() const {
        return m_index < int(tools().merchantItems.size()) ? &tools().merchantItems[m_index] : nullptr;
    }
    void onClickBuyBtn1();

    int m_index = 0;
    bool m_turning = false;
    Node* m_bagButton = nullptr;
    CCSafeObject<Node> m_glow, m_PurEff_box, m_picNode1, m_hotNode, m_hotLineSpr1, m_costNode1, m_superNode;
    CCSafeObject<CCLabelVQ> m_nameLabel1, m_hotpriceLabel1, m_priceLabel1, m_lblSuper;
};

void MerchantCell::setData() {
    const MerchantToolInfo* offer = goods();
    setVisible(offer);
    if (!offer) return;
    const Reward lot = lotOf(*offer);
    const bool featured = isFeatured(*offer), isRare = !featured && offer->color != 1 && offer->color != 2;
    ItemCell::in(m_picNode1, lot, 100, {.description = describeLot(lot)});
    m_nameLabel1->setString(rewardName(lot));
    m_priceLabel1->setString(written::count(offer->price));
    showCurrency(m_costNode1, offer->priceType, 36);
    m_costNode1->setVisible(offer->priceType != Purchase::kGold || referencePriceOf(*offer) > 0);
    m_hotNode->setVisible(referencePriceOf(*offer) > 0);
    m_priceLabel1->setPositionX(m_hotNode->isVisible() ? 92 : 128);  // the old price stands beside it
    strikeThrough(m_hotpriceLabel1, m_hotLineSpr1, referencePriceOf(*offer));
    m_glow->setColor(featured ? Color3B{255, 138, 0} : isRare ? Color3B{220, 120, 255} : palette::amber);
    m_PurEff_box->setVisible(isRare);
    m_superNode->setVisible(offer->percent > 0 || featured || isRare);
    m_lblSuper->setString(offer->percent > 0 ? fmt::format("-{}%", offer->percent) : lang("104933"));
}

void MerchantCell::playAnimation(float delay) {
    m_turning = true;
    stopAllActions();
    runAction(Sequence::create(DelayTime::create(delay),
                               CallAction::create([this] { play("1", [this] { m_turning = false; }); }),
                               DelayTime::create(0.5f),
                               CallAction::create([this] { setData(); })));
}

void MerchantCell::onClickBuyBtn1() {
    if (!goods() || m_turning) return;
    const MerchantToolInfo offer = *goods();
    const Reward lot = lotOf(offer);
    auto buy = [offer, index = m_index](int) {
        tools().merchantBuyIndex = index + 1;
        return tools().buyMerchantTool(std::to_string(offer.itemId), int(offer.itemNum), offer.price, offer.priceType, nullptr);
    };
    // The dialog may be closed before the answer; the goods change all the same.
    auto turn = live([this] { playAnimation(0); });
    confirmPurchase({.goods = lot,
                     .title = rewardName(lot),
                     .description = describeLot(lot),
                     .unitPrice = offer.price,
                     .costType = offer.priceType,
                     .from = m_picNode1,
                     .target = m_bagButton,
                     .shrinksInPlace = true,
                     .buy = [buy, turn](int count) -> CommandBase* {
                         CommandBase* request = buy(count);
                         return request ? request->then([turn](const Dictionary&) { turn(); }) : nullptr;
                     }});
}

// --- the window

class MerchantView : public PopupBaseView {
public:
    static MerchantView* create() { return make<MerchantView>(); }
    bool init() override;
    HudMode hudMode() const override { return HudMode::merchant; }
    void onShown() override;
    // The answer to a purchase or a refresh may have been lost.
    void onNewLogin() override {
        m_dayEnd = 0;
        onShown();
    }

private:
    BIND_ALL(m_infoList, m_itemNode1, m_itemPicNode1, m_describTxet, m_priceIcon, m_priceNum, m_priceLable, m_price9Sprite, m_tipLabel,
             m_timeNode, m_timeLeftText, m_btnOpen, m_btnRefresh, m_lblRefresh, m_lblTitleRefresh, m_sprRefresh, onRefreshClick, onTipClick,
             onOpenClick, onCloseClick);
    enum class Warning { none, firstOfDay, newPrice, featuredGoods };
    void getHotItems(bool refresh);
    void showOffer(bool turns);
    void showFeatured();
    void showRefreshPrice();
    void setTip(int index);
    void onNewDay();
    Warning refreshWarning() const;
    void onRefreshClick();
    void onOkRefresh(Warning warning);
    void onTipClick() { openDialog(TipsView::create(lang("104952"))); }
    void onOpenClick() { openStore(); }
    void onCloseClick() { closeSelf(); }

    bool m_pending = false;
    double m_dayEnd = 0;  // of the offer on show; 0: none has come yet
    std::vector<MerchantCell*> m_cells;
    CCSafeObject<Node> m_infoList, m_itemNode1, m_itemPicNode1, m_priceIcon, m_price9Sprite, m_timeNode, m_btnOpen, m_sprRefresh;
    CCSafeObject<CCLabelVQ> m_describTxet, m_priceNum, m_priceLable, m_tipLabel, m_timeLeftText, m_lblRefresh, m_lblTitleRefresh;
    CCSafeObject<ControlButton> m_btnRefresh;
    Countdown m_day{this};
    Timer m_nextTip{this};
    Observers m_observers{this};
};

bool MerchantView::init() {
    if (!load("MerchantView", {itemIcons(), equipIcons()})) return false;
    hudRecord().popupPlaces = true;
    for (int index = 0; index < 4; ++index) {
        MerchantCell* cell = m_cells.emplace_back(MerchantCell::create(index, m_btnOpen));
        cell->setPosition(float(index % 2) * cell->getContentSize().width, float(1 - index / 2) * cell->getContentSize().height);
        cell->setVisible(false);
        m_infoList->addChild(cell);
    }
    showRefreshPrice();
    m_observers.on(notice::merchantLeft, [this] { closeSelf(); });
    m_observers.on(notice::dayTurned, [this] { onNewDay(); });
    return true;
}

void MerchantView::onShown() {
    if (m_dayEnd != nextDailyReset()) getHotItems(false);
    m_day.start([this](int left) { m_timeLeftText->setString(written::titled(lang("102164"), written::countdown(left))); },
                data().changeTime(nextDailyReset()));
}

void MerchantView::onNewDay() {
    closeBuyConfirmation();
    tools().merchantBuyIndex = 0;
    settings().setIntegerForKey(kLastRefreshCost, 0);
    onShown();
}

void MerchantView::getHotItems(bool refresh) {
    if (std::exchange(m_pending, true)) return;
    if (refresh) settings().setIntegerForKey(kLastRefreshCost, tools().merchantGoldCost);
    CommandBase* request = refresh ? new ToolMerchantRefreshCommand : new ToolMerchantGetCommand;
    request->busy(m_infoList)
        ->atEnd(this, [this] { m_pending = false; })
        ->then(this, [this, refresh] { showOffer(refresh); })
        ->sendAndRelease();
}

void MerchantView::showOffer(bool turns) {
    m_dayEnd = nextDailyReset();
    showRefreshPrice();
    showFeatured();
    for (float delay = 0; MerchantCell * cell : m_cells) {
        if (turns && cell->isVisible()) {
            cell->playAnimation(delay);
            delay += 0.2f;
        } else cell->setData();
    }
}

void MerchantView::showRefreshPrice() {
    const int cost = tools().merchantGoldCost;
    m_btnRefresh->setTitleForState(cost > 0 ? "" : lang("115062"), ControlState::normal);
    m_lblRefresh->setString(written::count(cost));
    for (Node* part : std::initializer_list<Node*>{m_lblRefresh, m_lblTitleRefresh, m_sprRefresh}) part->setVisible(cost > 0);
}

void MerchantView::showFeatured() {
    const MerchantToolInfo& best = tools().merchantBestItem;
    const bool exists = best.itemId != 0;
    m_itemNode1->setVisible(exists);
    m_timeNode->setVisible(exists);
    m_tipLabel->setVisible(!exists);
    m_nextTip.stop();
    if (!exists) return setTip(randomInt(0, kFirstLaterTip - 1));
    const Reward lot = lotOf(best);
    ItemCell::in(m_itemPicNode1, lot, 100, {.description = describeLot(lot)});
    m_describTxet->setString(rewardName(lot));
    showCurrency(m_priceIcon, best.priceType, 36);
    m_priceNum->setString(written::count(best.price));
    for (Node* part : std::initializer_list<Node*>{m_priceIcon, m_priceNum}) part->setVisible(best.price > 0);
    strikeThrough(m_priceLable, m_price9Sprite, best.price > 0 ? referencePriceOf(best) : 0);
}

void MerchantView::setTip(int index) {
    constexpr int kLaterTips = int(std::size(merchantTips)) - kFirstLaterTip;
    m_tipLabel->setString(lang(merchantTips[index]));
    const int next =
        index < kFirstLaterTip ? randomInt(0, kLaterTips - 1) : (index - kFirstLaterTip + randomInt(1, kLaterTips - 1)) % kLaterTips;
    m_nextTip.once(90, [this, next] { setTip(kFirstLaterTip + next); });
}

MerchantView::Warning MerchantView::refreshWarning() const {
    constexpr int kDearRefresh = 200;
    if (std::ranges::any_of(tools().merchantItems, isFeatured)) return Warning::featuredGoods;
    if (nextDailyReset() - toDouble(settings().getStringForKey(kDayOfRefreshQuestion)) > 0.1) return Warning::firstOfDay;
    const int before = settings().getIntegerForKey(kLastRefreshCost), cost = tools().merchantGoldCost;
    return before == 0 || (cost == kDearRefresh && before != kDearRefresh) ? Warning::newPrice : Warning::none;
}

void MerchantView::onRefreshClick() {
    if (m_pending || std::ranges::any_of(m_cells, &MerchantCell::isTurning)) return;
    if (m_dayEnd == 0) return getHotItems(false);  // the first offer never came
    const Warning warning = refreshWarning();
    const int cost = tools().merchantGoldCost;
    const bool losesFeatured = warning == Warning::featuredGoods;
    if (warning == Warning::none || (cost < 1 && !losesFeatured)) return onOkRefresh(warning);
    CallFunc* yes = CallFunc::create(live([this, warning] { onOkRefresh(warning); }));
    if (cost > 0) YesNoDialog::showButtonAndGold(lang(losesFeatured ? "104951" : "104939"), yes, lang("104932").c_str(), cost);
    else YesNoDialog::showVariableTitle(lang("104951"), yes, lang("103672").c_str());
}

void MerchantView::onOkRefresh(Warning warning) {
    if (CCCommonUtils::isEnoughResourceByType(Purchase::kGold, tools().merchantGoldCost)) getHotItems(true);
    else YesNoDialog::gotoPayTips();
    if (warning == Warning::firstOfDay) settings().setStringForKey(kDayOfRefreshQuestion, fmt::format("{:.0f}", nextDailyReset()));
}

PopupBaseView* openMerchant() { return asPanel(MerchantView::create()); }
