/*
 * Fills the window that builds or upgrades one building, on top of what UpgradeWindow does. init
 * sets it up with the maker of requirement rows and fits it to the screen; updateParasInfo shows
 * what the next level brings as gains, unlocks or a unit, or just words, and gives the needs the
 * space that is left; npc adds an adviser and the guide's fire. Much of it turns on isNew(): a new
 * building has no gains or adviser, and is found by its site instead of its id.
 */
#include "BuildUpgradeView.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/utils/configUtils.h"
#include "UpgradeCell.h"
#include "UpgradeGains.h"
#include "UpgradeUnlockCell.h"
#include "controller/platform/SoundController.h"
#include "controller/quests/QuestController.h"
#include "engine/scene/director.h"
#include "records/city/buildingTypes.h"
#include "scene/cropscene/DozizedoBaseScene.h"

using namespace buildingTypes;

constexpr float kUsualSpot = 0.6f;  // of the screen's height

// Looked up by type in npc. A row without a sound speaks only through its text.
constexpr struct Adviser {
    int type;
    const char *picture, *text, *sound = nullptr;
} advisers[] = {
    {kHeadquarters, "guide_allie.png", "100175"},
    {kInstitute, "npc_kxj_big.png", "3040111"},
    {kSoldierCamp, "guide_allie.png", "102058"},
    {kHospital, "guide_allie.png", "102059"},
    {kRadar, "guide_allie.png", "2000252"},
    {kWall, "Zane.png", "102042", "ui_click_levelup_Oliver"},
};

// Quests whose guide sets the main button on fire.
constexpr struct GuidedQuest {
    // All three must fit: `builds` is true if the quest wants the building put up, false if it
    // wants an upgrade.
    std::string_view id;
    int type;
    bool builds;
} guidedQuests[] = {
    {"2200301", kGunneryRange, true},
    {"2200602", kWall, false},
    {"2300102", kHeadquarters, false},
};

void BuildUpgradeView::bindLayout(const Layout& layout) {
    // The base binds its own nodes first; those below are only what this window adds.
    UpgradeWindow::bindLayout(layout);
    BIND_MEMBERS(m_kuang, m_requestlabel, m_unitLabel, npcNode, m_npcDialogNode, m_npcDialogLable);

    // clang-format off
    constexpr const char* names[][4] = {
        {"m_para1Node", "m_para1Name", "m_para1Num",    "m_next1Num"},
        {"m_para2Node", "m_para2Name", "m_para2Num",    "m_next2Num"},
        {"m_para3Node", "m_para3Name", "m_para3Num",    "m_next3Num"},
        {"m_para4Node", "m_para4Name", "m_para4Num",    "m_next4Num"},
        {"m_node1",     "m_output",    "m_text1",       "m_text2"},
        {"m_node2",     "m_capacity",  "m_text11",      "m_text22"},
        {"m_node3",     "m_capacity1", "m_labeltext31", "m_labeltext32"},
        {"m_node4",     "m_capacity2", "m_labeltext41", "m_labeltext42"},
    };
    // clang-format on
    for (int i = 0; i < 8; ++i) {
        // Names stand in the order node, title, now, change, and must match the fields listed
        // here. The first four sets are rows, the rest panels: set 5 goes to m_panels[1].
        const Binding<GainNodes> parts[] = {
            {names[i][0], &GainNodes::node},
            {names[i][1], &GainNodes::title},
            {names[i][2], &GainNodes::now},
            {names[i][3], &GainNodes::change},
        };
        layout.bind(i < 4 ? m_rows[i] : m_panels[i - 4], parts);
    }
}

bool BuildUpgradeView::init(int buildId, int pos) {
    auto makeRow = [](const Need& need) -> RequirementRow* { return UpgradeCell::create(need.kind, need.id, need.amount, need.detail); };
    if (!initWindow({"Upgrade", 55, ScienceRows::all, makeRow}, buildId, pos)) return false;
    // The light moves up by as much as spotHeight exceeds the usual spot. With window and screen
    // both 1200 high that is 766 - 720 = 46, so it stands at 646 instead of the middle, 600.
    const float height = getContentSize().height;
    // The plate hides what this leaves bare.
    getChildByName("spotlight")->setPositionY(height / 2 + spotHeight() - kUsualSpot * height);
    return true;
}

void BuildUpgradeView::onShown() {
    UpgradeWindow::onShown();
    // The window of a building that it needs may have led the camera there.
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown())
        city->onMoveToBuildAndOpen(isNew() ? m_pos : m_buildId, kMoveAbovePlate, 0.25f, false);
}

static float upgradePlateHeight() { return Director::getInstance()->getWinSize().height / 3 + 266; }  // as in the layout

// Keeps the building at least 100 above the plate. At a height of 1200 the plate reaches 666, so
// the spot is 766 instead of 720; at 1500 the usual 900 is above 866 and wins.
float BuildUpgradeView::spotHeight() {
    return std::max(kUsualSpot * Director::getInstance()->getWinSize().height, upgradePlateHeight() + 100);
}

void BuildUpgradeView::npc() {
    const std::string quest = quests().guidedQuest();
    // Set on each call, with false too, so the fire also goes out once the quest no longer fits.
    fireBorder(m_upBtn, std::ranges::any_of(guidedQuests, [&](auto& row) {
                   return row.id == quest && row.type == type() && row.builds == isNew();
               }));

    // A new building is looked up as 0, which stands for no type, so advisers only speak about
    // upgrades.
    auto adviser = std::ranges::find(advisers, isNew() ? 0 : type(), &Adviser::type);
    // Emptied before the early return, or the picture of an earlier call would remain without its
    // words.
    npcNode->removeAllChildren();
    m_npcDialogNode->setVisible(adviser != std::end(advisers));
    if (adviser == std::end(advisers)) return;
    m_npcDialogLable->setString(lang(adviser->text));
    npcNode->addChild(adviserPicture(adviser->picture));
    if (adviser->sound) sounds().playEffects(adviser->sound);
}

void BuildUpgradeView::updateParasInfo(const FunBuildInfo& building) {
    // Panels are asked for only if there are no rows, so the two never show together. A new
    // building gets neither.
    const std::vector<Gain> none, rows = isNew() ? none : rowGains(building),
                                  panels = isNew() || !rows.empty() ? none : panelGains(building);
    const std::vector<std::string> unlocks = nextUnlocks(building);
    showGains(rows, panels);
    showUnlocks(unlocks);
    showUnit();
    // The general message is for when there is nothing particular to list.
    m_nextMsgLabel->setVisible(rows.empty() && panels.empty() && unlocks.empty());

    // Words alone take two lines, and the needs get the rest.
    const bool onlyWords = m_nextMsgLabel->isVisible() && m_soldierId.empty();
    m_nextMsgLabel->setDimensions(onlyWords ? 560 : 430, onlyWords ? 54 : 110);
    m_nextMsgLabel->setPositionY(onlyWords ? 112 : 76);
    // On a screen 1200 high the plate reaches 666: the needs begin at 498 if there are only words,
    // otherwise at 414, which is 84 lower.
    const float top = upgradePlateHeight() - (onlyWords ? 168 : 252);
    m_requestlabel->setPositionY(top + 18);
    setListTop(top);
}

// A null gain hides the node and clears its texts, so nothing of an earlier level is left.
void BuildUpgradeView::GainNodes::show(const Gain* gain) const {
    node->setVisible(gain);
    title->setString(gain ? gain->title : "");
    now->setString(gain ? gain->now : "");
    change->setString(gain ? gain->change : "");
}

// Rows gather about the middle of their area, four a little higher, clear of the needs; panels share its width.
void BuildUpgradeView::showGains(const std::vector<Gain>& rows, const std::vector<Gain>& panels) {
    // Three rows stand at 68, 23 and -22; four at 81, 45, 9 and -27. The `1.f` below keeps the sum
    // in floats, so no rows or a large i can't wrap round below zero.
    const float step = rows.size() > 3 ? 36 : 45, middle = rows.size() > 3 ? 27 : 23;
    // Goes over all places, not only the filled ones, so that those left over are hidden.
    for (size_t i = 0; i < m_rows.size(); ++i) {
        m_rows[i].show(i < rows.size() ? &rows[i] : nullptr);
        m_rows[i].node->setPositionY(middle + step * ((rows.size() - 1.f) / 2 - i));
        m_panels[i].show(i < panels.size() ? &panels[i] : nullptr);
        // Panels split the width into equal parts: two in a width of 600 stand at 200 and 400. The
        // added 1 also keeps an empty list from dividing by zero.
        m_panels[i].node->setPositionX(getContentSize().width * (i + 1) / (panels.size() + 1));
    }
}

void BuildUpgradeView::showUnlocks(const std::vector<std::string>& ids) {
    constexpr float kCellWidth = 90;
    const auto [width, height] = m_cellList->getContentSize();
    // The same gap goes before, between and after the cells: three in a width of 430 leave (430 -
    // 270) / 4 = 40, with centres at 85, 215 and 345. If they need more than the width, the gap
    // turns negative and they overlap evenly.
    const float gap = (width - ids.size() * kCellWidth) / (ids.size() + 1);
    m_cellList->removeAllChildren();
    for (size_t i = 0; i < ids.size(); ++i) {
        Node* cell = UpgradeUnlockCell::create(ids[i]);
        cell->setPosition((i + 1) * (gap + kCellWidth) - kCellWidth / 2, height / 2);
        m_cellList->addChild(cell);
    }
}

void BuildUpgradeView::showUnit() {
    // With a unit to show, its frame and name take the place of the two level labels; the one or
    // the other is visible, not both.
    const bool opensOne = !m_soldierId.empty();
    m_kuang->setVisible(opensOne);
    m_nextLabel->setVisible(!opensOne);  // its hint names the level
    m_nextLvLabel->setVisible(!opensOne);
    // Emptied even when no unit follows, since an earlier call may have left a picture.
    m_iconNode->removeAllChildren();
    m_unitLabel->setString(opensOne ? CCCommonUtils::getNameById(m_soldierId) : "");
    if (!opensOne) return;
    Sprite* picture = unitPicture(m_iconNode->getContentSize().width);
    picture->setPosition(Vec2(m_iconNode->getContentSize()) / 2);
    m_iconNode->addChild(picture);
}
