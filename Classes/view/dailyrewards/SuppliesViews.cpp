// What comes with the time: the supplies that are due at a time, and the crates of the day's time online.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "controller/dailyrewards/PortActController.h"
#include "dailyrewards.h"
#include "engine/base/convert.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/payment/notices.h"
#include "view/kit/kit.h"
#include "view/payment/paymentWindows.h"
#include "view/store/store.h"

namespace {

constexpr const char* kRicherCard = "9007";

Reward nextSupplies() {  // "goods,200202,2|..."; a count of 0: none
    const std::string first = portActs().cargoRewardInfo.substr(0, portActs().cargoRewardInfo.find('|'));
    const auto parts = CCCommonUtils::splitString(first, ",");
    return parts.size() == 3 && parts[0] == "goods" ? Reward::item(toInt(parts[1]), std::max(1, toInt(parts[2]))) : Reward::item(0, 0);
}

class TimeRwdShowView : public PopupBaseView {
public:
    static TimeRwdShowView* create() { return make<TimeRwdShowView>(); }
    bool init() override {
        const Reward supplies = nextSupplies();
        if (supplies.count == 0 || !load("FightZombiesByNewMusicView", {common(12), common(15), itemIcons()})) return false;
        closeOutside(m_bg);
        const std::string name = rewardName(supplies);
        m_nameLabel->setString(name + " " + written::times(supplies.count));
        m_name2Label->setString(name + " " + written::times(supplies.count * 2));
        m_desLabel->setString(rewardDescription(supplies));
        for (Node* holder : {m_picNode.get(), m_picNode2.get()}) ItemCell::in(holder, supplies, 96, {.counted = false, .tip = false});
        updateCtrlText();
        m_observers.on({notice::monthCardsChanged, notice::purchaseAnswered}, [this] { updateCtrlText(); });
        m_observers.on(notice::suppliesTaken, [this] { closeSelf(); });
        return true;
    }
    void onShown() override {
        m_btnOk->setEnabled(portActs().isCanRwd());
        CCCommonUtils::setButtonTitle(m_btnOk, lang("131953"));
        if (!portActs().isCanRwd())
            m_left.start([this](int seconds) { CCCommonUtils::setButtonTitle(m_btnOk, written::countdown(seconds)); },
                         data().changeTime(portActs().cargoRewardTime),
                         [this] { onShown(); });
    }

private:
    BIND_ALL(m_bg, m_picNode, m_picNode2, m_nameLabel, m_name2Label, m_desLabel, m_btnOk, m_btnCost, m_effectNode1, m_effectNode2,
             onClickOkBtn, onCostClickBtn);
    void updateCtrlText() {
        const bool isRich = CCCommonUtils::isBuyMonthCard(kRicherCard);
        CCCommonUtils::setButtonTitle(m_btnCost, lang(isRich ? "100933" : "100924"));
        m_effectNode1->removeAllChildren();
        m_effectNode2->removeAllChildren();
        if (isRich) return ParticleController::burst(m_effectNode2, "dajiangshilingqu2_", 4, {}, 0, false);
        for (float side : {-50.f, 50.f}) {
            ParticleController::burst(m_effectNode1, "dajiangshilingqu1_", 2, {side, 0}, 0, false);
            for (const char* glow : {"dajiangshilingqu1_3", "dajiangshilingqu1_4"})
                if (Node* effect = ParticleController::createParticle(glow, {0, side})) m_effectNode1->addChild(effect);
        }
    }
    void onClickOkBtn() {
        m_spinner.show(m_btnOk);
        portActs().startTimeRwd();
    }
    void onCostClickBtn() {
        constexpr int kSupplies = 7;
        closeAllWindows();
        if (!openMonthCard(kSupplies)) toast("E100008");
    }

    CCSafeObject<Node> m_bg, m_picNode, m_picNode2, m_effectNode1, m_effectNode2;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_name2Label, m_desLabel;
    CCSafeObject<ControlButton> m_btnOk, m_btnCost;
    Busy m_spinner;
    Countdown m_left{this};
    Observers m_observers{this};
};

// --- time online

class TimeExchangeCell : public LayoutCell<TimeExchangeCell> {
public:
    bool init() override { return load("TimeExchangeCell"); }
    void setData(int level) {
        m_level = level;
        setName(fmt::format("online crate {}", level));
        m_nameLabel->setString(lang("105087", level));
        const int opened = portActs().getLvByTime(portActs().usedSeconds);
        const bool isOpened = level <= opened, isNext = level == opened + 1;
        icon(m_picNode, isOpened ? "Items_baoxiang1.png" : "Items_baoxiang2.png", 104);
        if (isNext || (!isOpened && isReached())) ParticleController::burst(m_picNode, "QueueGlow_", 2, {}, 1, false);
        m_rwdBtn->setVisible(isNext);
        showRewards(!isOpened && level > opened + 2);
        m_timer.stop();
        if (isOpened) return m_timeLabel->setString("--:--:--");
        tick();
        if (!isReached()) m_timer.every(1, [this] { tick(); });
    }

private:
    BIND_ALL(m_nameLabel, m_timeLabel, m_picNode, m_rwdBtn, m_picNode1, m_picNode2, onClickRwdBtn);
    int secondsLeft() const { return portActs().timeSteps.at(m_level - 1) * 60 - portActs().secondsOnlineNow(); }
    bool isReached() const { return secondsLeft() <= 0; }
    void tick() {
        m_timeLabel->setString(written::countdown(std::max(0, secondsLeft())));
        m_rwdBtn->setEnabled(isReached());
        if (isReached()) m_timer.stop();
    }
    void showRewards(bool isSecret) {  // what lies far ahead
        const auto found = portActs().timeExRewards.find(m_level);
        const Rewards rewards = found == portActs().timeExRewards.end() ? Rewards() : found->second;
        for (size_t place = 0; Node * holder : {m_picNode1.get(), m_picNode2.get()}) {
            holder->removeAllChildren();
            if (place < rewards.size() && isSecret) icon(holder, "no_iconFlag.png", 92);
            else if (place < rewards.size()) ItemCell::in(holder, rewards[place], 92);
            ++place;
        }
    }
    void onClickRwdBtn() {
        if (CommandBase* request = isReached() ? portActs().startExchange(m_level) : nullptr) request->busy(m_rwdBtn)->sendAndRelease();
    }

    CCSafeObject<CCLabelVQ> m_nameLabel, m_timeLabel;
    CCSafeObject<Node> m_picNode, m_picNode1, m_picNode2;
    CCSafeObject<ControlButton> m_rwdBtn;
    Timer m_timer{this};
    int m_level = 0;
};

class TimeExchangeView : public PopupBaseView {
public:
    static TimeExchangeView* create() { return make<TimeExchangeView>(); }
    bool init() override {
        if (!load("TimeExchangeView", {common(12), itemIcons()})) return false;
        m_list.make(m_infoList, {620, 170});
        m_observers.on(notice::suppliesChanged, [this] { showLevels(); });
        m_observers.on(notice::headquartersUpgraded, [this] { ask(); });  // they grow with the headquarters
        m_observers.on(notice::dayTurned, [this] {
            // Where the calendar turns with it, that has asked.
            if (nextDailyReset(portActs().onlineStamp) < nextDailyReset()) ask();
        });
        return true;
    }
    void onShown() override {
        setTitleName(lang("134002"));
        ask();
        m_day.every(1, [this] {
            if (m_isAsking) return;
            if (portActs().isNewDay()) ask();
            else if (portActs().getMaxRwdLv() != m_reached) showLevels();
        });
    }

private:
    BIND_ALL(m_infoList, onClickTipBtn);
    void ask() {
        m_isAsking = true;
        portActs().startGetExchangeData()->fills(m_list)->atEnd(this, [this] { m_isAsking = false; })->sendAndRelease();
    }
    void showLevels() {
        std::vector<int> levels;
        for (auto& [level, rewards] : portActs().timeExRewards) levels.push_back(level);
        m_reached = portActs().getMaxRwdLv();
        m_list.show(levels);
        // The first closed crate at the top; later the list keeps its place.
        if (!levels.empty() && !std::exchange(m_isPlaced, true)) m_list.scrollTo(portActs().getLvByTime(portActs().usedSeconds), false);
    }
    void onClickTipBtn() { openDialog(TipsView::create(lang("105083") + "\n" + lang("105084") + "\n" + lang("105085"))); }

    CCSafeObject<Node> m_infoList;
    ListOf<TimeExchangeCell> m_list;
    Timer m_day{this};
    Observers m_observers{this};
    int m_reached = 0;
    bool m_isAsking = false, m_isPlaced = false;
};
}

PopupBaseView* openSupplies() { return asDialog(TimeRwdShowView::create()); }
PopupBaseView* openTimeOnline() { return asPanel(TimeExchangeView::create()); }
