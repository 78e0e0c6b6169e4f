/*
 * Offers the building types for one empty site in an arc and opens BuildUpgradeView for the chosen
 * one. updateInfo fixes the list once, with a type wanted by the guide or a quest in the middle;
 * showTypes makes the arc from it, and refeash shows one type's details and its preview in the
 * city. An index always means a place in m_buildIds, for the arc and for refeash alike. The guide
 * drives the menu through getGuideNode and gets its answers through tellGuide.
 */
#include "BuildListView.h"
#include "BuildUpgradeView.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/notices.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/platform/GATrackingController.h"
#include "controller/quests/QuestController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/scene/actions.h"
#include "records/hud/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/tutorial/tutorial.h"
#include <deque>

using namespace buildingTypes;
using CCCommonUtils::getPropById;

constexpr int kListSpotAbovePlate = 5;

// A row bars building when either its site or its type is concerned and its switch is closed; see
// isSwitchedOff.
constexpr struct IslandSite {
    int site, type;
    const char* switchName;
} islandSites[] = {
    {106, kMissileSilo, "zone1_missilelauncher_switch"},
    {107, kHireCamp, "mercenary_building_switch"},
    {108, kAirDefence, "zone1_antimissile_switch"},
};

static int mostOf(int type) { return toInt(getPropById(std::to_string(type), "num")); }  // 0: any number

// Stops a running pop first, so quick swipes don't leave two scalings at work on one node. With
// height 0 the node grows from nothing, with 1 it only unfolds sideways.
static void popIn(Node* node, float height) {
    node->stopAllActions();
    node->setScaleX(0);
    node->setScaleY(height);
    node->runAction(EaseElasticIn::create(ScaleTo::create(0.3f, 1)));
}

void BuildListView::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_upNode, m_titleLvNode, m_titleLvBG, m_nameLabel, m_numLabel, m_desLabel, m_lockLabel, m_arcNode, m_btnNode1, m_upBtn,
                 onCreateOrUpClick);
}

bool BuildListView::init(int pos) {
    if (!ArcPopupBaseView::init(kListSpotAbovePlate, 1) || !load("OptBuildView02", {common(11), common(17)})) return false;
    // Must be set before updateInfo, which asks for this site's types.
    m_pos = pos;
    hudRecord().resources = false;
    // Only a tap closes the menu; a swipe that ends outside m_upNode doesn't.
    setModelLayerTouchCallback(live([this](Touch* touch) {
        if (touch->isTap() && !isTouchInside(m_upNode, touch)) onCloseView();
    }));
    popIn(m_btnNode1, 0);
    updateInfo();
    return true;
}

void BuildListView::onShown() {
    // Afterwards the camera goes back to where it was.
    popups().cityBuildIndex = -1;
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    // False the first time, when init has just built the arc. On a later showing, such as after
    // the upgrade window closes, the locks are read again and the camera returns to the site.
    if (std::exchange(m_wasShown, true)) {
        showTypes();  // what one of them needed may have been built meanwhile
        if (city) city->onMoveToBuildAndOpen(m_pos, kMoveAboveMenu, 0.25f, false);
    }
    // It stays in its place when the window opens.
    postNotification(notice::backButtonDown);
    m_initEnded = false;
    // Until this fires, getGuideNode won't turn the menu to a type. Each showing starts the wait
    // anew.
    m_opening.once(0.5f, [this] { m_initEnded = true; });
    tracking().changeScreen(isInnerBuilding() ? "BlockFnctnl" : "BlockRsrc");
}

// Those that can be built come first. One site is kept for the vehicle factory, and it stands nowhere else.
static std::vector<int> offeredTypes(int pos) {
    DozizedoScene* city = DozizedoScene::shown();
    // Without a shown city no site counts as kept, so the vehicle factory isn't offered.
    const bool kept = city && pos == city->getCheBuildTileId();
    std::vector<int> types;
    for (const std::string& id : CCCommonUtils::splitString(buildings().orderBuild(buildings().getBuildByPos(pos)), ";")) {
        const int type = toInt(id);
        if (getPropById(id, "name").empty()) logWarn("site {} offers {}, which isn't in the configuration", pos, id);
        else if ((type == kArmory || kept == (type == kVehicleFactory)) && buildings().hasRoomFor(type)) types.push_back(type);
    }
    return types;
}

// The chosen one rests in the middle of the screen, so the row begins there and grows to both sides.
static std::vector<int> spreadFromMiddle(const std::vector<int>& types) {
    // Types A B C D E become D B A C E: even places go to the back, odd ones to the front. The
    // first type thus lands at index size / 2, here 2.
    std::deque<int> row;
    for (size_t i = 0; i < types.size(); ++i)
        if (i % 2) row.push_front(types[i]);  // the last one stands leftmost
        else row.push_back(types[i]);
    return {row.begin(), row.end()};
}

void BuildListView::updateInfo() {
    std::vector<int> types = offeredTypes(m_pos);
    // Read and cleared in one go, so a quest's wish counts for one opening, even if the guide's
    // wish overrules it.
    const int wantedByQuest = std::exchange(quests().buildingToChoose, 0);
    const int wantedByGuide = buildingWantedByGuide(), wanted = wantedByGuide > 0 ? wantedByGuide : wantedByQuest;
    // Brings the wanted type to the front and keeps the order of the rest: with 3 wanted, 1 2 3 4
    // becomes 3 1 2 4. A type that isn't offered changes nothing.
    if (auto found = std::ranges::find(types, wanted); found != types.end()) std::rotate(types.begin(), found, found + 1);
    m_buildIds = spreadFromMiddle(types);
    // Stays disabled if the site has nothing to offer, since refeash, which could enable it, isn't
    // called then.
    m_upBtn->setEnabled(false);
    m_titleLvBG->setVisible(false);
    if (types.empty()) logWarn("site {} has nothing to offer", m_pos);
    else m_selectedId = types[0];
    showTypes();
}

void BuildListView::showTypes() {
    // The selection survives a rebuild because it is looked up by type. -1 stands for an empty
    // list.
    const int chosen = m_buildIds.empty() ? -1 : int(std::ranges::find(m_buildIds, m_selectedId) - m_buildIds.begin());
    Array* items = Array::create();
    for (int type : m_buildIds) {
        auto* item = autoreleased(new ArcInfo);
        item->index = int(items->count());
        item->title = CCCommonUtils::getNameById(std::to_string(type));
        item->iconName = buildingPicture(type);
        // A locked type is grayed but can still be chosen, so that refeash can tell what it lacks.
        item->isGray = !lockOf(type).empty();
        item->maxSize = 100;
        items->addObject(item);
    }
    m_arcNode->removeAllChildren();
    m_arcView = ArcScrollView::create(items, 2, chosen, kBuildCells);
    m_arcView->setCallback(this, &BuildListView::arcButtonClick);
    m_arcNode->addChild(m_arcView);
    if (chosen >= 0) refeash(chosen);
}

// Site and type are tested separately: a closed switch bars its site for whatever is chosen, and
// its type on whatever site.
bool BuildListView::isSwitchedOff() const {
    return std::ranges::any_of(islandSites, [this](const IslandSite& row) {
        return (row.site == m_pos || row.type == m_selectedId) && !CCCommonUtils::checkIsOpenByKey(row.switchName);
    });
}

// The index isn't checked here; callers make sure that it lies within m_buildIds.
void BuildListView::refeash(int index) {
    m_selectedId = m_buildIds[index];
    const std::string id = std::to_string(m_selectedId), lock = lockOf(m_selectedId);
    const int most = mostOf(m_selectedId), built = buildings().getBuildNumByType(m_selectedId);
    const bool switchedOff = isSwitchedOff();
    m_nameLabel->setString(CCCommonUtils::getNameById(id));
    m_desLabel->setString(lang(getPropById(id, "destip")));
    m_lockLabel->setString(switchedOff ? "" : lock);
    m_titleLvBG->setVisible(most > 1);
    m_numLabel->setString(most > 1 ? lang("102167", built, most) : "");
    // A limit counts only above 1: with 5 allowed, 4 built leaves the button on and 5 turns it
    // off. A lock doesn't disable it, only a closed switch or a reached limit does.
    m_upBtn->setEnabled(!switchedOff && (most <= 1 || built < most));
    // Dark, it still leads to what is missing.
    const char* look = lock.empty() ? "btn_blue.png" : "btn_dark.png";
    m_upBtn->setBackgroundSpriteForState(CCLoadSprite::createScale9Sprite(look), ControlState::normal);
    fireBorder(m_upBtn, m_selectedId == kGunneryRange && quests().guidedQuest() == "2200301");
    showPreview();

    popIn(m_titleLvNode, 1);
    for (Node* node : std::initializer_list<Node*>{m_titleLvBG, m_nameLabel, m_desLabel, m_lockLabel, m_numLabel}) {
        // A swipe may come before the last fade has ended; without the stop, two fades would run
        // on the same node.
        node->stopAllActions();
        node->setOpacity(0);
        node->runAction(FadeIn::create(0.5f));
    }
}

void BuildListView::showPreview() {
    DozizedoBaseScene* city = DozizedoBaseScene::shown();
    if (!city) return;
    // The site shows one preview at a time, so that of the former type goes first.
    city->hideTmpBuild(m_pos);
    city->showTmpBuild(m_pos, m_selectedId);
}

void BuildListView::arcButtonClick() {
    const int index = m_arcView->getSelectedIndex();
    if (index < 0 || index >= int(m_buildIds.size())) return;
    // A tap on the type already shown skips the refresh and its animations, but may still answer
    // the guide below.
    if (m_buildIds[index] != m_selectedId) refeash(index);
    if (m_selectedId != m_guideTargetId) return;
    play("Loop");
    tellGuide(fmt::format("LI_{}", m_selectedId));
}

// Asking for a type has effects: it remembers the target for arcButtonClick, turns the menu and
// tells the guide "LI_" with the type, then returns null because the work is done. It also returns
// null, telling nothing, during the opening and for a type that isn't offered. "build" works at
// any time.
Node* BuildListView::getGuideNode(const std::string& name) {
    if (name == "build") return m_upBtn;
    if (!m_initEnded) return nullptr;
    m_guideTargetId = toInt(name);
    const int index = int(std::ranges::find(m_buildIds, m_guideTargetId) - m_buildIds.begin());
    if (index == int(m_buildIds.size())) return nullptr;
    if (m_selectedId != m_guideTargetId) {
        m_arcView->setShowPos(index);
        refeash(index);
    }
    tellGuide(fmt::format("LI_{}", m_selectedId));
    return nullptr;
}

void BuildListView::onCreateOrUpClick() {
    openPanel(BuildUpgradeView::create(m_selectedId, m_pos));
    tellGuide("LI_build");
}

void BuildListView::onCloseView() {
    postNotification(notice::cityViewBack);
    // The preview belongs to the city, not to this window, so it would stay on the site if it
    // weren't taken away here.
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown()) city->hideTmpBuild(m_pos);
    closeSelf();
}
