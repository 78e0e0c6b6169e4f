#include "controller/cityHooks.h"
#include "controller/loadingRecords.h"
#include "hudKit.h"
#include "records/AccountStore.h"
#include "view/queue/queueHooks.h"

using namespace hud;

HudHooks& hudHooks() {
    static HudHooks* hooks = new HudHooks;
    return *hooks;
}

Session& hud::session() {
    static Session current;
    return current;
}

std::string hud::gameUid() { return AccountStore::load().uid; }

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
    if (UIComponent* old = std::exchange(s_instance, nullptr)) old->autorelease();  // its own button may have begun the battle
}

UIComponent::UIComponent() : HudBars(*this), HudStatus(*this), HudEffects(*this), HudQueueBar(*this) {}

void UIComponent::bindLayout(const Layout& layout) {
    HudBars::bind(layout);
    HudStatus::bind(layout);
    HudEffects::bind(layout);
    HudQueueBar::bind(layout);
}

bool UIComponent::init() {
    Layer::init();
    setName("UIComponent");
    load("gameUI", {common(36)});
    HudStatus::start();
    HudEffects::start();
    HudQueueBar::start();
    HudBars::start();
    m_observers.on("msg.other.initFinish", [this] { refreshInit(); });
    session().begun = m_isInit = true;
    return true;
}

void UIComponent::onEnter() {
    CCCommonUtils::recordStepForLoading("11");
    Layer::onEnter();
}

void UIComponent::refreshUIComponent(bool force) {
    if (force || isRunning()) refreshInit();
}

void UIComponent::refreshInit() {
    updateResStatus();
    setUserData();
    onCreateCropSceneUI();
    showBars();
}

// --- how it plugs in

// A hook that does nothing while there is no HUD.
template <auto method> constexpr auto onHud = [](auto... arguments) {
    if (s_instance) (s_instance->*method)(arguments...);
};

constexpr LogoutRow logouts[] = {
    {100, [] { session() = {}; }},
};

void registerHud() {
    features::add(logouts);
    UiHooks& ui = uiHooks();
    ui.bounceIcon = onHud<&W::playIconByType>;
    ui.endHud = UIComponent::purgeData;
    ui.headNode = []() -> Node* { return s_instance ? s_instance->m_pic.get() : nullptr; };
    ui.iconPoint = [](int resource) { return s_instance ? s_instance->getIconWorldPoint(resource) : Vec2(); };
    ui.makeHud = UIComponent::build;
    ui.moveHud = onHud<&W::UIMove>;
    ui.showBars = [](PopupBaseView*) { onHud<&W::showBars>(); };
    ui.showCloseButton = onHud<&W::showCloseBtn>;

    CityHooks& city = cityHooks();
    city.amountsChanged = onHud<&W::updateResStatus>;
    city.endMoveMode = onHud<&W::onCancelMoveBuild>;
    city.mainBuildingRose = [](int) { onHud<&W::refreshUIComponent>(true); };
    city.rentWaitParent = []() -> Node* { return s_instance ? s_instance->m_buildNode.get() : nullptr; };
    queueHooks().returnButton = []() -> Node* { return s_instance ? s_instance->m_popupReturnBtn.get() : nullptr; };
}
