// The alliance's Halloween march: where it is, and what to do when it stands at the gate.
#include "Ext/utils/written.h"
#include "controller/core/SceneController.h"
#include "controller/world/WorldMap.h"
#include "holidays.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/events/ActivityEventObj.h"
#include "records/holidays/HalloweenActivityInfo.h"
#include "records/holidays/notices.h"
#include "view/events/events.h"
#include "view/kit/kit.h"

namespace {
const HalloweenActivityInfo& masks() { return halloweenActivityInfo(); }
bool areAtGate() { return masks().marchLeaveTime > 0 && data().changeTime(masks().marchLeaveTime) > data().getWorldTime(); }
CommandBase* askWhereTheyAre() {
    return Request::make("al.march.activity.info")->onReply([](const Dictionary& params) { halloweenActivityInfo().parse(params); });
}

class HalloweenActivityInfoPopUpView : public PopupBaseView {
public:
    static HalloweenActivityInfoPopUpView* create(ActivityEventObj& event) { return make<HalloweenActivityInfoPopUpView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) {
        if (!load("HalloweenPopUp2", {common(19), itemIcons()})) return false;
        closeOutside(m_clickArea);
        m_titleLabel->setString(nameOf(event));
        m_halloweenTips->setString(lang(event.story));
        scrollText(m_storyNode, m_halloweenTips);
        m_rewardTips->setString(lang(event.desc_info));
        RewardGrid::in(m_rewardNode, rewardsOf(event.getReward()), {.size = 94, .gap = 40, .centred = true, .oneLine = true});
        m_jumpBtn->setEnabled(false);
        m_tick.every(1, [this] { showState(); });
        return true;
    }
    void onShown() override {
        askWhereTheyAre()
            ->withSpinner()
            ->then(this,
                   [this] {
                       m_isKnown = true;
                       showState();
                   })
            ->sendAndRelease();
    }

private:
    BIND_ALL(m_clickArea, m_titleLabel, m_halloweenTips, m_storyNode, m_rewardTips, m_rewardNode, m_timeLabel, m_jumpBtn, onJumpClick,
             onCloseClick);
    void showState() {
        if (!m_isKnown) return;
        constexpr int kOfficer = 4;
        const int now = data().getWorldTime(), next = data().changeTime(masks().nextOpenTime);
        const bool isOut = masks().allianceMarchST > 0 && masks().allianceMarchED <= 0, isOver = masks().allianceMarchED > 0;
        const bool hasEnded = now >= masks().endTime;
        const int ahead = now < masks().startTime ? masks().startTime - now : isOver ? next - now : 0;
        const bool mayStart = !isOut && !hasEnded && ahead <= 0 && !(isOver && next == 0);
        m_jumpBtn->setEnabled(mayStart && !m_isSent && player().isInAlliance() && ownAlliance().rank >= kOfficer);
        if (isOut) m_timeLabel->setString(lang("171603"));
        else if (ahead > 0) m_timeLabel->setString(lang("171601", written::countdown(ahead)));
        else m_timeLabel->setString(lang(hasEnded ? "105801" : mayStart ? "171602" : "halloween_once"));  // the last one of this year
    }
    void onJumpClick() {
        m_isSent = true;
        m_jumpBtn->setEnabled(false);
        Request::make("al.march.start")
            ->then([](const Dictionary&) { goToWorld(); })
            ->orElse(this, [this] { m_isSent = false; })
            ->sendAndRelease();
    }
    void onCloseClick() { closeSelf(); }

    CCSafeObject<Node> m_clickArea, m_storyNode, m_rewardNode;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_halloweenTips, m_rewardTips, m_timeLabel;
    CCSafeObject<ControlButton> m_jumpBtn;
    bool m_isKnown = false, m_isSent = false;
    Timer m_tick{this};
};

class HalloweenActivityGiveCandyPopUpView : public PopupBaseView {
public:
    static HalloweenActivityGiveCandyPopUpView* create() { return make<HalloweenActivityGiveCandyPopUpView>(); }
    bool init() override {
        if (!load("HalloweenPopUp1", {common(19)})) return false;
        m_left.start(m_timeLabel, data().changeTime(masks().marchLeaveTime), [this] { closeSelf(); });
        closeWithout(areAtGate);
        s_shown = this;
        return true;
    }
    static bool isShown() { return s_shown && !s_shown->isClosingNow(); }
    bool onBackKey() override {
        onCloseClick();
        return true;
    }

private:
    enum { kSweets, kNothing };
    BIND_ALL(m_timeLabel, onJumpClick, onCloseClick);
    void answer(int method) {
        halloweenActivityInfo().marchLeaveTime = 0;
        CommandBase* request = Request::make("al.reward.send");
        request->undo([method] {
            if (method == kSweets) askWhereTheyAre()->silently()->then([](const Dictionary&) { askForSweetsAgain(); })->sendAndRelease();
        });
        request->with("method", method)->sendAndRelease();
        closeSelf();
    }
    void onJumpClick() { answer(kSweets); }
    void onCloseClick() { answer(kNothing); }

    CCSafeObject<CCLabelVQ> m_timeLabel;
    Countdown m_left{this};
    static inline WeakObject<HalloweenActivityGiveCandyPopUpView> s_shown;
};
}

PopupBaseView* openHalloween(ActivityEventObj& event) { return asDialog(HalloweenActivityInfoPopUpView::create(event)); }
PopupBaseView* openGiveSweets() { return areAtGate() ? asDialog(HalloweenActivityGiveCandyPopUpView::create()) : nullptr; }
void askForSweetsAgain() {
    if (!HalloweenActivityGiveCandyPopUpView::isShown()) openGiveSweets();
}
