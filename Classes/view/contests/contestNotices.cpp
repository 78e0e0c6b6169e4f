// What tells that a contest is coming or ends soon: the window before it begins, and the notice on the HUD.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "contestKit.h"
#include "controller/core/SceneController.h"
#include "engine/scene/director.h"
#include "view/alliance/alliance.h"
#include "view/events/events.h"

namespace {

// --- before it begins

class SingleScoreWaiteView : public PopupBaseView {
public:
    static SingleScoreWaiteView* create(ActivityEventObj* event) { return make<SingleScoreWaiteView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj* event) {
        if (!load("SingleScoreWaitView", {common(19)})) return false;
        m_event = event;
        m_titleTxt->setString(nameOf(*event));
        scrollText(m_readyTip, CCLabelVQ::create(lang(event->desc), 21));
        m_jumpBtn->setVisible(event->id == kContestOfStates);
        m_readyTime->setString(lang("105800"));
        closeOutside(m_clickArea);
        return true;
    }
    void onShown() override {
        if (!m_event->startTime) return;
        if (m_event->startTime <= data().getWorldTime()) return m_over.once(0, [this] { closeSelf(); });
        m_timeLeft.start([this](int left) { m_readyTime->setString(lang("105804", written::countdown(left))); },
                         m_event->startTime,
                         [this] { closeSelf(); });
    }

private:
    static constexpr const char* kContestOfStates = "57014";
    void onCloseClick() { closeSelf(); }
    void onInfoClick() {
        if (m_event->id == kContestOfStates) openContestSupport();
        else openDialog(TipsView::create(lang("170192"), TextHAlignment::left));
    }
    void onJumpClick() {
        closeSelf();
        openScoreHistory(kPastStatePlayers);
    }
    BIND_ALL(m_clickArea, m_titleTxt, m_readyTip, m_readyTime, m_jumpBtn, onCloseClick, onInfoClick, onJumpClick);
    CCSafeObject<Node> m_clickArea, m_readyTip, m_jumpBtn;
    CCSafeObject<CCLabelVQ> m_titleTxt, m_readyTime;
    CCSafeObject<ActivityEventObj> m_event;
    Timer m_over{this};
    Countdown m_timeLeft{this};
};

// --- the notice on the HUD: shortly before the players' contest begins, or ends

class singleScorePop : public Node, public LayoutView {
public:
    static singleScorePop* create(ActivityEventObj* event, int seconds) { return make<singleScorePop>(event, seconds); }
    using Node::init;
    bool init(ActivityEventObj* event, int seconds) {
        if (!load("singleScorepop", {common(19)})) return false;
        const bool waits = data().getWorldTime() < event->startTime;
        m_titleText->setString(lang(waits ? "150602" : "150261"));
        m_contentText->setString(lang(waits ? "150610" : "150618"));
        TapArea::over(m_touchNode, [this, event = CCSafeObject<ActivityEventObj>(event)] {
            const CCSafeObject<ActivityEventObj> shown = event;  // the area goes with the notice
            removeFromParent();
            openContest(*shown);
        })->setSwallowsTouches(true);  // what lies below may cost gold
        m_timeLeft.start(m_timeLabel, waits ? event->startTime : event->endTime, [this] { removeFromParent(); });
        m_over.once(float(seconds + 1), [this] { removeFromParent(); });
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_titleText, m_contentText, m_timeLabel);
    CCSafeObject<Node> m_touchNode;
    CCSafeObject<CCLabelVQ> m_titleText, m_contentText, m_timeLabel;
    Countdown m_timeLeft{this};
    Timer m_over{this};
};
}

void showContestNotice(ActivityEventObj* event, int seconds) {
    constexpr int kHintLevel = 5, kOverHints = 1000;
    Layer* layer = sceneSwitch().getCurrentLayerByLevel(kHintLevel);
    if (!layer || !event) return;
    auto* notice = singleScorePop::create(event, seconds);
    const Size window = Director::getInstance()->getWinSize();
    notice->setAnchorPoint({0.5f, 0.5f});
    notice->setPosition({window.width / 2, window.height - 200});
    layer->addChild(notice, kOverHints);
}

PopupBaseView* openContestWait(ActivityEventObj& event) {
    return lacksAlliance(event) ? openAllianceLobby() : asDialog(SingleScoreWaiteView::create(&event));
}
