/*
 * Shows the upgrade window of building types that have a row in a fixed adviser table. The
 * requirement rows are handed to the base window at set-up; what is done here is the adviser with
 * his words and sound, and a framed list of what the next level brings. The list is filled first
 * with unlocked things, gains and the unit, and its line count then sets the frame's height and
 * the place of the labels above it. So a new sort of line has to be added before the lines are
 * counted.
 */
#include "BuildUpgradeView2.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/utils/configUtils.h"
#include "UpgradeCell.h"
#include "UpgradeGains.h"
#include "UpgradeUnlockCell.h"
#include "controller/platform/SoundController.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "records/city/buildingTypes.h"

using namespace buildingTypes;

namespace {
constexpr float kLineHeight = 72;

// Without an atlas the picture is a plain frame name, and npc() adds it as it is. With one it is a
// skeleton file that gets animated.
struct AdviserFigure {
    int type;
    const char *text, *sound;
    const char *picture, *atlas = nullptr;  // with an atlas, the picture is a skeleton
};
constexpr AdviserFigure adviserFigures[] = {
    {kMarket, "79010311", "ui_click_levelup_heishi", "Spine/General/g0113.json", "General/g0113.atlas"},
    {kEmbassy, "79010314", "ui_click_levelup_lmdating", "Spine/General/g0114.json", "General/g0114.atlas"},
    {kDepot, "79010305", "ui_click_levelup_junxie", "guide_messenger.png"},
    {kWarRoom, "79010307", "ui_click_levelup_Oliver", "hero0_bust.png"},
    {kTrapWorks, "79010313", "ui_click_levelup_junxie", "hero0_bust.png"},
    {kInfantryBarracks, "79010303", "ui_click_levelup_Gordon", "hero1_bust.png"},
    {kVehicleFactory, "79010302", "ui_click_levelup3", "npc_qb_big.png"},
    {kGunneryRange, "79010304", "ui_click_levelup3", "npc_qb_big.png"},
    {kZombiePens, "79010315", "ui_click_levelup3", "npc_qb_big.png"},
    {kLogisticsService, "79010312", "ui_click_levelup_houqin", "hero1_bust.png"},
    {kAssistanceCentre, "79010306", "ui_click_levelup_Alan", "Spine/General/g0107.json", "General/g0107.atlas"},
    {kDiner, "79010308", "ui_click_levelup_Gordon", "guide_infantry.png"},
};

// Null for a type without a row. isFor() turns that into false, and npc() hides the dialogue on
// it.
const AdviserFigure* adviserOf(int type) { return firstWith(adviserFigures, type, &AdviserFigure::type); }
}

bool BuildUpgradeView2::isFor(int type) { return adviserOf(type); }

void BuildUpgradeView2::bindLayout(const Layout& layout) {
    UpgradeWindow::bindLayout(layout);
    BIND_MEMBERS(m_npc, m_DialogueNode, m_txtNPC, m_CenterSprite);
}

bool BuildUpgradeView2::init(int buildId, int pos) {
    auto makeRow = [](const Need& need) -> RequirementRow* { return UpgradeCellNew::create(need.kind, need.id, need.amount, need.detail); };
    return initWindow({"Upgrade_N", 44, ScienceRows::firstMissing, makeRow}, buildId, pos);
}

void BuildUpgradeView2::npc() {
    const AdviserFigure* adviser = adviserOf(type());
    // The former figure goes first, so a repeated call doesn't stack a second one on it.
    m_npc->removeAllChildren();
    m_DialogueNode->setVisible(adviser);
    if (!adviser) return;
    sounds().playEffects(adviser->sound);
    m_txtNPC->setString(lang(adviser->text));
    play("DialogueIn");
    if (!adviser->atlas) return m_npc->addChild(adviserPicture(adviser->picture));

    auto* figure = VQSkeletonAnimation::createWithFile(adviser->picture, adviser->atlas);
    const Size window = getContentSize();
    figure->setAnimation(0, "standby", true);
    figure->setScale(0.8f);
    figure->setOpacity(20);
    // The end size follows the window's shape: 640 by 1136 has the ratio 1.775 and ends at 0.9,
    // while 768 by 1024 ends near 0.68.
    figure->runAction(Spawn::create(ScaleTo::create(0.1f, 0.9f * window.height / window.width / 1.775f), FadeIn::create(0.1f)));
    m_npc->addChild(figure);
}

void BuildUpgradeView2::updateParasInfo(const FunBuildInfo& building) {
    m_cellList->removeAllChildren();
    auto addLine = [this](const std::string& id) {
        auto* line = UpgradeUnlockCellNew::create(id);
        m_cellList->addChild(line);
        return line;
    };
    // Gains and the unit have no id of an unlocked thing, so their lines carry the building's own.
    const std::string ownId = std::to_string(m_buildId);
    for (const std::string& id : nextUnlocks(building)) addLine(id);
    if (!isNew())
        for (const Gain& gain : panelGains(building)) addLine(ownId)->setThreeTxts(gain.title, gain.now, gain.change);
    if (!m_soldierId.empty()) addLine(ownId)->setIconAndTxt(unitPicture(56), CCCommonUtils::getNameById(m_soldierId));

    int lines = int(m_cellList->getChildrenCount()), below = lines;
    // The first line ends on top: three lines stand at 144, 72 and 0.
    for (auto& line : m_cellList->getChildren()) line->setPosition(0, kLineHeight * --below);
    const std::string hint = m_nextMsgLabel->getString();
    // Words take the room of two lines.
    if (lines == 0 && !hint.empty()) {
        // This line comes after the placing loop, so it needs a place of its own. With no lines
        // there is no unit either, so setKuang() hides the hint's label and the words don't appear
        // twice.
        auto* words = addLine("");
        words->setOneTxts(hint);
        words->setPosition(0, kLineHeight);
        lines = 2;
    }
    setKuang(lines, !m_soldierId.empty());
}

// The frame is as high as its lines, under "Next level" or the hint that names a later one.
void BuildUpgradeView2::setKuang(int lines, bool withHint) {
    // The head is the strip above the lines. Three lines under a "next" text make a frame of 3 *
    // 72 + 50 = 266, with the labels at 216 + 25 = 241.
    const float head = withHint ? 70 : m_nextLabel->getString().empty() ? 0 : 50;
    m_CenterSprite->setVisible(lines > 0);
    m_CenterSprite->setPreferredSize({290, lines * kLineHeight + head});
    m_nextMsgLabel->setVisible(withHint);
    m_nextLabel->setVisible(!withHint);
    m_nextLvLabel->setVisible(!withHint);
    for (Node* label : {m_nextMsgLabel.get(), m_nextLabel.get(), m_nextLvLabel.get()}) label->setPositionY(lines * kLineHeight + head / 2);
}
