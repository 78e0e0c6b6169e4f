// Single events: what one will be, the page of a scripted one, and what its package of scripts draws.
#include "Ext/GUI/PopupViewController.h"
#include "controller/events/ActivityController.h"
#include "controller/lua/LuaController.h"
#include "engine/host/files.h"
#include "events.h"
#include "view/kit/kit.h"

using EventRef = CCSafeObject<ActivityEventObj>;

class ActivityTipView : public PopupBaseView {
public:
    static ActivityTipView* create(ActivityEventObj& event) { return make<ActivityTipView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) {
        if (!load("ActivityReadyView", {itemIcons(), {useEventPictures}})) return false;
        const bool isChristmas = event.type == ActivityEventObj::kChristmas;
        m_event = &event;
        m_txt1->setString(nameOf(event));
        m_txt2->setString(lang(isChristmas ? "170059" : event.desc));
        Rewards rewards = rewardsOf(event.getReward());
        rewards.resize(std::min<size_t>(rewards.size(), 3));
        m_rewardNode->setVisible(!rewards.empty());
        if (rewards.empty()) putInMiddle(m_picNode, eventIcon(event), "picture");
        RewardGrid::in(m_rewardIcons, rewards, {.size = kIcon, .gap = kGap, .item = {.counted = !isChristmas, .named = true}});
        if (!rewards.empty()) addRandomFind(int(rewards.size()));
        closeOutside(m_clickArea);
        m_tick.every(1, [this] { showTime(); });
        showTime();
        return true;
    }
    void onShown() override { setTitleName(lang("105807")); }

private:
    BIND_ALL(m_clickArea, m_txt1, m_txt2, m_txt3, m_picNode, m_rewardNode, m_rewardIcons, onCloseClick);
    void onCloseClick() { closeSelf(); }
    void showTime() { m_txt3->setString(timeTextOf(*m_event, "105801")); }
    // Behind the rewards: there is more than these.
    void addRandomFind(int place) {
        Node* more = Node::create();
        more->setPosition(float(place) * (kIcon + kGap) + kIcon / 2, m_rewardIcons->getContentSize().height - kIcon / 2);
        m_rewardIcons->addChild(more);
        Node* picture = Node::create();
        more->addChild(picture);
        icon(picture, "MonsterAttack_4.png", kIcon);
        auto* name = addText(more, "more", {0, -kIcon / 2 - 13}, {.font = 18, .anchor = 0.5f, .max = kIcon + kGap - 6});
        name->setString(lang("105849"));
    }

    static constexpr float kIcon = 92, kGap = 20;
    EventRef m_event;
    CCSafeObject<Node> m_clickArea, m_picNode, m_rewardNode, m_rewardIcons;
    CCSafeObject<CCLabelVQ> m_txt1, m_txt2, m_txt3;
    Timer m_tick{this};
};

PopupBaseView* openEventTip(ActivityEventObj& event) { return asDialog(ActivityTipView::create(event)); }

// --- scripted events

class ActivityView : public PopupBaseView {
public:
    static ActivityView* create(ActivityEventObj& event) { return make<ActivityView>(event); }
    using PopupBaseView::init;
    bool init(ActivityEventObj& event) {
        if (event.type != ActivityEventObj::kScripted || !load("ActivityView", {{useEventPictures}})) return false;
        m_event = &event;
        m_titleLabel->setString(nameOf(event));
        m_infoLabel->setString(lang(event.story));
        scrollText(m_listNode, m_infoLabel);
        m_rwdBtn->setVisible(event.exchange == "1" || event.exchange == "2");
        Node* banner = scripting().checkActLuaValid(&event) ? scripting().createActivityAdCell(&event) : nullptr;
        m_plainNode->setVisible(!banner);
        putInMiddle(m_bannerNode, eventBanner(event, m_bannerNode->getContentSize()), "picture");
        m_nameLabel->setString(nameOf(event));
        m_descLabel->setString(lang(event.desc));
        if (banner) m_picNode->addChild(banner);
        return true;
    }
    void onShown() override { setTitleName(nameOf(*m_event)); }

private:
    BIND_ALL(m_picNode, m_plainNode, m_bannerNode, m_listNode, m_titleLabel, m_infoLabel, m_nameLabel, m_descLabel, m_rwdBtn,
             onClickRwdBtn);
    void onClickRwdBtn() { openScriptedRewards(m_event->id); }

    EventRef m_event;
    CCSafeObject<Node> m_picNode, m_plainNode, m_bannerNode, m_listNode, m_rwdBtn;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_infoLabel, m_nameLabel, m_descLabel;
};

PopupBaseView* openScriptedEvent(ActivityEventObj& event) {
    PopupBaseView* view = ActivityView::create(event);
    return view ? asPanel(view) : nullptr;
}

// Holds what the event's package draws, and nothing else.
class ScriptHost : public PopupBaseView {
public:
    using Draw = Node* (LuaController::*)(ActivityEventObj*);
    static ScriptHost* create(ActivityEventObj* event, Draw draw) { return make<ScriptHost>(event, draw); }
    using PopupBaseView::init;
    bool init(ActivityEventObj* event, Draw draw) {
        if (!PopupBaseView::init() || !scripting().checkActLuaValid(event)) return false;
        Node* drawn = (scripting().*draw)(event);
        if (!drawn) return false;
        m_event = event;
        setContentSize(drawn->getContentSize());
        addChild(drawn);
        closeOutside(drawn);
        return true;
    }
    void onShown() override { setTitleName(nameOf(*m_event)); }

private:
    EventRef m_event;
};

static ActivityEventObj* listed(const std::string& id) { return events().getActObj(id); }

PopupBaseView* openScriptedRewards(const std::string& id) {
    PopupBaseView* view = ScriptHost::create(listed(id), &LuaController::createActivityRwdView);
    return view ? asDialog(view) : nullptr;
}
PopupBaseView* openScriptedPage(const std::string& id) {
    PopupBaseView* view = ScriptHost::create(listed(id), &LuaController::createActivityView);
    return view ? asPanel(view) : nullptr;
}

// --- an event's story, with the way to the list

class ActivityPopupView : public PopupBaseView {
public:
    static ActivityPopupView* create(const std::string& id) { return make<ActivityPopupView>(id); }
    using PopupBaseView::init;
    bool init(const std::string& id) {
        const ActivityEventObj* event = listed(id);
        if (!event || !load("ActivityCommonPanel")) return false;
        m_nameLabel->setString(nameOf(*event));
        m_storyLabel->setString(lang(event->tips_desc.empty() ? event->desc : event->tips_desc));
        const float height = std::max(m_storyLabel->getContentSize().height, 80.f);
        resizeOnPlate(m_touchNode, m_listNode, std::min(height, m_listNode->getContentSize().height));
        scrollText(m_listNode, m_storyLabel);
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_listNode, m_nameLabel, m_storyLabel, onCloseClick, onJumpClick);
    void onCloseClick() { closeSelf(); }
    void onJumpClick() {
        closeSelf();
        openEventList();
    }

    CCSafeObject<Node> m_touchNode, m_listNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_storyLabel;
};

PopupBaseView* openEventStory(const std::string& id) {
    PopupBaseView* view = ActivityPopupView::create(id);
    return view ? asDialog(view) : nullptr;
}
