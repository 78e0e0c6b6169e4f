// All timed events: banners that turn by themselves, and below them a row for each, the month cards first.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "controller/events/ActivityController.h"
#include "controller/lua/LuaController.h"
#include "controller/payment/MonthCardController.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
#include "events.h"
#include "records/contests/notices.h"
#include "records/data.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "records/world/worldGrid.h"
#include "view/contests/contests.h"
#include "view/kit/Pager.h"
#include "view/kit/kit.h"
#include "view/payment/paymentWindows.h"

using EventRef = CCSafeObject<ActivityEventObj>;

static std::string infoOf(const ActivityEventObj& event) {
    if (kindOf(event).info) return lang(kindOf(event).info);
    return lang(event.desc_info.empty() ? event.desc : event.desc_info);
}

// Its row also says where some events stand, and a States' contest may have a name for each round.
static std::string rowInfoOf(const ActivityEventObj& event) {
    using E = ActivityEventObj;
    const bool tellsPhase = event.new_logic != 1 && isOneOf(event.type, {E::kChristmas, E::kGroupPurchase});
    if (tellsPhase && !event.isRunning()) return lang(data().getWorldTime() <= event.startTime ? "105800" : "105801");
    if (event.new_logic == 1 || isOneOf(event.type, {E::kHalloween, E::kGroupPurchase, E::kLaunchCentre})) return lang(event.desc);
    const ActivityEventInfo& phase = events().current;
    if (event.id == "57000" && !phase.name.empty() && data().getWorldTime() < event.endTime)
        return lang("105835", std::min(phase.curPhase, phase.maxPhase), phase.maxPhase) + " " + phase.name;
    return event.type == E::kStateContest && !event.activityName.empty() ? lang(event.activityName) : infoOf(event);
}

// An event without a picture of its own gets the staged contest's.
constexpr const char *kBanners = "Activity_Ad/Activity_Ad.plist", *kUsualBanner = "event_ad_57000.png";
static Sprite* eventSprite(const std::string& name, const char* otherwise) {
    return CCLoadSprite::createSprite(CCLoadSprite::getSF(name + ".png") ? name + ".png" : otherwise);
}
Sprite* eventBanner(const ActivityEventObj& event, Size room) {
    Sprite* picture = eventSprite(event.Advertise_pic, kUsualBanner);
    picture->setScale(std::max(room.width / picture->getContentSize().width, room.height / picture->getContentSize().height));
    return picture;
}
Sprite* eventIcon(const ActivityEventObj& event) {
    return CCCommonUtils::setSpriteMaxSize(eventSprite(event.activity_pic, "event_57000.png"), 136, true);
}

static void useEventIcons(int, Node* node) { CCLoadSprite::autoDoResourceByPath("Activity_Icon/Activity_Icon.plist", node); }
void useEventPictures(int, Node* node) {
    useEventIcons(0, node);
    CCLoadSprite::autoDoResourceByPath(kBanners, node);
}

// What a scripted event's package draws; null: it isn't on this device.
static Node* drawnByScript(ActivityEventObj& event, Node* (LuaController::*draw)(ActivityEventObj*)) {
    return scripting().checkActLuaValid(&event) ? (scripting().*draw)(&event) : nullptr;
}

// What a tap opens now; null: nothing.
static EventKind::Open openerOf(const ActivityEventObj& event, EventKind::Open EventKind::* otherwise) {
    const EventKind& kind = kindOf(event);
    return event.isRunning() ? kind.running : kind.*otherwise;
}
static void openFor(ActivityEventObj& event, EventKind::Open EventKind::* otherwise) {
    if (const EventKind::Open open = openerOf(event, otherwise)) open(event);
}

// --- banners

class ActivityListAdCell : public Node, public LayoutView {
public:
    static ActivityListAdCell* create(const EventRef& event) { return make<ActivityListAdCell>(event); }
    using Node::init;
    bool init(const EventRef& event) {
        if (!load("ActivityListAdCell")) return false;
        setName("banner:" + event->id);
        if (CCLoadSprite::getSF(kUsualBanner)) m_bgNode->addChild(eventBanner(*event, getContentSize()));
        Node* drawn = drawnByScript(*event, &LuaController::createActivityAdCell);
        if (drawn) m_scriptNode->addChild(drawn);
        m_plainNode->setVisible(!drawn);
        m_nameTTF->setString(nameOf(*event));
        m_infoTTF->setString(infoOf(*event));
        TapArea::over(this, [event] { openFor(*event, &EventKind::banner); });
        return true;
    }

private:
    BIND_ALL(m_bgNode, m_scriptNode, m_plainNode, m_nameTTF, m_infoTTF);
    CCSafeObject<Node> m_bgNode, m_scriptNode, m_plainNode;
    CCSafeObject<CCLabelVQ> m_nameTTF, m_infoTTF;
};

// --- rows

class ActivityListCell : public LayoutCell<ActivityListCell> {
public:
    bool init() override {
        if (!load("ActivityListCell")) return false;
        m_observers.on("activity_cell_refresh", [this] { showTime(); });
        return true;
    }
    void setData(const EventRef& event) {
        setName("event:" + event->id);
        m_event = event;
        m_nameLabel->setString(nameOf(*event));
        Node* drawn = drawnByScript(*event, &LuaController::createActivityListCellSprite);
        putInMiddle(m_aIcon, drawn ? drawn : eventIcon(*event), "picture");
        m_typeFlag->setVisible(kindOf(*event).flag);
        if (m_typeFlag->isVisible()) CCLoadSprite::setTexture(m_typeFlag, kindOf(*event).flag);
        m_tick.every(1, [this] { showTime(); });
        showTime();
    }

private:
    BIND_ALL(m_aIcon, m_typeFlag, m_nameLabel, m_infoTTF, m_timeLabel1, m_arrow);
    void showTime() {
        m_infoTTF->setString(rowInfoOf(*m_event));
        m_arrow->setVisible(openerOf(*m_event, &EventKind::row));
        m_timeLabel1->setString(timeTextOf(*m_event, "170304"));
        if (isContest(*m_event) && !m_event->scoreRefreshed && data().getWorldTime() > m_event->endTime) refreshContest(*m_event);
    }

    EventRef m_event;
    CCSafeObject<Node> m_aIcon, m_arrow;
    CCSafeObject<Sprite> m_typeFlag;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_infoTTF, m_timeLabel1;
    Timer m_tick{this};
    Observers m_observers{this};
};

// A month card is bought, claimed and explained on its row.
class MonthCardRow : public LayoutCell<MonthCardRow> {
public:
    bool init() override {
        if (!load("ActivityListCardCell")) return false;
        m_observers.on({notice::packagesCame, notice::monthCardsChanged, notice::purchaseAnswered}, [this] { setData(m_event); });
        return true;
    }
    void setData(const EventRef& event) {
        setName("event:" + event->id);
        m_event = event;
        const MonthCardInfo* info = card();
        const bool isRunning = info && info->canReward();
        m_nameLabel->setString(nameOf(*event));
        cardRewardNode->setVisible(isRunning);
        m_cardNode->setVisible(!isRunning);
        m_nextClaim.stop();
        m_timeLabel2->setString("");
        if (isRunning) showClaim(*info);
        else showOffer();
    }

private:
    BIND_ALL(m_nameLabel, m_cardNode, m_desText1, m_moreLabel, m_buyBtn, cardRewardNode, m_rewardItemNode, m_rewardName, m_timeLabel2,
             m_btnReward, onBuyClick, onRewardClick, onTipClick);
    MonthCardInfo* card() const { return monthCards().getMonthCardInfo(m_event->activityid); }

    void showClaim(const MonthCardInfo& info) {
        m_rewardName->setString(lang("101283") + " " + lang("101284", info.getCount() - info.getTimes(), info.getCount()));
        Rewards rewards = rewardsOf(info.reward);
        rewards.resize(std::min<size_t>(rewards.size(), 3));
        RewardGrid::in(m_rewardItemNode, rewards, {.size = 72});
        m_btnReward->setEnabled(!info.hasTakenToday());
        if (!info.hasTakenToday()) return;
        m_nextClaim.start([this](int left) { m_timeLabel2->setString(lang("101285") + "  " + written::countdown(left)); },
                          data().changeTime(nextDailyReset()),
                          [this] { setData(m_event); });
    }

    void showOffer() {
        m_desText1->setString(lang("101286"));
        m_moreLabel->setString(lang("101287"));
        const GoldExchangeItem* package = storeState().find(m_event->activityid);
        m_buyBtn->setVisible(package);
        if (package) m_buyBtn->setTitleForState(PayController::getDollarText(package->dollar, package->product_id), ControlState::normal);
    }

    void onBuyClick() { CCCommonUtils::buyMonthCard(m_event->activityid); }
    void onRewardClick() {
        if (CommandBase* claim = monthCards().rewardMonthCard(m_event->activityid)) claim->busy(m_btnReward);
    }
    void onTipClick() { explainMonthCard(); }

    EventRef m_event;
    CCSafeObject<Node> m_cardNode, cardRewardNode, m_rewardItemNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desText1, m_moreLabel, m_rewardName, m_timeLabel2;
    CCSafeObject<ControlButton> m_btnReward, m_buyBtn;
    Countdown m_nextClaim{this};
    Observers m_observers{this};
};

// --- the window

// Cards that can be bought or claimed. Some store channels have none.
static std::vector<EventRef> shownCards() {
    std::vector<EventRef> shown;
    for (const EventRef& event : events().cards) {
        const MonthCardInfo* card = monthCards().getMonthCardInfo(event->activityid);
        const GoldExchangeItem* package = storeState().find(event->activityid);
        if (data().publishRegion != "common" && ((package && package->type == "5") || (card && card->canReward()))) shown.push_back(event);
    }
    return shown;
}

class ActivityListView : public PopupBaseView {
public:
    static ActivityListView* create() { return make<ActivityListView>(); }
    bool init() override {
        if (!load("ActivityListView", {itemIcons(), {useEventIcons}})) return false;
        m_pager = Pager::create(
            {.size = m_adNode->getContentSize(),
             .turnsAfter = 10,
             .dotsY = 16,
             .makePage = [this](const std::string& place) -> Node* { return ActivityListAdCell::create(m_events[toInt(place)]); },
             .shown = [this](const std::string& place) { showCurrent(place); }});
        m_adNode->addChild(m_pager);
        m_list.make(m_infoList, {624, 160}, [this](int place) {
            const int event = place - m_cardCount;
            if (event >= 0 && event < int(m_events.size())) openFor(*m_events[event], &EventKind::row);
        });
        // The banners' pictures are large: the list doesn't wait for them.
        const auto showAgain = live([this](Ref*) { showBanners(); });
        CCLoadSprite::autoDoLoadResourceAsync(kBanners, CallFunc::createWithObject(showAgain), 0, this);
        m_observers.on(notice::contestPointsChanged, askForPhase);  // or another stage
        return true;
    }
    void onShown() override {
        setTitleName(lang("132999"));
        events().sortActivityArr();
        m_events = events().listed();
        showBanners();
        showRows();
        askForPhase();
    }

private:
    BIND_ALL(m_infoList, m_adNode, m_nameLable, m_timeLabel1);

    static void askForPhase() {
        if (!events().getActObj("57000")) return;
        Request::make("score.info")
            ->silently()
            ->askAgain()
            ->then([](const Dictionary& params) {
                events().current.name = params.getString("name").empty() ? "" : lang(params.getString("name"));
                postNotification("activity_cell_refresh");
            })
            ->sendAndRelease();
    }

    void showBanners() {
        std::vector<std::string> places;
        for (size_t i = 0; i < m_events.size(); ++i) places.push_back(std::to_string(i));
        m_pager->show(places);
    }
    void showCurrent(const std::string& place) {
        const EventRef event = place.empty() ? nullptr : m_events[toInt(place)];
        const auto showTime = [this, event] {
            m_timeLabel1->setString(event ? timeTextOf(*event, event->type == ActivityEventObj::kSiege ? nullptr : "105801") : "");
        };
        m_nameLable->setString(event ? nameOf(*event) : "");
        m_tick.every(1, showTime);
        showTime();
    }

    void showRows() {
        const std::vector<EventRef> cards = shownCards();
        m_cardCount = int(cards.size());
        for (const EventRef& card : cards) m_list.add<MonthCardRow>(160, card);
        for (const EventRef& event : m_events) m_list.add<ActivityListCell>(160, event);
        m_list.show();
    }

    std::vector<EventRef> m_events;
    int m_cardCount = 0;
    CCSafeObject<Node> m_infoList, m_adNode;
    CCSafeObject<CCLabelVQ> m_nameLable, m_timeLabel1;
    CCSafeObject<Pager> m_pager;
    Timer m_tick{this};
    Observers m_observers{this};
    MixedList m_list;
};

PopupBaseView* openEventList() { return asPanel(ActivityListView::create()); }
