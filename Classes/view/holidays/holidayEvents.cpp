// What a holiday is about, and what it brings.
#include "Ext/utils/configUtils.h"
#include "controller/Features.h"
#include "controller/core/GameController.h"
#include "controller/platform/loadingRecords.h"
#include "engine/text/rich_label.h"
#include "holidays.h"
#include "records/data.h"
#include "records/events/ActivityEventObj.h"
#include "view/allianceevents/allianceevents.h"
#include "view/events/events.h"
#include "view/kit/kit.h"

namespace {
constexpr int kChristmas = 8;  // its type among the events

class HolidayView : public PopupBaseView {
protected:
    bool show(ActivityEventObj& event, const char* layout) {
        if (!load(layout, {common(19), itemIcons(), equipIcons(), {useEventPictures}})) return false;
        m_event = &event;
        m_txt1->setString(lang(event.story));
        scrollText(m_scrollNode, m_txt1);
        m_tick.every(1, [this] { showTime(); });
        showTime();
        return true;
    }
    virtual void showTime() { m_readyTime->setString(timeTextOf(*m_event, "105801")); }
    Rewards firstRewards(size_t most) const {
        Rewards rewards = rewardsOf(m_event->getReward());
        rewards.resize(std::min(rewards.size(), most));
        return rewards;
    }

    CCSafeObject<ActivityEventObj> m_event;
    CCSafeObject<Node> m_scrollNode, m_rewardNode;
    CCSafeObject<CCLabelVQ> m_txt1, m_readyTime;
    Timer m_tick{this};
};

class ActivityChristmasView : public HolidayView {
public:
    static ActivityChristmasView* create(ActivityEventObj& event) { return make<ActivityChristmasView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) {
        if (!show(event, "ActivityChristmasView")) return false;
        m_startTip->setString(lang(event.desc_info));
        m_advertisePic->addChild(eventBanner(event, {640, 250}));
        RewardGrid::in(m_rewardNode, firstRewards(3), {.size = 94, .gap = 40, .centred = true, .oneLine = true});
        return true;
    }
    void onShown() override { setTitleName(nameOf(*m_event)); }

private:
    BIND_ALL(m_scrollNode, m_rewardNode, m_txt1, m_readyTime, m_startTip, m_advertisePic, m_openBtn, onOpenClick);
    void showTime() override {
        HolidayView::showTime();
        m_openBtn->setVisible((hasPresents() || !opens().empty()) && m_event->isRunning());
    }
    bool hasPresents() const { return m_event->type == kChristmas; }  // they lie on the map
    std::string opens() const { return CCCommonUtils::getPropById(m_event->id, "opens"); }
    void onOpenClick() {
        if (hasPresents()) return goToPrey(m_openBtn, m_event->id);
        for (const WindowRow* row : features::windows())
            if (opens() == row->name) return void(row->open());
    }
    CCSafeObject<CCLabelVQ> m_startTip;
    CCSafeObject<Node> m_advertisePic, m_openBtn;
};

class FootBallActivityView : public HolidayView {
public:
    static FootBallActivityView* create(ActivityEventObj& event) { return make<FootBallActivityView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) {
        if (!show(event, "activityFootBallView")) return false;
        // Christmas doesn't tell how much there is.
        RewardGrid::in(
            m_rewardNode,
            firstRewards(4),
            {.size = 94, .gap = 40, .centred = true, .oneLine = true, .item = {.counted = event.type != kChristmas, .named = true}});
        m_linkLabel->setString(lang("79010009"));
        TapArea::over(m_linkLabel, {{}, m_linkLabel->getContentSize()}, [this] { onLinkClicked(); });
        return true;
    }
    void onShown() override { setTitleName(lang("79010002")); }

private:
    BIND_ALL(m_scrollNode, m_rewardNode, m_txt1, m_readyTime, m_linkLabel);
    void onLinkClicked() {
        CCCommonUtils::recordStepByHttp("7", "function");
        game().goTurntoUrl(lang("79010009"));
    }
    CCSafeObject<CCLabelVQ> m_linkLabel;
};
}

PopupBaseView* openHolidayStory(ActivityEventObj& event) { return asPanel(ActivityChristmasView::create(event)); }
PopupBaseView* openFootball(ActivityEventObj& event) { return asPanel(FootBallActivityView::create(event)); }
