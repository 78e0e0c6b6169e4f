#include "SpeBuildBtnsView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "SpeBuild.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "controller/exploration/HelicopterController.h"
#include "controller/holidays/AprilFoolActController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/DailyActiveController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/payment/notices.h"
#include "records/research/ScienceInfo.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "scene/cropscene/buildingParts.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/exploration/exploration.h"
#include "view/heroes/heroes.h"
#include "view/holidays/holidays.h"
#include "view/lord/lord.h"
#include "view/quests/quests.h"
#include "view/queue/AcceleratePropsView.h"
#include "view/research/research.h"
#include "view/social/social.h"

using namespace specialIds;

// Where the buttons stand, by their number; no building has more than three.
constexpr Vec2 classicPlaces[][3] = {{{0, -33}}, {{-62, -27}, {62, -25}}, {{-112, -12}, {0, -33}, {112, -8}}};
constexpr Vec2 enlargedPlaces[][3] = {{{0, -50}}, {{-73, -40}, {73, -40}}, {{-140, -15}, {0, -50}, {140, -10}}};
constexpr struct {
    const char *title, *glow;
} buttonParts[] = {
    {"m_name2", "m_white_3"},
    {"m_name1", ""},
    {"m_name3", "m_white_2"},
    {"m_name4", ""},
    {"m_msg5", "m_white"},
};

void SpeBuildBtnsView::bindLayout(const Layout& layout) {
    using W = SpeBuildBtnsView;
    static constexpr Binding<W> table[] = {
        {"onBtn1Click", &W::onBtnClick<1>},
        {"onBtn2Click", &W::onBtnClick<2>},
        {"onBtn3Click", &W::onBtnClick<3>},
        {"onBtn4Click", &W::onBtnClick<4>},
        {"onBtn5Click", &W::onBtnClick<5>},
    };
    layout.bind(*this, table);
    m_layout = layout;
}

bool SpeBuildBtnsView::init() {
    if (!load("BuildBtnView")) return false;
    for (const char* unused : {"npcNode", "m_btn6Node"}) show(unused, false);
    setVisible(false);
    setSwallowsTouches(true);
    setTouchEnabled(true);
    return true;
}

void SpeBuildBtnsView::show(const std::string& name, bool visible) {
    if (Node* node = m_layout.find(name)) node->setVisible(visible);
}

void SpeBuildBtnsView::setText(const std::string& name, const std::string& text) {
    if (auto* label = dynamic_cast<Label*>(m_layout.find(name))) label->setString(text);
}

// A finger that misses a button narrowly doesn't tap what lies below.
bool SpeBuildBtnsView::onTouchBegan(Touch* touch, Event*) {
    return m_shown && m_layout.find("m_touchNode") && isTouchInside(m_layout.find("m_touchNode"), touch);
}

// --- opening and closing

bool SpeBuildBtnsView::onShow(int itemId) {
    using W = SpeBuildBtnsView;
    constexpr struct Ring {
        int id;
        const char* name;
        Entries (W::*entries)();
    } rings[] = {
        {kTavern, "102375", &W::tavernEntries},
        {kShip, "20000001", &W::addSignBoxInfo},
        {kHelicopter, "77004098", &W::addHelicopterInfo},
        {kHeroHall, "102605", &W::addHeroInfo},
    };
    const Ring* ring = std::ranges::find(rings, itemId, &Ring::id);
    m_itemId = itemId;
    m_entries = ring == std::end(rings) ? Entries() : (this->*ring->entries)();
    std::erase_if(m_entries, [](const Entry& entry) { return !entry.action; });
    if (m_entries.empty()) return false;

    setText("m_nameLabel", lang(ring->name));
    show("m_spdNode", false);
    for (int button = 1; button <= 5; ++button) show(fmt::format("m_btn{}Node", button), false);
    const auto& places = (data().buildingButtonEnlarge ? enlargedPlaces : classicPlaces)[m_entries.size() - 1];
    for (size_t i = 0; i < m_entries.size(); ++i) showEntry(m_entries[i], places[i]);
    followMap(*this, DozizedoBaseScene::shown(), [this] { place(); });
    m_shown = true;
    setVisible(true);
    play("FadeIn");
    return true;
}

void SpeBuildBtnsView::place() {
    constexpr float kUsualHeight = -74;
    if (Node* buttons = m_layout.find("m_toolNode")) m_lacksRoom = keepRingOnScreen(*this, *buttons, kUsualHeight);
}

void SpeBuildBtnsView::showEntry(const Entry& entry, Vec2 place) {
    Node *holder = m_layout.find(fmt::format("m_btn{}Node", entry.button)),
         *picture = m_layout.find(fmt::format("m_icon{}Node", entry.button));
    if (!holder || !picture) return;
    holder->setVisible(true);
    holder->setPosition(place);
    holder->setScale(data().buildingButtonEnlarge ? 1.3f : 1);
    setText(buttonParts[entry.button - 1].title, lang(entry.text));
    if (*buttonParts[entry.button - 1].glow) show(buttonParts[entry.button - 1].glow, entry.glows && m_itemId != kTavern);
    picture->removeAllChildren();
    if (entry.icon) icon(picture, entry.icon, 90);
    else show("m_spdNode", true);
    if (entry.glows && m_itemId == kTavern) ParticleController::burst(picture, "QueueGlow_", 2, {}, 1, false);
}

void SpeBuildBtnsView::onHide() {
    if (!std::exchange(m_shown, false)) return;
    m_priceTick.stop();
    play("FadeOut", [this] { setVisible(m_shown); });
    if (m_itemId == kShip)
        for (const char* bubble : {notice::monthCardBubble, notice::sevenDaysBubble}) postNotification(bubble);
}

void SpeBuildBtnsView::onClickFunc(int button) {
    const auto entry = std::ranges::find(m_entries, button, &Entry::button);
    if (!m_shown || entry == m_entries.end()) return;
    const auto action = entry->action;
    onHide();
    setVisible(false);
    action();
}

// --- what each building offers

SpeBuildBtnsView::Entries SpeBuildBtnsView::tavernEntries() {
    Entries entries;
    auto add = [&](const char* icon, const char* text, const std::function<void()>& action, bool glows = false) {
        entries.push_back({int(entries.size()) + 1, icon, text, action, glows});
    };
    if (dailyTasks().isOn()) add("dailyActive_icon.png", "133190", openDailyTasks, dailyTasks().canGetReward());
    if (aprilFool().isOpen) add("jester103.png", "133076", [] { openJesterExchange(); });
    add("icon_binding_FB.png", "107050", [] { openFriendsMine(); });
    return entries;
}

// Checking in may have to be researched first.
static void checkIn() {
    const auto& known = scienceInfo().scienceMap;
    auto isMissing = [&](const std::string& id) { return known.contains(toInt(id)) && known.at(toInt(id)).level < 1; };
    if (std::ranges::any_of(CCCommonUtils::splitString(data().signScience, ";"), isMissing)) openScienceGuide(data().signScience);
    else openSignIn();
}

SpeBuildBtnsView::Entries SpeBuildBtnsView::addSignBoxInfo() {
    Entries entries;
    const bool gifts = CCCommonUtils::checkIsOpenByKey("new_sevenday_gift_switch2");
    if (data().sevenDayOpen)
        entries.push_back({5,
                           gifts ? "icon_sevenday_lott.png" : "icon_sevenday.png",
                           gifts ? "79010330" : "8000001",
                           openSevenDays,
                           sevenDays().canBuy() || sevenDays().isHave_Buff()});
    entries.push_back({3,
                       "icon_sign.png",
                       "20000000",
                       checkIn,
                       !data().sevenDayOpen && CCCommonUtils::canRewardMonthCard("9006") && !portActs().hasSignedToday()});
    return entries;
}

SpeBuildBtnsView::Entries SpeBuildBtnsView::addHeroInfo() {
    return {{1, "icon_hero.png", "200000", [] { data().newHeroSwitch ? openHeroList() : openProfile(); }},
            {3, "icon_hero_skill.png", "118000", [] {
                 sounds().playEffects("ui_confirm");
                 openUseSkill();
             }}};
}

// --- the helicopter's mission

SpeBuildBtnsView::Entries SpeBuildBtnsView::addHelicopterInfo() {
    const Entry missions{3, "icon_explorequest.png", "77004014", [] { openMissions(); }};
    if (helicopter().secondsLeft() < 1) return {missions};
    auto showPrice = [this] {
        if (helicopter().secondsLeft() < 1) onHide();
        else setText("m_goldLabel", std::to_string(helicopter().priceToReturn()));
    };
    showPrice();
    m_priceTick.every(1, showPrice);
    const Entry gold{1, nullptr, "108558", askToBringBack};
    if (tools().getSPDItem(AcceleratePropsView::kSpecial) <= 0) return {missions, gold};
    auto openItems = [] { openPanel(AcceleratePropsView::create(AcceleratePropsView::kSpecial, -1, HelicopterController::queueId())); };
    return {gold, missions, {4, "item200.png", "104903", openItems}};
}
