// Signing in: a round of seven days, one reward a day.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/platform/GATrackingController.h"
#include "dailyrewards.h"
#include "engine/scene/actions.h"
#include "records/core/notices.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/payment/notices.h"
#include "view/kit/kit.h"

namespace {

constexpr int kDays = 7;

const DailyRwdInfo* dayRecord(int day) {
    const auto record = portActs().signRewards.find(day);
    return record == portActs().signRewards.end() || record->second.reward.empty() ? nullptr : &record->second;
}

class SignRwdTipsView : public PopupBaseView {
public:
    static SignRwdTipsView* create(int day) { return make<SignRwdTipsView>(day); }
    using PopupBaseView::init;
    bool init(int day) {
        if (!load("SignFlyHintView", {itemIcons()})) return false;
        closeOutside(m_BG);
        const DailyRwdInfo* record = dayRecord(day);
        if (!record) return true;
        const Reward& reward = record->reward[0];
        ItemCell::in(m_picNode, reward, 104, {.counted = false, .tip = false});
        m_titleText->setString(rewardName(reward) + "  X" + written::count(reward.count));
        m_contentText->setString(rewardDescription(reward));
        return true;
    }

private:
    BIND_ALL(m_picNode, m_titleText, m_contentText, m_BG);
    CCSafeObject<Node> m_picNode, m_BG;
    CCSafeObject<CCLabelVQ> m_titleText, m_contentText;
};

class SignDayCell : public Node, public LayoutView {
public:
    static SignDayCell* create(int day) { return make<SignDayCell>(day); }
    using Node::init;
    bool init(int day) {
        if (!load(day == kDays ? "SignLastDayCell" : "SignDayCell")) return false;
        setName("sign-in day " + std::to_string(day));
        m_day = day;
        m_DayLabel->setString(lang(std::to_string(8000002 + day)));
        TapArea::over(this, [this] { openDialog(SignRwdTipsView::create(m_day)); });
        refresh();
        return true;
    }
    void refresh() {
        const int signedDays = portActs().signDay;
        const bool isTaken = m_day <= signedDays, isNext = !portActs().signTaken && m_day == signedDays + 1;
        if (const DailyRwdInfo* record = dayRecord(m_day)) ItemCell::in(m_picNode, record->reward[0], 96, {.tip = false, .gray = isTaken});
        m_stampNode->setVisible(isTaken);
        m_btnLeftFrame->setVisible(isNext);
        m_btnLeftFrame->stopAllActions();
        if (isNext) m_btnLeftFrame->runAction(RepeatForever::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f))));
    }

private:
    BIND_ALL(m_DayLabel, m_picNode, m_stampNode, m_btnLeftFrame);
    CCSafeObject<CCLabelVQ> m_DayLabel;
    CCSafeObject<Node> m_picNode, m_stampNode, m_btnLeftFrame;
    int m_day = 0;
};

// The page, inside the window that fetches its data.
class SignRwdView : public Node, public LayoutView {
public:
    static SignRwdView* create() { return make<SignRwdView>(); }
    bool init() override {
        if (!load("SignRewardView", {common(12), itemIcons()})) return false;
        for (int day = 1; day <= kDays; ++day)
            if (Node* place = m_layout.find("m_day" + std::to_string(day))) {
                auto* cell = SignDayCell::create(day);
                place->addChild(cell);
                m_days.emplace_back(cell);
            }
        refreshState();
        const int day = portActs().signDay + !portActs().signTaken;
        if (day <= kDays + 1) play(fmt::format("day0{}", day));
        return true;
    }
    Node* panel() const { return m_signNode; }
    std::function<void()> close;
    void refreshState() {
        const bool isTaken = portActs().signTaken;
        m_rwdBtn->setEnabled(!isTaken);
        m_btnFrame->setVisible(!isTaken);
        m_btnTxt->setString(lang(isTaken ? "170057" : "111052"));
        const int days = portActs().signDay;
        m_dayLabel->setString(days > 0 ? lang("170147", days) : lang("170146"));
        for (SignDayCell* day : m_days) day->refresh();
    }

private:
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_signNode, m_rwdBtn, m_btnFrame, m_dayLabel, m_btnTxt, onClickRwdBtn, onClose, onTip);
        m_layout = layout;
    }
    void onClickRwdBtn() {
        CCCommonUtils::addGAEvent("7dayGet", "click", 1, "");
        if (portActs().signTaken) return refreshState();
        portActs()
            .startGetCheckInRwd(false, 0, 0, 0)
            ->busy(m_rwdBtn)
            ->atEnd(this,
                    [this] {
                        refreshState();
                        m_close.once(portActs().signTaken ? 1.2f : 0.f, [this] { close(); });  // the stamp is to be seen
                    })
            ->sendAndRelease();
    }
    void onClose() { close(); }
    void onTip() { openDialog(TipsView::create(lang("111060") + "\n" + lang("111061"))); }

    Layout m_layout;
    CCSafeObject<Node> m_signNode, m_btnFrame;
    CCSafeObject<ControlButton> m_rwdBtn;
    CCSafeObject<CCLabelVQ> m_dayLabel, m_btnTxt;
    std::vector<CCSafeObject<SignDayCell>> m_days;
    Timer m_close{this};
};

class PortActView : public PopupBaseView {
public:
    static PortActView* create() { return make<PortActView>(); }
    bool init() override {
        if (!load("PortActView")) return false;
        CCCommonUtils::addGAEvent("7dayReward", "popup", 1, "");
        m_observers.on(notice::dayTurned, [this] { fetch(); });
        return true;
    }
    void onShown() override {
        const bool isOld = portActs().newDayFlag || data().getTimeStamp() >= portActs().signDataEnds;
        if (!portActs().signRewards.empty() && !isOld) return showPage();
        fetch();
    }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        for (const char* next : {notice::monthCardBubble, notice::sevenDaysBubble}) postNotification(next);
    }

private:
    BIND_ALL(m_actNode);
    void fetch() {
        portActs()
            .startGetDailyRwdData()
            ->busy(m_actNode)
            ->then(this, [this] { showPage(); })
            ->orElse(this, [this] { closeSelf(); })
            ->sendAndRelease();
    }
    void showPage() {
        if (m_page) return m_page->refreshState();
        if (data().facebookGiftK7 != 1 || portActs().signRewards.empty()) {
            toast("102192");
            return closeSelf();
        }
        m_page = SignRwdView::create();
        m_page->close = [this] { closeSelf(); };
        m_actNode->addChild(m_page);
        closeOutside(m_page->panel());
        if (portActs().isLastDayFirstIn()) toast("111056");
        portActs().dailyTabOpens++;
    }
    CCSafeObject<Node> m_actNode;
    CCSafeObject<SignRwdView> m_page;
    Observers m_observers{this};
};
}

PopupBaseView* makeSignIn() { return PortActView::create(); }
PopupBaseView* openSignIn() { return asDialog(PortActView::create()); }
