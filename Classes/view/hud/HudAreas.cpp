#include "Ext/GUI/CCModelLayer.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/tell.h"
#include "controller/battle/BattleManager.h"
#include "controller/download/DynamicResourceController.h"
#include "controller/platform/loadingRecords.h"
#include "controller/quests/QuestController.h"
#include "controller/world/WorldMap.h"
#include "hudKit.h"
#include "records/core/notices.h"
#include "records/stages/notices.h"
#include "records/world/notices.h"
#include "scene/cropscene/cityCalls.h"
#include "view/account/account.h"
#include "view/alliance/alliance.h"
#include "view/allianceservices/allianceservices.h"
#include "view/heroes/heroes.h"
#include "view/lord/lord.h"
#include "view/mail/mail.h"
#include "view/payment/paymentWindows.h"
#include "view/quests/quests.h"
#include "view/reports/reportWindows.h"
#include "view/stages/defence.h"
#include "view/store/store.h"
#include "view/troops/troops.h"
#include "view/tutorial/tutorial.h"
#include "view/world/world.h"

using namespace hud;

namespace {
enum Kind {
    kPlain,
    kStore,  // glows under the finger
    kQuest,  // lifts the quest's buttons
    kSwipe,  // also for fingers that move
};

struct Area {
    const char* node;
    void (*act)(W&, Touch*);       // null: it only covers what lies below
    const char* screen = nullptr;  // reported after a tap
    const char* mark = nullptr;    // shown under the finger
    Kind kind = kPlain;
    bool (*isOpen)() = [] { return true; };
};

template <auto method> void run(W& hud, Touch*) { (hud.*method)(); }
template <auto view> void open(W&, Touch*) { view(); }
template <auto view> void confirm(W&, Touch*) {
    confirmSound();
    view();
}
template <int resource> void openItems(W&, Touch*) {
    confirmSound();
    openResourceItems(resource);
}

bool sellsGold() { return data().publishRegion != "common"; }
bool hasQuests() { return UIComponent::getInstance()->isQuestIconVisible(); }
bool hasChapters() { return hasQuests() && quests().inChapter; }
bool hasPlainQuests() { return hasQuests() && !quests().inChapter; }
bool hasOffers() { return !isWindowOpen(); }

void switchScene(W& hud, Touch*) {
    if (sceneId() == kCityScene || sceneId() == kIslandScene) return hud.enterWorldMap();
    hud.OnHomeBackBtnClick();
    reportScreen("Home");
}
void buyGold(W& hud, Touch*) {
    CCCommonUtils::recordStepByHttp("2", "function");
    hud.onGoldBuyBtnClick();
}
void showOffers(W& hud, Touch*) {
    if (hud.offersMonthCard()) {
        if (data().monthlyCardSwitch) openMonthCard();
    } else if (!data().exchangeSwitch || !openOffers()) {
        openOffer();
    }
    CCCommonUtils::recordStepByHttp("1", "function");
}
void showChapter(W&, Touch*) {
    openChapter();
    tellGuide("UI_target");
}
void swipeChat(W& hud, Touch* touch) { hud.onChatTouch(touch); }

// clang-format off
constexpr Area areas[] = {  // the first hit wins
    // node,                does,                                   screen,    mark,    kind,   when it leads there
    {"m_kuangbg",           [](W&, Touch*) {}},  // the banner hides quest and chat
    {"m_mailBG",            run<&W::onMailClick>,                   "Mail",    "m_mailclick"},
    {"m_vipNode",           run<&W::onVipBtnClick>,                 "VIP"},
    {"m_woodBarNode",       openItems<0>,                           "Rsrcbar", nullptr, kStore},
    {"m_playerBG",          run<&W::onFaceClick>,                   "PInfo"},
    {"m_chatBG",            swipeChat,                              "Chat",    nullptr, kSwipe},
    {"m_quest",             open<openHeroList>},
    {"m_stoneBarNode",      openItems<1>,                           "Rsrcbar", nullptr, kStore},
    {"m_foodBarNode",       openItems<3>,                           "Rsrcbar", nullptr, kStore},
    {"m_ironBarNode",       openItems<2>,                           "Rsrcbar", nullptr, kStore},
    {"m_homeBG",            switchScene},
    {"m_storeBG",           run<&W::onStoreBtnClick>,               nullptr,   "m_storeclick"},
    {"m_allianceKuang",     run<&W::onAllianceBtnClick>,            "Alliance"},
    {"m_configSet",         confirm<openSuggestions>},
    {"m_questGotoBg",       run<&W::onQuestBtnClick>,               nullptr,   nullptr, kQuest, hasQuests},
    {"m_questReceiveBg",    run<&W::onQuestBtnClick>,               nullptr,   nullptr, kQuest, hasQuests},
    {"m_bigKuang",          showChapter,                            nullptr,   nullptr, kPlain, hasChapters},
    {"m_mailBGNew",         run<&W::showQuest>,                     nullptr,   nullptr, kPlain, hasQuests},
    {"m_questBG",           run<&W::onQuestBtnClick>,               nullptr,   nullptr, kQuest, hasPlainQuests},
    {"m_rechargeNode",      showOffers,                             "Gift",    nullptr, kPlain, hasOffers},
    {"m_skillBG",           confirm<openUseSkill>,                  nullptr,   "m_skillclick"},
    {"m_faveBG",            open<openFavorites>,                    "Favorite"},
    {"m_miniBG",            open<openMinimap>,                      "Map"},
    {"m_fireNode",          nullptr},
    {"m_newuserHelpBG",     run<&W::onNewUserHelpClick>,            "HnSQmark"},
    {"m_watchNode",         run<&W::onWatchClick>,                  "Alert"},
    {"m_greenWatchNode",    run<&W::onWatchClick>,                  "Alert"},
    {"m_powerTouchNode",    open<openTroops>,                       "Power"},
    {"m_allianceHelpAll",   open<openAllianceHelp>,                 "Alliancehelp"},
    {"m_nodeGoldIconTouch", buyGold,                                nullptr,   nullptr, kPlain, sellsGold},
    {"m_reportNode",        open<openHunts>},
    {"m_openQueueNode",     run<&W::onQueueAnimation>},
    {"m_healthNode",        open<openCityHealth>},
    {"m_rechargeInfoNode",  nullptr},
};
// clang-format on
constexpr float kSlop = 30;
}

void HudAreas::bind(const Layout& layout) {
    BIND_PART(onStatusClick, onActivityClick, onWorldFindClick, onGoHomeClick);
    // Our own layout has areas in their place; that of an art pack may have buttons.
    BIND_PART(onMailClick, onVipBtnClick, onFaceClick, onAchievementClick, onShowCountryView, onGeneralGambleClick, onDaibiBtnClick);
    static constexpr Binding<W> table[] = {
        {"onGoldBtnClick", &HudAreas::onGoldBuyBtnClick},
    };
    layout.bind(m_hud, table);
    for (const Area& area : areas)
        m_areas.push_back({memberOf<Node>(layout, area.node), area.mark ? memberOf<Node>(layout, area.mark) : CCSafeObject<Node>()});
}

void HudAreas::start() {
    // Whoever took the touches away went with the old scene.
    m_observers.on(notice::sceneOpened, [this] { setCanTouch(true); });
}

// --- touches

static void addPicturesBelow(const Node& node, const Node* flights, std::vector<Rect>& places) {
    for (const auto& child : node.getChildren()) {
        if (!child->isVisible() || child == flights) continue;
        const Rect box = boxInWindow(*child);
        const auto holdsIt = [&](const Rect& other) { return other.united(box) == other; };
        // The alarm's frame runs round the whole window.
        const bool isFrame = box.size.height > Director::getInstance()->getWinSize().height / 2;
        if (dynamic_cast<Sprite*>(child.get()) && child->getDisplayedOpacity() && !isFrame && std::ranges::none_of(places, holdsIt))
            places.push_back(box);
        addPicturesBelow(*child, flights, places);
    }
}

std::vector<Rect> HudAreas::coveredPlaces() const {
    std::vector<Rect> places;
    // The layout alone: what flies over it is soon gone.
    addPicturesBelow(*m_hud.getChildren().front(), m_hud.m_collectNode, places);
    return places;
}

void HudAreas::setCanTouch(bool can) {
    if (can == isCanTouch()) return;
    if (can) return std::exchange(m_cover, nullptr)->removeFromParent();
    // Over buttons and cells too, which hear before the HUD does.
    m_cover = CCModelLayer::create();
    m_cover->setContentSize(m_node->getContentSize());
    m_node->addChild(m_cover, INT_MAX);
}

bool HudAreas::press(Touch* touch) {
    postNotification(notice::defenceLeft);
    if (sceneId() == kCityScene) hideCityArrows();
    if (sceneId() == kWorldScene && mapTakesTouch(touch)) return false;

    // What lies under a display is not meant.
    bool covered = false;
    for (size_t i = 0; i < std::size(areas); ++i) {
        auto& [node, mark] = m_areas[i];
        if (!node->hasVisibleParents() || !isTouchInside(node, touch)) continue;
        covered = true;
        if (m_touch || !areas[i].act || !areas[i].isOpen()) continue;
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
    goToWorld();
    tellGuide("UI_world_go");
    m_hud.hideFlyArrow();
    m_hud.calmZombieAlarm();
    m_hud.resetBanner();
    reportScreen("World");
}

void HudAreas::OnHomeBackBtnClick() {
    closeAllWindows();
    if (WorldMap* map = WorldMap::shown()) map->leaveWorld();
    tellGuide("UI_world_back");
}

void HudAreas::goTofudao() {
    if (const int needed = buildings().getFuDaoOpenLv(); mainLevel() < needed) return hint(lang("102118", needed));
    if (supportPacks().getNeedDownLoadFileNume(kIslandPacks) > 0) return void(supportPacks().onCheckResReady(kIslandPacks));
    sceneSwitch().setPreSceneId(kIslandScene);
    OnHomeBackBtnClick();
}

void HudAreas::onAchievementClick() {
    onShowCountryView();
    battles().requestBattleInfo();
}
void HudAreas::onShowCountryView() {
    m_hud.onCancelMoveBuild();
    confirmSound();
}
void HudAreas::onDaibiBtnClick() { tell("5000303"); }

void HudAreas::onGoHomeClick() { postNotification(notice::goHome); }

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
    if (renameStage() == 2) renameStage() = 3;
    m_hud.onCancelMoveBuild();
    confirmSound();
    openProfile();
}

void HudAreas::onAllianceBtnClick() {
    confirmSound();
    if (CCCommonUtils::checkWangzhan()) return hint(lang("79000005"));
    closeAllWindows();
    openAlliance();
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
    openGoldStore();
    reportScreen("Buydiamond");
}

void HudAreas::onActivityClick() {
    m_hud.onCancelMoveBuild();
    openSettings();
}

void HudAreas::onStatusClick() {
    m_hud.onCancelMoveBuild();
    openItemStatusList();
}

void HudAreas::onWorldFindClick() {
    openMoveTo();
    reportScreen("Distmark");
}
