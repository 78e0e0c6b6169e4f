#include "Ext/GUI/uiHooks.h"
#include "commands/hud/HudCommands.h"
#include "controller/city/cityHooks.h"
#include "controller/core/GameController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/loadingRecords.h"
#include "controller/stages/QHTDGameController.h"
#include "hudCalls.h"
#include "hudKit.h"
#include "records/account/AccountStore.h"
#include "records/city/notices.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"
#include "records/hud/notices.h"
#include "records/stages/StageState.h"
#include "scene/cropscene/DozizedoBaseScene.h"

using namespace hud;

Session& hud::session() {
    static Session current;
    return current;
}

std::string hud::gameUid() { return AccountStore::load().uid; }

void hud::lockCamera(bool locked) {
    if (auto* city = DozizedoBaseScene::shown()) city->setUnMoveScence(locked);
}

HudPart::HudPart(UIComponent& hud) : m_hud(hud), m_node(&hud) {}

// --- life

static UIComponent* s_instance = nullptr;

UIComponent* UIComponent::getInstance() { return s_instance; }

UIComponent* UIComponent::build() {
    if (s_instance) return s_instance;
    s_instance = new UIComponent;  // first: its cells ask for it
    s_instance->init();
    data().sceneTransitionPending = true;
    return s_instance;
}

void UIComponent::purgeData() {
    data().sceneTransitionPending = false;
    // Its own button may have begun the battle.
    if (UIComponent* old = std::exchange(s_instance, nullptr)) old->autorelease();
}

UIComponent::UIComponent()
    : HudAlerts(*this), HudAreas(*this), HudBars(*this), HudChatLine(*this), HudEffects(*this), HudEntries(*this), HudGuide(*this),
      HudInvites(*this), HudQuestLine(*this), HudQueueBar(*this), HudStatus(*this) {}

void UIComponent::bindLayout(const Layout& layout) {
    HudAlerts::bind(layout);
    HudAreas::bind(layout);
    HudBars::bind(layout);
    HudChatLine::bind(layout);
    HudEffects::bind(layout);
    HudEntries::bind(layout);
    HudGuide::bind(layout);
    HudInvites::bind(layout);
    HudQuestLine::bind(layout);
    HudQueueBar::bind(layout);
    HudStatus::bind(layout);
}

bool UIComponent::init() {
    Layer::init();
    setName("UIComponent");
    load("gameUI", {common(36)});
    HudBars::start();  // the others count on the bars
    HudAreas::start();
    HudStatus::start();
    HudEffects::start();
    HudQueueBar::start();
    HudAlerts::start();
    HudInvites::start();
    HudQuestLine::start();
    HudChatLine::start();
    HudEntries::start();
    HudGuide::start();
    m_observers.on(notice::initDone, [this] { refreshInit(); });
    m_tick.every(1, [this] { onEnterFrame(); });
    setTouchEnabled(true);
    if (mainLevel() <= 2) settings().setBoolForKey("key_fort_zombie", false);
    session().begun = m_isInit = true;
    return true;
}

// What waited for the player to arrive in the game. A request that went out clears its mark.
static void finishArrival() {
    CCCommonUtils::recordStepForLoading("11");
    GameController::delayPerformFunc();
    if (CCCommonUtils::checkIsOpenByKey("new_invite") && !data().newInvite.empty())
        (new DeepLinkCommand(std::exchange(data().newInvite, "")))->sendAndRelease();
    if (mainLevel() > 1 && std::exchange(stageState().towerDefenseInfo.isNewState, false))
        (new QHTDRemoveNewStateCommand)->sendAndRelease();
    if (player().getPayLevel() > 2 || player().isGameMaster()) {
        ECServiceNative::setUserId(player().uid);
        ECServiceNative::registerDeviceToken(data().gcmRegisterId, true);
    }
    if (!ECServiceNative::getNotificationMessage().empty() && CCCommonUtils::checkIsOpenByKey("Information_notification"))
        data().supportMessageFlag = 1;
}

void UIComponent::onEnter() {
    Layer::onEnter();
    finishArrival();
}

void UIComponent::refreshUIComponent(bool force) {
    if (force || isRunning()) refreshInit();
}

void UIComponent::refreshInit() {
    showBars();
    updateResStatus();
    setUserData();
    onUpdateStamine();
    updateHealth();
    refreshVIPStatus();
    onChangePic();
    onQuestStateUpdate();
    updateMailNum();
    updateAllianceInvites();
    updateHelpData();
    onCreateCropSceneUI();
}

void UIComponent::onEnterFrame() {
    updateTime();
    onQueueWorkingNum();
    checkChat();
    if (++m_talkOpenTicks > 6) {
        m_talkOpenTicks = 0;
        postNotification(notice::talkOpened);
    }
    onUpdateKingScore();
    askForLeaderPoint();
    checkHelpHint();
    onUpdateSingleScore();
    checkBanner();
    checkZombieAttack();
    QHTDGameController::regainHealth();
}

// --- how it plugs in

// A hook that does nothing while there is no HUD.
template <auto method> constexpr auto onHud = [](auto... arguments) {
    if (s_instance) (s_instance->*method)(arguments...);
};

constexpr LogoutRow logouts[] = {
    {100, [] { session() = {}; }},
};

void hideLoginPrompt() { onHud<&W::hideGoogleLogin>(0.f); }
Node* hudReturnButton() { return s_instance ? s_instance->m_popupReturnBtn.get() : nullptr; }
void moveHud(bool in) { onHud<&W::UIMove>(in); }

void registerHud() {
    features::add(logouts);
    UiHooks& ui = uiHooks();
    ui.endHud = UIComponent::purgeData;
    ui.headNode = []() -> Node* { return s_instance ? s_instance->m_pic.get() : nullptr; };
    ui.makeHud = UIComponent::build;
    ui.resetTalkPrompt = onHud<&W::resetTalkPrompt>;
    ui.soldiersAddPower = onHud<&W::showCreateSoldierPowerAni>;
    ui.showBars = [](PopupBaseView*) { onHud<&W::showBars>(); };
    ui.showGameButtons = [] {
        if (GlobalData::shared()->gameUiVisible) postNotification(notice::showHudButtons);
    };

    gameHooks().showFeedbackIcon = onHud<&W::setTestFBFlame>;
    // A higher total counts up, whoever brought it.
    gameHooks().showPlayer = [](bool) { onHud<&W::setUserData>(); };

    CityHooks& city = cityHooks();
    city.amountsChanged = onHud<&W::updateResStatus>;
    city.endMoveMode = onHud<&W::onCancelMoveBuild>;
    city.mainBuildingRose = [](int) { onHud<&W::refreshUIComponent>(true); };
    city.rentWaitParent = []() -> Node* { return s_instance ? s_instance->m_buildNode.get() : nullptr; };
}
