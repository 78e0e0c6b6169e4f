#include "view/quests/quests.h"
#include "controller/quests/QuestController.h"
#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/GUI/uiHooks.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/platform/loadingRecords.h"
#include "hudKit.h"
#include "scene/cropscene/cityCalls.h"
#include "view/allianceservices/allianceservices.h"
#include "view/mail/mail.h"
#include "view/store/store.h"
#include "view/troops/troops.h"

using namespace hud;

namespace {
enum Kind {
    kButton,   // not there while it leads nowhere
    kMenu,     // likewise, in the row at the bottom
    kDisplay,  // shows something of its own, or other parts decide when it is there
    kStore,    // a display that glows under the finger
    kQuest,    // lifts the quest's buttons
    kSwipe,    // a button for fingers that move, too
};

struct Area {
    const char* node;
    Kind kind;
    bool (*isOpen)();
    void (*act)(W&, Touch*);
    const char* screen = nullptr;  // reported after a tap
    const char* mark = nullptr;    // shown under the finger
};

template <auto method> void run(W& hud, Touch*) { (hud.*method)(); }
template <auto hook> void open(W&, Touch*) { (hudHooks().*hook)(); }
template <auto hook> void confirm(W&, Touch*) { confirmSound(), (hudHooks().*hook)(); }
template <int resource> void openItems(W&, Touch*) { confirmSound(), openResourceItems(resource); }

bool always() { return true; }
bool never() { return false; }
bool hasWorld() { return features::scene(kWorld); }
bool sellsGold() { return uiHooks().hasGoldStore() && data().publishRegion != "common"; }
bool hasQuests() { return UIComponent::getInstance()->isQuestIconVisible(); }
bool hasChapters() { return hasQuests() && quests().inChapter; }
bool hasPlainQuests() { return hasQuests() && !quests().inChapter; }
bool hasOffers() { return has<&H::openOffers>() && !isWindowOpen(); }
bool explainsAlarm() { return has<&H::openWatchtower>() || hudHooks().isDefenceRunning(); }

void switchScene(W& hud, Touch*) {
    if (sceneId() == kCity || sceneId() == kIsland) return hud.enterWorldMap();
    hud.OnHomeBackBtnClick();
    reportScreen("Home");
}
void buyGold(W& hud, Touch*) { CCCommonUtils::recordStepByHttp("2", "function"), hud.onGoldBuyBtnClick(); }
void openOffers(W&, Touch*) { hudHooks().openOffers(), CCCommonUtils::recordStepByHttp("1", "function"); }
void showChapter(W&, Touch*) { openChapter(), tellGuide("UI_target"); }
void swipeChat(W& hud, Touch* touch) { hud.onChatTouch(touch); }

// clang-format off
constexpr Area areas[] = {  // the first hit wins
    // node,               kind,     leads somewhere,            does,                             screen,     mark
    {"m_kuangbg",          kDisplay, always,                     [](W&, Touch*) {}},  // the banner hides quest and chat
    {"m_mailBG",           kMenu,    always,                     run<&W::onMailClick>,             "Mail",     "m_mailclick"},
    {"m_vipNode",          kButton,  always,                     run<&W::onVipBtnClick>,           "VIP"},
    {"m_woodBarNode",      kStore,   always,                     openItems<0>,                     "Rsrcbar"},
    {"m_playerBG",         kDisplay, has<&H::openProfile>,       run<&W::onFaceClick>,             "PInfo"},
    {"m_chatBG",           kSwipe,   always,                     swipeChat,                        "Chat"},
    {"m_quest",            kMenu,    has<&H::openHeroes>,        open<&H::openHeroes>},
    {"m_stoneBarNode",     kStore,   always,                     openItems<1>,                     "Rsrcbar"},
    {"m_foodBarNode",      kStore,   always,                     openItems<3>,                     "Rsrcbar"},
    {"m_ironBarNode",      kStore,   always,                     openItems<2>,                     "Rsrcbar"},
    {"m_homeBG",           kMenu,    hasWorld,                   switchScene},
    {"m_storeBG",          kMenu,    always,                     run<&W::onStoreBtnClick>,         nullptr,    "m_storeclick"},
    {"m_allianceKuang",    kMenu,    has<&H::openAlliance>,      run<&W::onAllianceBtnClick>,      "Alliance"},
    {"m_configSet",        kButton,  has<&H::openSettings>,      confirm<&H::openSettings>},
    {"m_questGotoBg",      kQuest,   hasQuests,                  run<&W::onQuestBtnClick>},
    {"m_questReceiveBg",   kQuest,   hasQuests,                  run<&W::onQuestBtnClick>},
    {"m_bigKuang",         kDisplay, hasChapters,                showChapter},
    {"m_mailBGNew",        kDisplay, hasQuests,                  run<&W::showQuest>},
    {"m_questBG",          kQuest,   hasPlainQuests,             run<&W::onQuestBtnClick>},
    {"m_rechargeNode",     kDisplay, hasOffers,                  openOffers,                       "Gift"},
    {"m_skillBG",          kDisplay, has<&H::openSkills>,        confirm<&H::openSkills>,          nullptr,    "m_skillclick"},
    {"m_faveBG",           kDisplay, has<&H::openFavorites>,     open<&H::openFavorites>},
    {"m_miniBG",           kDisplay, has<&H::openMiniMap>,       open<&H::openMiniMap>},
    {"m_fireNode",         kDisplay, never,                      nullptr},
    {"m_newuserHelpBG",    kDisplay, has<&H::openNewUserHelp>,   run<&W::onNewUserHelpClick>,      "HnSQmark"},
    {"m_watchNode",        kDisplay, explainsAlarm,              run<&W::onWatchClick>,            "Alert"},
    {"m_greenWatchNode",   kDisplay, explainsAlarm,              run<&W::onWatchClick>,            "Alert"},
    {"m_powerTouchNode",   kDisplay, always,                     [](W&, Touch*) { openTroops(); }, "Power"},
    {"m_allianceHelpAll",  kDisplay, always,                     [](W&, Touch*) { openAllianceHelp(); }, "Alliancehelp"},
    {"m_nodeGoldIconTouch", kDisplay, sellsGold,                 buyGold},
    {"m_reportNode",       kDisplay, has<&H::openMonsterReport>, open<&H::openMonsterReport>},
    {"m_openQueueNode",    kDisplay, always,                     run<&W::onQueueAnimation>},
    {"m_healthNode",       kButton,  has<&H::openHealth>,        open<&H::openHealth>},
    {"m_rechargeInfoNode", kDisplay, never,                      nullptr},
};
// clang-format on
constexpr float kSlop = 30;
}

void HudAreas::bind(const Layout& layout) {
    using P = HudAreas;
    // clang-format off
    static constexpr Binding<W> table[] = {
        {"m_menuBG", &P::m_menuBG},                 {"m_statusBtn", &P::m_statusBtn},         {"onStatusClick", &P::onStatusClick},
        {"onActivityClick", &P::onActivityClick},   {"onWorldFindClick", &P::onWorldFindClick}, {"onGoHomeClick", &P::onGoHomeClick},
    };
    // clang-format on
    layout.bind(m_hud, table);
    for (const Area& area : areas) m_areas.push_back({member(layout, area.node), area.mark ? member(layout, area.mark) : nullptr});
}

void HudAreas::start() {
    m_observers.on("msgSceneChangeFinish", [this] { setCanTouch(true); });  // whoever took the touches away went with the old scene
}

void HudAreas::showAreas() {
    bool hasMenu = false;
    for (size_t i = 0; i < std::size(areas); ++i) {
        const Area& area = areas[i];
        if (area.kind == kButton || area.kind == kMenu || area.kind == kSwipe) m_areas[i].node->setVisible(area.isOpen());
        hasMenu |= area.kind == kMenu && area.isOpen();
    }
    m_menuBG->setVisible(hasMenu);
    m_statusBtn->setVisible(true);
}

// --- touches

void HudAreas::setCanTouch(bool can) {
    if (can == isCanTouch()) return;
    if (can) return std::exchange(m_cover, nullptr)->removeFromParent();
    m_cover = CCModelLayer::create();  // over buttons and cells too, which hear before the HUD does
    m_cover->setContentSize(m_node->getContentSize());
    m_node->addChild(m_cover, INT_MAX);
}

bool HudAreas::press(Touch* touch) {
    postNotification("msg_quest_vaz_cancel");
    if (sceneId() == kCity) hideCityArrows();
    if (sceneId() == kWorld && hudHooks().mapTakesTouch(touch)) return false;

    bool covered = false;  // what lies under a display is not meant
    for (size_t i = 0; i < std::size(areas); ++i) {
        auto& [node, mark] = m_areas[i];
        if (!node->hasVisibleParents() || !isTouchInside(node, touch)) continue;
        covered = true;
        if (!areas[i].isOpen() || m_touch) continue;
        m_touch = touch;
        m_target = i;
        if (mark) mark->setVisible(true);
        if (areas[i].kind == kStore) m_glow = HudEffects::createLightSprite(node, Vec2(node->getContentSize()) / 2);
        if (areas[i].kind == kQuest) m_hud.pressQuestButtons(true);
    }
    return covered;
}

void HudAreas::lift(Touch* touch, bool cancelled) {
    if (touch != m_touch) return;
    const CCSafeObject<Touch> kept = std::exchange(m_touch, nullptr);
    const Area& area = areas[m_target];
    if (Node* mark = m_areas[m_target].mark) mark->setVisible(false);
    if (auto glow = std::exchange(m_glow, nullptr)) glow->removeFromParent();
    if (area.kind == kQuest) m_hud.pressQuestButtons(false);
    // A window may have come over it while the finger was down.
    if (cancelled || !isCanTouch() || !m_areas[m_target].node->hasVisibleParents() || !area.isOpen()) return;

    m_hud.onCancelMoveBuild();
    const Vec2 moved = touch->getLocation() - touch->getStartLocation();
    if (area.kind != kSwipe && std::max(std::abs(moved.x), std::abs(moved.y)) > kSlop + 0.01f) return;
    area.act(m_hud, touch);
    if (area.screen) reportScreen(area.screen);
}

// --- where they lead

void HudAreas::enterWorldMap() {
    closeAllWindows();
    SceneController::getInstance()->gotoScene(kWorld);
    tellGuide("UI_world_go");
    m_hud.hideFlyArrow();
    m_hud.calmZombieAlarm();
    m_hud.resetBanner();
    reportScreen("World");
}

void HudAreas::OnHomeBackBtnClick() {
    closeAllWindows();
    hudHooks().leaveWorld();
    tellGuide("UI_world_back");
}

void HudAreas::goTofudao() {
    if (const int needed = FunBuildController::getInstance()->getFuDaoOpenLv(); mainLevel() < needed) return hint(lang("102118", needed));
    auto* packs = DynamicResourceFuDaoController::getInstance();
    if (packs->getNeedDownLoadFileNume(kIslandPacks) > 0) return void(packs->onCheckResReady(kIslandPacks));
    SceneController::getInstance()->setPreSceneId(kIsland);
    OnHomeBackBtnClick();
}

void HudAreas::onGoHomeClick() { postNotification("world.go.home"); }

void HudAreas::onMailClick() {
    m_hud.onCancelMoveBuild();
    confirmSound();
    openMailbox();
    tellGuide("UI_mail");
}

void HudAreas::onVipBtnClick() {
    m_hud.onCancelMoveBuild();
    confirmSound();
    openVip();
}

void HudAreas::onFaceClick() {
    if (hudHooks().renameStep() == 2) hudHooks().setRenameStep(3);
    m_hud.onCancelMoveBuild();
    confirmSound();
    call(hudHooks().openProfile);
}

void HudAreas::onAllianceBtnClick() {
    confirmSound();
    if (CCCommonUtils::checkWangzhan()) return hint(lang("79000005"));
    closeAllWindows();
    call(hudHooks().openAlliance);
}

void HudAreas::onStoreBtnClick() {
    confirmSound();
    closeAllWindows();
    openStore();
    tellGuide("UI_goods");
}

void HudAreas::onGoldBuyBtnClick() {
    if (!sellsGold()) return;
    m_hud.onCancelMoveBuild();
    confirmSound();
    uiHooks().openGoldStore();
    reportScreen("Buydiamond");
}

void HudAreas::onActivityClick() {
    m_hud.onCancelMoveBuild();
    call(hudHooks().openSettings);
}

void HudAreas::onStatusClick() {
    m_hud.onCancelMoveBuild();
    openItemStatusList();
}

void HudAreas::onWorldFindClick() {
    call(hudHooks().openMoveTo);
    reportScreen("Distmark");
}
