#include "Ext/CCDevice.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "Ext/utils/dailyReset.h"
#include "UIComponentView.h"
#include "controller/account/TestFeedBackController.h"
#include "controller/core/GameController.h"
#include "controller/events/ActivityController.h"
#include "controller/payment/monthCardOffer.h"
#include "controller/research/ScienceController.h"
#include "engine/host/json.h"
#include "engine/scene/director.h"
#include "hudIcons.h"
#include "hudKit.h"
#include "records/account/notices.h"
#include "records/core/notices.h"
#include "records/events/notices.h"
#include "records/holidays/notices.h"
#include "records/payment/StoreState.h"
#include "records/payment/notices.h"
#include "records/social/notices.h"
#include "view/cityviews/cityviews.h"
#include "view/contests/contests.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/events/events.h"
#include "view/exploration/exploration.h"
#include "view/holidays/holidays.h"
#include "view/store/offerViews.h"

using namespace hud;

constexpr int kScoreEvent = 12, kCrossServerEvent = 14;
constexpr const char *kStartShown = "singleScore_isShowPop_start", *kEndShown = "singleScore_isShowPop_end";

static void addInMiddle(Node* holder, Node* node) {
    if (!node) return;
    node->setAnchorPoint(kAnchorMiddle);
    node->setPosition(Vec2(holder->getContentSize()) / 2);
    holder->addChild(node);
}

HudEntries::HudEntries(UIComponent& hud) : HudPart(hud) {}
HudEntries::~HudEntries() = default;

void HudEntries::bind(const Layout& layout) {
    BIND_PART(m_rechargeInfoNode, m_ArrowNode, m_rechargeNode, m_clockNode, m_overNode, m_musicZombie, m_google_signIn, m_google_label1,
              m_googleSubNode, m_googleJiantou, m_testFeedBackIcon);
    static constexpr Binding<W> table[] = {
        {"onArrowClick", &HudEntries::onArrowClickNode},
    };
    layout.bind(m_hud, table);
}

void HudEntries::start() {
    if (!session().begun)
        for (const char* key : {kStartShown, kEndShown}) settings().setBoolForKey(key, false);
    m_icons = UIComponentView::create(m_rechargeInfoNode, m_ArrowNode);
    const auto showScientist = [this] {
        setCrazyScientistShow(sciences().showsScientist());
        if (!isInNewGuide() && sciences().takeScientistNews()) openScientistTalk();
    };
    m_observers.on(notice::scientistNews, showScientist);
    showScientist();
    m_icons->updateData(hudIconType::kWarOfStates, false);
    onUpdateKingScore();
    resetGoldActivityBox(nullptr);
    if (sellsHere()) addInMiddle(m_clockNode, makeClock());
    addInMiddle(m_musicZombie, makeMusicZombie());
    showOverview();

    m_observers.on(notice::viewChanged, [this] {
        showOverview();
        onUpdateKingScore();
    });
    m_observers.onAny(notice::packagesChanged, [this](Ref* kind) { resetGoldActivityBox(kind); });
    // The month card's claim; offers that began or ended unseen.
    m_observers.on({notice::dayTurned, notice::initDone}, [this] { resetGoldActivityBox(nullptr); });
    observe<Integer>(m_observers, notice::veteranOffer, [this](Integer* state) { updateVeteranPlayerImport(state->getValue()); });
    m_observers.on(notice::halloweenArrived, [] { openGiveSweets(); });
    observe<Dictionary>(m_observers, notice::leaveCrossServer, [](Dictionary* push) { leaveCrossServer(push); });
    observe<String>(m_observers, notice::platformAnswered, [this](String* json) { onGoogleLoginCallBack(json->str()); });
    m_observers.on(notice::feedbackOpened, [this] { setTestFBFlame(); });
    m_observers.on(notice::networkPostSent, [this] {
        m_shareTip.once(0.1f, [] {
            hint(lang("105552"));
            game().callJWApi("action=fbShare");
        });
    });
}

// --- event icons

void HudEntries::onArrowClickNode() { m_icons->setShowIndex(); }

void HudEntries::setCrazyScientistShow(bool show) {
    m_icons->updateData(hudIconType::kScientist, show && CCCommonUtils::checkIsOpenByKey("activity_57025"));
}

void HudEntries::onUpdateKingScore() {
    if (isInNewGuide() || sceneId() != kCityScene || isWindowOpen()) return;
    const ActivityEventObj* event = events().firstOfType(kCrossServerEvent);
    m_icons->updateData(hudIconType::kWarOfStates,
                        event && event->startTime < data().getWorldTime() && data().getWorldTime() < event->endTime);
}

void HudEntries::updateVeteranPlayerImport(int state) {
    if (state != 1) return;  // the list asks whether it is over
    CCLoadSprite::autoDoResourceByDozizedoIndex(28, m_node);
    HudEffects::flyToHud("tukou-1.png", m_rechargeInfoNode, [](UIComponent* hud) {
        if (hud) hud->eventIcons().updateData(hudIconType::kVeteran, true);
    });
}

// Once shortly before the event begins, and once before it ends.
void HudEntries::onUpdateSingleScore() {
    const int least = std::max(data().eventPopK3, data().heroActivityBuildingLevel);
    const CCSafeObject<ActivityEventObj> event = events().firstOfType(kScoreEvent);
    if (!event || isInNewGuide() || sceneId() == kWorldScene || mainLevel() < least) return;
    const double now = data().getWorldTime();
    if (now < event->endTime) {
        const bool waits = now < event->startTime;
        const char* shown = waits ? kStartShown : kEndShown;
        if (now == event->startTime || settings().getBoolForKey(shown) ||
            (waits ? event->startTime : event->endTime) - now >= data().eventPopK2 * 60)
            return;
        showContestNotice(event, data().eventPopK1);
        settings().setBoolForKey(shown, true);
    } else if (!event->scoreRefreshed) {
        refreshContest(*event);
        for (const char* key : {kStartShown, kEndShown}) settings().setBoolForKey(key, false);
    } else return;
    settings().flush();
}

// --- offers

bool HudEntries::sellsHere() { return data().publishRegion != "common" && !data().isMol() && !data().isCafebazaar() && !data().isMycard(); }

static bool hasOffer() {
    for (auto& [id, offer] : storeState().goldExchangeMap) {
        if (offer->type == "3" && !offer->bought && offer->popup_image != "close" && offer->end > data().getWorldTime()) return true;
        if (offer->type == "5" && showMonthCard() && CCCommonUtils::getMonthCardInfo(id) && !CCCommonUtils::canRewardMonthCard(id))
            return true;
    }
    return false;
}

void HudEntries::resetGoldActivityBox(Ref* kind) {
    auto* wanted = dynamic_cast<Integer*>(kind);
    if (wanted && wanted->getValue() == 1 && m_boxKind == 2) return;
    m_boxKind = wanted && wanted->getValue() == 2 ? 2 : m_boxKind == 0;
    if (auto old = std::exchange(m_goldBox, nullptr)) old->removeFromParent();
    if (sellsHere() && hasOffer()) m_goldBox = makeOfferBox(m_boxKind);
    addInMiddle(m_rechargeNode, m_goldBox);
    m_rechargeNode->setVisible(m_goldBox);
}

static std::string tipsOfOffer(const std::string& itemId) {
    auto found = storeState().goldExchangeMap.find(itemId);
    std::string tips;
    if (found != storeState().goldExchangeMap.end())
        for (const std::string& key : CCCommonUtils::splitString(found->second->getDescriptionTips(), ";"))
            tips += (tips.empty() ? "-" : "\n-") + lang(key);
    return tips;
}

Node* HudEntries::createButtonGoldExchange(const std::string& itemId, Node* parent) {
    if (!parent || tipsOfOffer(itemId).empty()) return nullptr;
    CCLoadSprite::autoDoResourceByCommonIndex(14, parent);
    auto* button = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_info.png"));
    button->setPreferredSize({62, 61});
    button->setPosition(Vec2(Director::getInstance()->getWinSize()) - Vec2(80, 150));
    button->addHandler(
        ControlEvent::touchUpInside,
        [itemId](Ref*, ControlEvent) {
            if (const std::string tips = tipsOfOffer(itemId); !tips.empty()) openDialog(TipsView::create(tips, TextHAlignment::left, true));
        },
        button);
    parent->addChild(button);
    return button;
}

// --- the rest

void HudEntries::leaveCKFconfirm() { leaveCrossServer(); }

void HudEntries::showOverview() {
    if (sceneId() != kCityScene || mainLevel() <= 1) return m_overNode->removeAllChildren();
    if (m_overNode->getChildrenCount() || !CCCommonUtils::checkIsOpenByKey("overview_switch") || isInTutorial()) return;
    Node* overview = makeOverview();
    if (!overview) return;
    const bool newLook = CCCommonUtils::checkIsOpenByKey("new_game_ui");
    if (Node* handle = overview->findByName("m_openBtn"); handle && newLook) handle->setRotation(0);
    overview->setPositionX(-overview->getContentSize().width - (newLook ? 8 : 0));
    m_overNode->addChild(overview);
    m_overNode->setLocalZOrder(10);  // over the queues
}

void HudEntries::changeGoogleSignState() {
    const bool signedIn = session().googleSigned || CCDevice::isConnected_Platform(0);
    m_google_label1->setString(lang(signedIn ? "7801003" : "7801002"));
    m_google_signIn->setVisible(!signedIn);
}

void HudEntries::onGoogleLoginCallBack(const std::string& json) {
    const std::string result = Value::parse(json)["msgId"].asString();
    if (result.empty()) return;
    session().googleSigned = result == "login_sucess_google";
    changeGoogleSignState();
}

void HudEntries::showGoogleLogin() {
    changeGoogleSignState();
    m_googleSubNode->setScale(0.01f);
    m_googleSubNode->runAction(ScaleTo::create(0.3f, 1));
    m_googleJiantou->setFlippedX(false);
}

void HudEntries::hideGoogleLogin(float seconds) {
    if (m_googleSubNode->getScale() != 1) return;
    m_googleSubNode->runAction(ScaleTo::create(seconds, 0.01f));
    m_googleJiantou->setFlippedX(true);
}

void HudEntries::setTestFBFlame() {
    CCLoadSprite::setTexture(m_testFeedBackIcon, feedback().getHasAtLeastOne() ? "testFBIcon_h.png" : "testFBIcon_g.png");
}
