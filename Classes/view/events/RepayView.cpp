// The spend-and-get event: the points, the next tier's rewards, and all tiers; and its icon on the HUD.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "controller/events/RepayController.h"
#include "events.h"
#include "records/events/notices.h"
#include "view/payment/paymentWindows.h"
#include "view/store/storeKit.h"

static std::string tierText(int tier, int points) { return lang("133258", tier, written::count(points)); }

class RepayCell : public LayoutCell<RepayCell> {
public:
    static float heightOf(int tier) { return RewardGrid::heightOf(repays().tiers[tier].rewards.size(), kRewardsWidth, look()) + 66; }
    bool init() override { return load("RepayCell"); }
    void setData(int tier) {
        const RepayRewardStruct& level = repays().tiers[tier];
        const float height = heightOf(tier), top = height - m_topNode->getContentSize().height;
        setName("tier" + std::to_string(tier));
        setContentSize({getContentSize().width, height});
        m_sprBG->setContentSize({getContentSize().width, height - 6});
        m_topNode->setPositionY(top);
        m_nodeReward->setPositionY(top);
        m_lblTitle->setString(tierText(tier, level.point));
        m_completeNode->setVisible(repays().getNewPayPoint() >= level.point);
        RewardGrid::in(m_nodeReward, level.rewards, look());
    }

private:
    static constexpr float kRewardsWidth = 552;  // six fit
    static GridLook look() { return {.size = 82, .gap = 10}; }
    BIND_ALL(m_sprBG, m_topNode, m_lblTitle, m_completeNode, m_nodeReward);
    CCSafeObject<Node> m_sprBG, m_topNode, m_completeNode, m_nodeReward;
    CCSafeObject<CCLabelVQ> m_lblTitle;
};

class RepayView : public PopupBaseView {
public:
    static RepayView* create() { return make<RepayView>(); }
    bool init() override;
    void onShown() override { postNotification(notice::repayCame); }  // this window hears it, and the icon's sparks go

private:
    BIND_ALL(m_touchNode, m_lblTime, m_lblPointTitle, m_lblPointNum, m_progress, m_before_text, m_after_text, m_particleNode, m_box1,
             m_box2, m_box3, m_scrollNode, m_nodeRewards, onGoToPayClick, onTipClick, onCloseClick);
    static int nextTier() { return repays().getLVIndexByPoint(repays().getNewPayPoint()); }
    void updateCurNode();
    void initPointNode();
    void onGoToPayClick() {
        closeSelf();
        openGoldStore();
    }
    void onTipClick() { openDialog(TipsView::create(lang("133249"))); }
    void onCloseClick() { closeSelf(); }

    CCSafeObject<Node> m_touchNode, m_progress, m_particleNode, m_box1, m_box2, m_box3, m_scrollNode, m_nodeRewards;
    CCSafeObject<CCLabelVQ> m_lblTime, m_lblPointTitle, m_lblPointNum, m_before_text, m_after_text;
    ListOf<RepayCell> m_list;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};

bool RepayView::init() {
    if (repays().tiers.size() < 2 || !load("RepayView", {itemIcons(), equipIcons()})) return false;
    m_list.make(m_nodeRewards, {584, 155}, nullptr, {.lengthOf = [](int row) { return RepayCell::heightOf(row + 1); }});
    m_timeLeft.start([this](int left) { m_lblTime->setString(lang("105805", written::countdown(left))); },
                     data().changeTime(repays().getEndTime()),
                     [this] {
                         closeSelf();
                         postNotification(notice::repayCame);
                     });
    updateCurNode();
    initPointNode();
    closeOutside(m_touchNode);
    m_observers.on(notice::repayCame, [this] {
        if (repays().tiers.size() < 2) closeSelf();
        else initPointNode();
    });
    return true;
}

void RepayView::updateCurNode() {
    const RepayRewardStruct& next = repays().tiers[nextTier()];
    (next.color == 2 ? m_box2 : next.color == 3 ? m_box3 : m_box1)->setVisible(true);
    RewardGrid::in(m_scrollNode, next.rewards, {.size = 90, .gap = 10, .oneLine = true});
    m_lblPointTitle->setString(lang("80170017", nextTier(), written::count(std::max(0, next.point - repays().getNewPayPoint()))));
    play("Loop");
    for (int number : {2, 3, 5, 6, 7, 8})
        if (Node* sparks = ParticleController::createParticle("RepayView1_" + std::to_string(number))) m_particleNode->addChild(sparks);
}

void RepayView::initPointNode() {
    const int points = repays().getNewPayPoint(), from = repays().tiers[nextTier() - 1].point, to = repays().tiers[nextTier()].point;
    m_lblPointNum->setString(written::titled(lang("133247"), written::count(points)));
    m_before_text->setString(written::count(from));
    m_after_text->setString(written::count(to));
    m_progress->setScaleX(shareOf(points - from, std::max(to - from, 1)));
    m_list.show(int(repays().tiers.size()) - 1, [](RepayCell* cell, int row) { cell->setData(row + 1); });
    repays().resetChangeLV();
}

class RepayIcon : public Node, public LayoutView {
public:
    static RepayIcon* create() { return make<RepayIcon>(); }
    bool init() override {
        if (!load("M_RepayIcon")) return false;
        m_timeLeft.start(m_lblTime, data().changeTime(repays().getEndTime()), [] { postNotification(notice::repayCame); });
        showPartical(repays().getChangeLV());
        m_observers.on(notice::repayCame, [this] { showPartical(repays().getChangeLV()); });
        return true;
    }

private:
    BIND_ALL(m_lblTime, m_aniNode);
    void showPartical(bool on) {
        m_aniNode->removeAllChildren();
        for (const char* name : {"Rose_3", "VIPGlow_3"})
            if (Node* sparks = on ? ParticleController::createParticle(name) : nullptr) m_aniNode->addChild(sparks);
    }
    CCSafeObject<Node> m_aniNode;
    CCSafeObject<CCLabelVQ> m_lblTime;
    Countdown m_timeLeft{this};
    Observers m_observers{this};
};

Node* makeRepayIcon() { return RepayIcon::create(); }

PopupBaseView* openRepay() {
    RepayView* view = RepayView::create();
    return view ? asDialog(view) : nullptr;
}
