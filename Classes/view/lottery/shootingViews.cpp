// The shooting contest: its time and rules, and the stages that points reach.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "controller/lottery/ShootingRewardController.h"
#include "lottery.h"
#include "records/lottery/notices.h"
#include "view/events/events.h"
#include "view/items/itemWindows.h"
#include "view/kit/kit.h"

class ShoottingRewardCell : public LayoutCell<ShoottingRewardCell> {
public:
    bool init() override { return load("ShoottingRewardCell"); }
    void setData(int index) {
        const LadderStage& stage = shootingPrizes().stages.at(m_index = index);
        const int left = stage.Node - shootingPrizes().total();
        const bool isTaken = shootingPrizes().isHasExchange(stage.id), isReady = shootingPrizes().isCanExchange(stage.id);
        setName("stage " + std::to_string(index + 1));
        m_titleLabel->setString(left < 1 ? lang("170132") : lang("170130", index + 1, written::count(left)));
        m_costNum->setString(written::count(stage.Node));
        CCCommonUtils::setButtonTitle(m_rwdBtn, lang(isTaken ? "7000006" : isReady ? "7000007" : "170133"));
        m_rwdBtn->setEnabled(isReady);
        m_selected->setVisible(isReady);
        RewardGrid::in(m_rewardNode, stage.gifts, {.size = 76, .gap = 8, .oneLine = true, .item = {.gray = isTaken}});
    }

private:
    BIND_ALL(m_titleLabel, m_costNum, m_rewardNode, m_rwdBtn, m_selected, onClickRwdBtn);
    void onClickRwdBtn() {
        CommandBase* request = shootingPrizes().startReward(m_index);
        if (!request) return;
        request->busy(m_rwdBtn)->then([](const Dictionary& reply) {
            Dictionary *chest = Dictionary::create(), *effect = Dictionary::create();
            effect->setObject(reply.getArray("reward"), "reward");
            chest->setObject(effect, "itemEffectObj");
            openChest(*chest);
        });
        request->sendAndRelease();
    }

    CCSafeObject<CCLabelVQ> m_titleLabel, m_costNum;
    CCSafeObject<Node> m_rewardNode, m_selected;
    CCSafeObject<ControlButton> m_rwdBtn;
    int m_index = 0;
};

class ShoottingRewardView : public PopupBaseView {
public:
    static ShoottingRewardView* create() { return make<ShoottingRewardView>(); }
    bool init() override {
        if (!load("ShoottingRewardView", {itemIcons()})) return false;
        m_list.make(m_rewardList, {560, 130});
        closeOutside(m_touchArea);
        m_observers.on({notice::shootingPaid, notice::shootingStarted}, [this] { refreshView(); });
        refreshView();
        return true;
    }

private:
    BIND_ALL(m_touchArea, m_rewardList, m_bar, m_contentLabel1, m_contentLabel3, onCloseClick, onIinfoBtnClick);
    // Each stage is as long on the bar, whatever it needs.
    static float progress() {
        int below = 0;
        float done = 0;
        for (const LadderStage& stage : shootingPrizes().stages) {
            if (shootingPrizes().total() < stage.Node) {
                done += float(shootingPrizes().total() - below) / float(stage.Node - below);
                break;
            }
            below = stage.Node;
            ++done;
        }
        return shootingPrizes().stages.empty() ? 0 : done / float(shootingPrizes().stages.size());
    }
    void refreshView() {
        const int left = shootingPrizes().getLeftToNextStage(true);
        m_contentLabel1->setString(left < 0 ? lang("170134") : lang("170127", written::count(left)));
        m_contentLabel3->setString(written::count(shootingPrizes().total()));
        m_bar->setScaleX(progress());
        m_list.show(int(shootingPrizes().stages.size()), [](ShoottingRewardCell* cell, int index) { cell->setData(index); });
    }
    void onCloseClick() { closeSelf(); }
    void onIinfoBtnClick() { openDialog(TipsView::create(lang("170129"))); }

    CCSafeObject<Node> m_touchArea, m_rewardList, m_bar;
    CCSafeObject<CCLabelVQ> m_contentLabel1, m_contentLabel3;
    ListOf<ShoottingRewardCell> m_list;
    Observers m_observers{this};
};

class ShoottingActivityView : public PopupBaseView {
public:
    static ShoottingActivityView* create(ActivityEventObj& event) { return make<ShoottingActivityView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) {
        if (!load("ShoottingActivityTipView", {{useEventPictures}})) return false;
        m_event = &event;
        putInMiddle(m_picNode, eventBanner(event, m_picNode->getContentSize()), "picture");
        m_btnCheck->setEnabled(false);
        m_observers.on(notice::shootingStarted, [this] { m_btnCheck->setEnabled(true); });
        closeOutside(m_clickArea);
        m_tick.every(1, [this] { showTime(); });
        showTime();
        return true;
    }
    void onShown() override { shootingPrizes().askForStages(); }

private:
    BIND_ALL(m_clickArea, m_picNode, m_readyTime, m_btnCheck, onCloseClick, onCheckClick, onTipsClick);
    void showTime() { m_readyTime->setString(timeTextOf(*m_event, "170304")); }
    void onCloseClick() { closeSelf(); }
    void onCheckClick() { openDialog(ShoottingRewardView::create()); }
    void onTipsClick() { openDialog(TipsView::create(lang("170129"))); }

    CCSafeObject<ActivityEventObj> m_event;
    CCSafeObject<Node> m_clickArea, m_picNode;
    CCSafeObject<CCLabelVQ> m_readyTime;
    CCSafeObject<ControlButton> m_btnCheck;
    Timer m_tick{this};
    Observers m_observers{this};
};

PopupBaseView* openShooting(ActivityEventObj& event) { return asDialog(ShoottingActivityView::create(event)); }
PopupBaseView* openShootingRewards() { return asDialog(ShoottingRewardView::create()); }
