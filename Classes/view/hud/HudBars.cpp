/*
 * Works out which bars of the HUD are visible by recomputing them together instead of switching
 * them one by one. showBars takes a digit from the table for each row, by scene or by window mode,
 * and then lets the record of a view override the result. Windows express their wishes through
 * write, which changes that record and recomputes at once. bind has to run before start, because
 * start measures a bound button and showBars indexes the nodes that bind collected. Sliding and
 * the show and hide timelines run beside this and leave the table's answer alone.
 */
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/events/ActivityController.h"
#include "controller/world/WorldController.h"
#include "hudKit.h"
#include "records/hud/notices.h"
#include "records/mail/MailState.h"
#include "records/mail/notices.h"
#include "records/tutorial/notices.h"
#include "view/equipment/equipment.h"
#include "view/mail/mail.h"
#include "view/tutorial/tutorial.h"

using namespace hud;

namespace {
// Both strings are indexed by column number, so a row needs six scene digits and eight mode
// characters. The condition can only take a bar away: a 0 stays hidden whatever it returns.
struct Bar {
    const char* node;
    const char* scenes;          // 1 shown, 0 hidden
    const char* modes;           // likewise; a dash: as in the scene
    bool (*when)(W&) = nullptr;  // what else it needs
};

// Outside a lesson the first test already decides, so the guide step is looked up only while one
// is running.
bool showsBuilders(W&) { return !isInTutorial() || CCCommonUtils::getPropById(guideStep(), "showBuildQueueNode") == "1"; }
bool showsQuest(W&) { return settings().getBoolForKey("TASK_TIPS_ON", true); }
bool isOutsidePlot(W&) { return session().storyPlot != 1; }
bool showsZombie(W& hud) { return data().monthlyCardSwitch && isOutsidePlot(hud); }
bool showsHelp(W& hud) { return mainLevel() <= 30 && isOutsidePlot(hud) && settings().getBoolForKey("isNewUserHelpOn_" + gameUid(), true); }

// Scenes: city, island, world, battle, any other, and no scene's: after UIHide.
// Modes: panel (0, 3, 100), with gold (4, 8, 9), sacrifice (6), merchant (7), arc (1), zones (10), overlay (2), plain (5).
// clang-format off
constexpr Bar bars[] = {
    {"m_uiTitle",          "000000", "11111000"},
    {"m_inUiTitle",        "111111", "111100-0"},
    {"m_popupReturnBtn",   "000000", "11101000"},
    {"m_popupTitleName",   "000000", "11100000"},
    {"m_popupTitleBg2",    "111111", "11001111"},
    {"m_UserNode",         "111010", "0011-000"},
    {"m_UserResBg",        "111111", "----00--"},
    {"m_otherPartNode",    "111111", "11000011"},
    {"m_goldNewNode",      "111010", "01110000"},
    {"m_rechargeParent",   "111111", "--------", isOutsidePlot},
    {"queues",             "110010", "00000000", showsBuilders},
    {"m_queueNode",        "001000", "00000000"},
    {"m_UIQuestNode",      "100010", "000000-0", showsQuest},
    {"m_mainControlNode",  "111010", "00000010"},
    {"m_gudieHand",        "111010", "00000010"},
    {"m_world",            "110001", "--------"},
    {"m_worldBtnTitle",    "110001", "--------"},
    {"m_homeBack",         "001110", "--------"},
    {"m_homeBackBtnTitle", "001110", "--------"},
    {"m_worldUINode",      "001000", "0000---0"},
    {"m_skillNode",        "001000", "--------"},
    {"m_faveNode",         "001000", "00000000"},
    {"m_miniNode",         "001000", "00000000"},
    {"m_musicZombie",      "100110", "--------", showsZombie},
    {"m_mergeNode",        "111110", "00000000", [](W&) { return events().getMergeActiviySwitch(); }},
    {"m_newuserHelpNode",  "100000", "00000000", showsHelp},
    {"m_overNode",         "100000", "00000000"},
};
// clang-format on
constexpr int kHiddenColumn = 5;

// A scene that is not in the list makes find return the end, which is index 4, the column for any
// other scene. The order of the array must therefore match the order of the scene digits.
int sceneColumn(int scene) {
    constexpr int columns[] = {kCityScene, kIslandScene, kWorldScene, kReplayScene};  // the last column is for all others
    return int(std::ranges::find(columns, scene) - columns);
}

// -1: a mode that nobody knows leaves all as in the scene.
int modeColumn(HudMode mode) {
    // Pairs of mode number and column in the modes string. Mode 9 gives column 1, for example,
    // where m_goldNewNode has a 1 and m_UserNode a 0.
    constexpr std::pair<int, int> columns[] = {
        {0, 0}, {3, 0}, {100, 0}, {4, 1}, {8, 1}, {9, 1}, {6, 2}, {7, 3}, {1, 4}, {10, 5}, {2, 6}, {5, 7}};
    for (auto [type, column] : columns)
        if (type == int(mode)) return column;
    return -1;
}

// Works on a copy, so filling in the mode does not change the view's own record. A mode written by
// showPopupView wins over the view's hudMode(), and no view at all gives a default record.
HudRecord recordOf(PopupBaseView* view) {
    if (!view) return {};
    HudRecord record = view->hudRecord();
    if (!record.mode) record.mode = view->hudMode();
    return record;
}
}

void HudBars::bind(const Layout& layout) {
    BIND_PART(m_upNode, m_mainControlNode, m_UserNode, m_otherPartNode, m_goldNewNode, m_promptNode, m_uiTitle, m_inUiTitle,
              m_popupTitleBg2, m_popupTitleName, m_popupReturnBtn, onPopupReturnClick, m_closeBtn, onCloseBtnClick, m_popupHelp,
              onPopupBtnHelp, m_EquipBagNode, onEquipBagBtnClick, m_EquipCrtNode, onEquipCrtBtnClick, m_delMailOpBtn, onDelMailOPClick,
              m_cancelDelMailBtn, onCancelDelMailClick, m_mailBtnsNode, onDelAllMailClick, onWriteMailBtnClick);
    // Keeps the order of the table, since showBars uses one index for both the row and its node.
    for (const Bar& bar : bars) m_bars.emplace_back(memberOf<Node>(layout, bar.node));
    constexpr std::pair<const char*, float> sliding[] = {{"m_upNode", 130}, {"m_mainControlNode", -172}, {"m_UIQuestNode", -240}};
    // The resting place is read from the layout here, before any slide has moved the node. The
    // other number is how far along y it goes to be out of the way, so m_upNode leaves upwards and
    // the other two downwards.
    for (auto [name, away] : sliding) {
        const CCSafeObject<Node> node = memberOf<Node>(layout, name);
        m_sliders.push_back({node, node->getPosition(), node->getPosition() + Vec2(0, away)});
    }
}

void HudBars::start() {
    // Must be read before the first showBars, which may move the help button 68 to the left or to
    // 116.
    m_helpX = m_popupHelp->getPositionX();
    m_observers.on(notice::viewChanged, [this] { onSceneChanged(); });
    m_observers.on(notice::backButtonDown, [this] { write([](HudRecord& record) { record.backY = -40; }); });
    m_observers.on(notice::backButtonHidden, [this] { write([](HudRecord& record) { record.back = false; }); });
    m_observers.on(notice::showHudButtons, [this] { showGameUIButton(); });
    m_observers.on(notice::hideHudButtons, [this] { hideGameUIButton(); });
    m_observers.on(notice::guideEnded, [this] { showBars(); });  // lessons hide the builders
    showBars();
}

// --- what is there

void HudBars::showBars() {
    // Without such a view the record is a default one and its mode, if unset, gives -1, so the
    // scene digits decide alone.
    const HudRecord record = recordOf(popups().getBarsView());
    // Being hidden replaces only the scene column. A mode digit still counts, so a window can show
    // its bars after UIHide.
    const int scene = m_hidden ? kHiddenColumn : sceneColumn(sceneId()), mode = record.mode ? modeColumn(*record.mode) : -1;
    for (size_t i = 0; i < std::size(bars); ++i) {
        const Bar& bar = bars[i];
        // In the city, m_UserNode has scene digit 1. Mode 4 is column 1, whose 0 hides it; mode 1
        // is column 4, whose dash falls back to the scene and shows it.
        const char shown = mode >= 0 && bar.modes[mode] != '-' ? bar.modes[mode] : bar.scenes[scene];
        // The quest row is recognised by its condition function, so giving that row another
        // function would disconnect showUIQuestNode.
        const bool withheld = !m_showQuestNode && bar.when == showsQuest;
        m_bars[i]->setVisible(shown == '1' && !withheld && (!bar.when || bar.when(m_hud)));
    }
    // These overrides come after the loop, which would otherwise overwrite them. An unset value
    // keeps the table's answer, while a set one, even false, replaces it and also hides
    // m_otherPartNode.
    if (record.resources) {
        m_UserNode->setVisible(*record.resources);
        m_otherPartNode->setVisible(false);
    }
    if (record.gold) m_goldNewNode->setVisible(*record.gold);
    showTitleBar(record);
    m_hud.showStores(record.popupPlaces);
}

void HudBars::showTitleBar(const HudRecord& record) {
    // topBar and back can only remove what the table shows, and titleName can only add. The stores
    // are checked last, so they win over a requested title.
    if (!record.topBar) m_uiTitle->setVisible(false);
    if (!record.back) m_popupReturnBtn->setVisible(false);
    if (record.titleName) m_popupTitleName->setVisible(true);
    // The stores stand where the title would.
    if (record.resources.value_or(false)) {
        m_popupTitleBg2->setVisible(false);
        m_popupTitleName->setVisible(false);
    }
    // Gold alone lies on the title bar.
    m_upNode->setLocalZOrder(m_UserNode->isVisible() ? -1 : 1);
    m_popupTitleName->setString(record.title);
    // A backY of 0 means that no height was asked for. The fallback reads the visibility of
    // m_inUiTitle, which is why the loop in showBars has to run first.
    m_popupReturnBtn->setPosition(41, record.backY ? record.backY : m_inUiTitle->isVisible() ? -35 : -80);
    m_closeBtn->setVisible(record.close);
    modifyTopUIStyle(record.mode == HudMode::alternative);
    m_EquipBagNode->setVisible(record.equipButton == 1);
    m_EquipCrtNode->setVisible(record.equipButton == 2);
    m_popupHelp->setVisible(record.help);
    // Reads the visibility just set above, so the three buttons must be settled before the help
    // button is placed beside them.
    const bool hasNeighbour = std::ranges::any_of(std::initializer_list<Node*>{m_EquipBagNode, m_EquipCrtNode, m_closeBtn},
                                                  [](Node* button) { return button->isVisible(); });
    m_popupHelp->setPositionX(m_goldNewNode->isVisible() ? 116 : hasNeighbour ? m_helpX - 68 : m_helpX);

    // Edit mode belongs to one view. As soon as another one governs the bars it is dropped, and
    // the ordinary mail buttons return.
    if (m_mailEditor && m_mailEditor.get() != popups().getBarsView()) m_mailEditor = {};
    m_mailBtnsNode->setVisible(record.mode == HudMode::mail);
    m_delMailOpBtn->setVisible(!m_mailEditor);
    m_cancelDelMailBtn->setVisible(bool(m_mailEditor));
}

void HudBars::modifyTopUIStyle(int style) {
    // The style starts at 0, so the layout's own sprite stays until a view first asks for the
    // alternative.
    if (m_closeStyle == style) return;
    m_closeStyle = style;
    const char* frame = style ? "u_btn_close.png" : "panel_close_btn.png";
    CCCommonUtils::setButtonSprite(m_closeBtn, frame);
    m_closeBtn->setPreferredSize(CCLoadSprite::createSprite(frame)->getContentSize());
}

void HudBars::onSceneChanged() {
    // Back from the chat or mail screen of the Java part: the game is as it was left.
    if (std::string& module = data().pushLaunchAction; module == "chat" || module == "mail") return module.clear();
    // A UIHide does not outlast the change of scene.
    m_hidden = false;
    m_node->setVisible(true);
    showBars();
    if ((sceneId() == kCityScene || sceneId() == kWorldScene) && data().gameUiVisible) showGameUIButton();
    if (sceneId() != kWorldScene) return;
    // The flag is stored per player, so the sound is played on the first visit to the world
    // outside a lesson and then not again.
    const std::string visited = player().uid + "isFirstPop";
    if (!isInTutorial() && settings().getIntegerForKey(visited) == 0) {
        confirmSound();
        settings().setIntegerForKey(visited, 1);
    }
    // Runs after the check above, so the cleared flag takes effect on the next visit to the world.
    // The exchange makes one rebuild count once.
    if (std::exchange(world().isFirstRebuild, false)) settings().setIntegerForKey(visited, 0);
}

void HudBars::showUIQuestNode(bool show) {
    m_showQuestNode = show;
    showBars();
}

// --- what windows want

void HudBars::write(const std::function<void(HudRecord&)>& change) {
    PopupBaseView* view = popups().getShownView();
    if (!view) return;
    // A dialog begins with what lies below it, and leaves that as it was.
    if (PopupBaseView* below = popups().getBarsView(); below && below != view) view->hudRecord() = recordOf(below);
    // Comes after the copy, which would overwrite it. When the view on top already governs the
    // bars nothing is copied, so its earlier changes survive.
    change(view->hudRecord());
    showBars();
}

// Any number is accepted. One without a column leaves the bars as the scene has them, but still
// keeps hudMode() from being asked.
void HudBars::showPopupView(int type) {
    write([type](HudRecord& record) { record.mode = HudMode(type); });
}
void HudBars::setPopupTitleName(const std::string& title) {
    write([&](HudRecord& record) { record.title = title; });
}
void HudBars::showTitleName() {
    write([](HudRecord& record) { record.titleName = true; });
}
void HudBars::showTopBar() {
    write([](HudRecord& record) { record.topBar = record.back = true; });
}
// Leaves back as it was, so this is not the full reverse of showTopBar, which sets both.
void HudBars::hideTopBar() {
    write([](HudRecord& record) { record.topBar = false; });
}
void HudBars::showPopupHelp(bool show) {
    write([show](HudRecord& record) { record.help = show; });
}
void HudBars::showCloseBtn(bool show) {
    write([show](HudRecord& record) { record.close = show; });
}
void HudBars::showGoldNode() {
    write([](HudRecord& record) { record.gold = true; });
}
void HudBars::setResourceButtonPos(bool popup) {
    write([popup](HudRecord& record) { record.popupPlaces = popup; });
}
void HudBars::showEquipOrBagBtn(int type) {
    write([type](HudRecord& record) { record.equipButton = type; });
}
void HudBars::showResourceBar(bool show, bool withGold) {
    write([=](HudRecord& record) {
        record.resources = show;
        record.gold = withGold;
    });
}

// --- out of the way, and back

void HudBars::UIHide() {
    m_hidden = true;
    // Without this the next UIMove(true) would take the bars for already in and return before
    // lifting m_hidden.
    m_slidIn = false;
    showBars();
}

void HudBars::UIMove(bool in) {
    const bool wasIn = std::exchange(m_slidIn, in);
    // Moving out is merely remembered; the work is done on the change from out to in.
    if (!in || wasIn) return;
    const bool wasHidden = std::exchange(m_hidden, false);
    showBars();
    // If the bars were put away by hideGameUIButton, its counterpart timeline brings them back in
    // place of the slide.
    if (!m_showGameUI) return showGameUIButton();
    for (auto& [node, home, away] : m_sliders) {
        // After UIHide the slide starts from outside. Otherwise it goes on from wherever the node
        // is, and the old action is stopped so that two moves do not compete.
        if (wasHidden) node->setPosition(away);
        node->stopAllActions();
        node->runAction(MoveTo::create(0.3f, home));
    }
}

void HudBars::showGameUIButton() {
    if (!std::exchange(m_showGameUI, true)) m_hud.timelines()->runAnimationsForSequenceNamed("show_gameUI");
}

void HudBars::hideGameUIButton() {
    // The level is tested first, so up to level 30 the flag stays true and the bars stay put.
    if (mainLevel() <= 30 || !std::exchange(m_showGameUI, false)) return;
    m_hud.timelines()->runAnimationsForSequenceNamed("hide_gameUI");

    const std::string key = player().uid + "ShowPromptLabel";
    // Counts from 1, and each showing stores the next number. The tenth stores 11, after which the
    // prompt no longer appears for this player.
    const int times = settings().getIntegerForKey(key, 1);
    if (times < 1 || times > 10) return;
    settings().setIntegerForKey(key, times + 1);
    if (!m_promptNode->getChildrenCount()) {
        auto* label = CCLabelVQ::create(lang("108903"), 20, {m_node->getContentSize().width / 2, 80}, TextHAlignment::center);
        label->setAnchorPoint(kAnchorMiddle);
        m_promptNode->addChild(label);
    }
    // Cancels the delayed hide of an earlier showing, which would cut this one short.
    m_promptNode->stopAllActions();
    m_promptNode->setVisible(true);
    m_promptNode->runAction(Sequence::create(DelayTime::create(2), Hide::create()));
}

// --- the title bar's buttons

void HudBars::onPopupReturnClick() {
    // The exchange empties the map before the loop runs, so a pending save is passed on once even
    // if the button is pressed again.
    for (auto& [uid, save] : std::exchange(mailState().pendingMailSaveMap, {})) ChatServiceNative::setMailSave(uid, save);
    confirmSound();
    if (CCSafeObject<PopupBaseView> view = popups().getCurrentPopupView()) view->BackBtnClick();
}

void HudBars::onCloseBtnClick() {
    tellGuide("SC2_out");
    confirmSound();
    closeAllWindows();
}

void HudBars::onPopupBtnHelp() {
    confirmSound();
    postNotification(notice::helpWanted);
}

void HudBars::onEquipBagBtnClick() {
    confirmSound();
    openWarehouse(true);
}

void HudBars::onEquipCrtBtnClick() {
    // The sound confirms that a forge was opened; a refused click stays silent.
    if (openLastForge()) confirmSound();
}

void HudBars::shineOnBackBtn() {
    // A second call replaces the shine instead of laying another over it.
    removeShineOnBackBtn();
    m_shine = CCLoadSprite::createSprite("ui_select.png");
    m_shine->setScale(0.8f);
    m_shine->setAnchorPoint({0, 1});
    m_shine->runAction(RepeatForever::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f))));
    m_uiTitle->addChild(m_shine);
}

void HudBars::removeShineOnBackBtn() {
    // Does nothing when there is no shine, so it may be called at any time.
    if (auto shine = std::exchange(m_shine, nullptr)) shine->removeFromParent();
}

// --- mail lists

void HudBars::onWriteMailBtnClick() { openMailWriter(); }
void HudBars::onDelAllMailClick() { postNotification("mail_del_all_msg"); }

void HudBars::onDelMailOPClick() {
    // Remembering the view makes showBars swap the delete button for the cancel button. The notice
    // with 1 starts editing, and onCancelDelMailClick sends 0 to end it.
    m_mailEditor = popups().getBarsView();
    showBars();
    postNotification(notice::mailEditing, Integer::create(1));
}

void HudBars::onCancelDelMailClick() {
    m_mailEditor = {};
    showBars();
    postNotification(notice::mailSelectionChanged);
    postNotification(notice::mailEditing, Integer::create(0));
}
