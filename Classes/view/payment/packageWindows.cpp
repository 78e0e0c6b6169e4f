// What a package holds, before and after it is bought.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/written.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
#include "engine/scene/scheduler.h"
#include "offerParts.h"
#include "paymentWindows.h"
#include "records/data.h"
#include "records/payment/notices.h"
#include "view/items/ChestUseView.h"
#include "view/items/itemWindows.h"

class GoldExchangeMoreListView : public PopupBaseView {
public:
    static GoldExchangeMoreListView* create(const GoldExchangeItem& offer) { return make<GoldExchangeMoreListView>(offer); }
    using PopupBaseView::init;
    bool init(const GoldExchangeItem& offer) {
        if (!load("GoldExchangeMoreListView", {itemIcons(), equipIcons()})) return false;
        m_packageId = offer.id;
        showGold(m_goldNumText, offer);
        m_newPriceLabel->setString(priceOf(offer));
        m_oldPriceLabel->setString(oldPriceOf(offer));
        m_oldPriceNode->setVisible(offer.type != "2" && offer.popup_image != "close" && !offer.oldPrice.empty());  // theirs is a bonus
        const bool isOnSale = storeState().onSale(offer.id);
        m_soleOutSpr->setVisible(!isOnSale);
        m_costBtn->setEnabled(isOnSale);
        if (isOnSale) addButtonLight(m_costBtn);
        m_list.make(m_infoList, GoldExchangeMoreListCell::kSize, nullptr, {.plate = m_buildBG});
        std::vector<PackLine> lines = packLinesOf(offer);
        std::ranges::stable_sort(lines, std::greater(), &PackLine::group);  // what is special stands on top
        m_list.show(lines);
        closeOutside(m_buildBG);
        return true;
    }

private:
    BIND_ALL(m_buildBG, m_infoList, m_oldPriceNode, m_soleOutSpr, m_goldNumText, m_oldPriceLabel, m_newPriceLabel, m_costBtn,
             onClickCostBtn);
    void onClickCostBtn() { payments().callPayment(storeState().onSale(m_packageId), "GoldExchangeView"); }
    void onRemoveAnimationPlayBack(bool flag) override {
        PopupBaseView::onRemoveAnimationPlayBack(flag);
        data().supportViewOpened = false;
        postNotification(notice::bannersScrolled);
        postNotification("RechargeACTVCell_scrollview", Bool::create(true));
    }

    CCSafeObject<Node> m_buildBG, m_infoList, m_oldPriceNode, m_soleOutSpr;
    CCSafeObject<CCLabelVQ> m_goldNumText, m_oldPriceLabel, m_newPriceLabel;
    CCSafeObject<ControlButton> m_costBtn;
    ListOf<GoldExchangeMoreListCell> m_list;
    std::string m_packageId;
};

PopupBaseView* openPackageContents(const std::string& packageId) {
    const GoldExchangeItem* offer = storeState().find(packageId);
    return offer ? asDialog(GoldExchangeMoreListView::create(*offer)) : nullptr;
}

class FreeListView : public PopupBaseView {
public:
    static FreeListView* create(const Rewards& rewards, long long gold, std::function<void()> closed) {
        return make<FreeListView>(rewards, gold, std::move(closed));
    }
    using PopupBaseView::init;
    bool init(const Rewards& rewards, long long gold, std::function<void()> closed) {
        if (!load("FreeListView", {itemIcons(), equipIcons(), general(100)})) return false;
        m_closed = std::move(closed);
        m_titleNode->setVisible(gold > 0);
        m_goldNumText->setString(written::count(gold));
        m_list.make(m_infoList, ChestUseViewCell::kSize, nullptr, {.plate = m_touchNode});
        m_list.show(ChestUseViewCell::rowsOf(rewards));
        closeOutside(m_touchNode);
        addFireworks(this, 0.5f, 0.8f);
        return true;
    }

private:
    BIND_ALL(m_infoList, m_touchNode, m_titleNode, m_goldNumText);
    // With the next frame: it may open a window, and all may be closing just now.
    void onRemoveAnimationPlayBack(bool flag) override {
        PopupBaseView::onRemoveAnimationPlayBack(flag);
        if (auto closed = std::exchange(m_closed, nullptr))
            Scheduler::getInstance().schedule(PayController::getInstance(), "after the rewards", [closed](float) { closed(); }, 0, 0);
    }

    CCSafeObject<Node> m_infoList, m_touchNode, m_titleNode;
    CCSafeObject<CCLabelVQ> m_goldNumText;
    ListOf<ChestUseViewCell> m_list;
    std::function<void()> m_closed;
};

PopupBaseView* openPurchaseRewards(const std::string& packageId, const std::string& items, std::function<void()> closed,
                                   const std::string& drawn) {
    const GoldExchangeItem* bought = items.empty() ? storeState().find(packageId) : nullptr;
    const Rewards rewards = bought ? packageRewards(bought->item + "|" + drawn, bought->equipment) : packageRewards(items);
    if (rewards.empty()) return nullptr;
    int gold = bought ? std::exchange(storeState().boughtGold, 0) : 0;
    if (bought && gold == 0) gold = bought->gold();
    return asDialog(FreeListView::create(rewards, gold, std::move(closed)));
}
