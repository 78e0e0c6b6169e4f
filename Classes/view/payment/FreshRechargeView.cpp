// The first purchases' event: its stages, its icon on the HUD, and the count of what can be claimed.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "controller/payment/FreshRechargeController.h"
#include "engine/scene/actions.h"
#include "offerParts.h"
#include "paymentWindows.h"
#include "records/data.h"
#include "records/payment/notices.h"

std::string freshRechargeProgress() {
    if (firstPurchases().isCanRewardAll()) return lang("7000005");
    return lang("7000004", written::count(firstPurchases().getLeftToNextStage(true)), firstPurchases().getLeftToNextStage(false));
}

static void leaveForGoldStore() {
    popups().removeLastPopupView();
    openGoldStore();
}

Node* makeFreshRechargeTip() {
    Node *tip = Node::create(), *hopping = Node::create();
    tip->setName("FreshRechargeTip");
    tip->addChild(hopping);
    Badge::on(hopping, [] { return firstPurchases().getCanExchangeCnt(); }, {notice::firstPurchasesChanged, notice::firstPurchasePrize});
    std::vector<FiniteTimeAction*> steps;
    for (int i = 0; i < 3; ++i)
        for (float by : {10, -10, -10, 10}) steps.push_back(MoveBy::create(0.2f, {0, by}));
    steps.push_back(DelayTime::create(5));
    hopping->runAction(RepeatForever::create(Sequence::create(steps)));
    return tip;
}

class FreshRechargeIcon : public Node, public LayoutView {
public:
    static FreshRechargeIcon* create() { return make<FreshRechargeIcon>(); }
    bool init() override {
        if (!load("M_FreshRechargeIcon")) return false;
        ParticleController::burst(m_mainNode, "baoxiangGlow_", 2, {}, 1, false);
        m_node2->addChild(makeFreshRechargeTip());
        m_wobble.every(3, [this] { play("freshEnter"); });
        return true;
    }

private:
    BIND_ALL(m_mainNode, m_node2);
    CCSafeObject<Node> m_mainNode, m_node2;
    Timer m_wobble{this};
};

Node* makeFreshRechargeIcon() { return FreshRechargeIcon::create(); }

class FreshRechargeCell : public LayoutCell<FreshRechargeCell> {
public:
    static constexpr Size kSize{640, 167};
    bool init() override { return load("FreshRechargeCell", {itemIcons()}); }

    void setData(int index) {
        const LadderStage& stage = firstPurchases().stages.at(m_index = index);
        const bool isTaken = firstPurchases().isHasExchange(stage.id), isReady = firstPurchases().isCanExchange(stage.id);
        m_groupLabel->setString(lang("7000031", index + 1));
        m_diaNumLabel->setString(written::count(stage.Node));
        RewardGrid::in(m_rewardNode, stage.gifts, {.size = 88, .gap = 8, .oneLine = true, .item = {.gray = isTaken}});
        m_rwdedBg->setVisible(isTaken);
        m_rwdBtn->setVisible(isReady);
        m_buyBtn->setVisible(!isTaken && !isReady);
        showRing(false);
    }
    void showRing(bool shown) {
        m_guangquan->stopAllActions();
        m_guangquan->setVisible(shown);
        if (shown) m_guangquan->runAction(Blink::create(5, 5));
    }

private:
    BIND_ALL(m_groupLabel, m_diaNumLabel, m_rewardNode, m_rwdedBg, m_rwdBtn, m_buyBtn, m_guangquan, onClickRwdBtn, onBuyBtnClick);
    void onClickRwdBtn() {
        if (CommandBase* request = firstPurchases().startReward(m_index)) request->busy(m_rwdBtn);
    }
    void onBuyBtnClick() { leaveForGoldStore(); }

    CCSafeObject<CCLabelVQ> m_groupLabel, m_diaNumLabel;
    CCSafeObject<Node> m_rewardNode, m_rwdedBg, m_rwdBtn, m_buyBtn, m_guangquan;
    int m_index = 0;
};

class FreshRechargeView : public PopupBaseView {
public:
    static FreshRechargeView* create() { return make<FreshRechargeView>(); }
    bool init() override {
        if (!load("FreshRechargeView", {itemIcons()})) return false;
        m_list.make(m_listNode, FreshRechargeCell::kSize);
        TapArea::over(m_titleBg, [this] { showNextStage(); });
        m_observers.on({notice::firstPurchasePrize, notice::firstPurchasesChanged}, [this] { onShown(); });
        return true;
    }
    void onShown() override {
        m_list.show(int(firstPurchases().stages.size()), [](FreshRechargeCell* cell, int index) { cell->setData(index); });
        m_label->setString(freshRechargeProgress());
        m_goldNum->setString(written::count(player().gold));
    }

private:
    BIND_ALL(m_listNode, m_titleBg, m_label, m_goldNum, onTipClick, onCloseClick, onGoldClick);
    void showNextStage() {
        const int next = firstPurchases().getLeftToNextStage(false) - 1;
        if (next >= 0) m_list.scrollTo(next, false);
        for (int i = 0; i < m_list.count(); ++i)
            if (FreshRechargeCell* cell = m_list.cellAt(i)) cell->showRing(i == next);
    }
    void onTipClick() { openDialog(TipsView::create(lang("7000008"))); }
    void onCloseClick() { closeSelf(); }
    void onGoldClick() { leaveForGoldStore(); }

    CCSafeObject<Node> m_listNode, m_titleBg;
    CCSafeObject<CCLabelVQ> m_label, m_goldNum;
    ListOf<FreshRechargeCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openFreshRecharge() { return asDialog(FreshRechargeView::create()); }
