#include "Ext/GUI/CCModelLayer.h"
#include "controller/queue/QueueController.h"
#include "controller/research/ScienceController.h"
#include "engine/base/convert.h"
#include "hudKit.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"
#include "records/research/notices.h"
#include "scene/cropscene/DozizedoBaseScene.h"
#include "view/marches/marches.h"
#include "view/queue/BuildQueueCell.h"
#include "view/research/ScienceQueueCell.h"

using namespace hud;

constexpr int kBuilders = 2, kGathering = 14, kCoverTag = 100;
constexpr float kTop = -190, kRowHeight = 59;

void HudQueueBar::bind(const Layout& layout) {
    BIND_PART(m_buildNode, m_openQueueNode, m_queueSleepNode, m_queueUpArrow, m_queueDownArrow, m_queueWorkingBg, m_queueWorkingLabel,
              m_queueCell, m_cdBG, m_expansionNode, m_lbExpansion, m_sprExpansion, m_sprPack, m_MoveBuildMsgNode, m_moveBuildLabel,
              onCDExpansion);
    static constexpr Binding<W> table[] = {
        {"queues", &HudQueueBar::m_queues},
        {"onCloseNodeClick", &HudQueueBar::onCancelMoveBuild},
    };
    layout.bind(m_hud, table);
}

void HudQueueBar::start() {
    m_observers.on({notice::queueAdded, notice::queueRemoved, notice::queueRented, notice::sceneOpened}, [this] { onCreateCropSceneUI(); });
    m_observers.on({notice::researchHeroShown, notice::sciencesChanged}, [this] { updateBuildState(true); });
    m_observers.on(notice::queueListUnfolded, [this] { SortQueuePosition(); });
    m_observers.on(notice::moveBegun, [this] { onShowMoveBuild(); });
    onCreateCropSceneUI();
}

// --- builders and researchers

BuildQueueCell* HudQueueBar::buildCell(int index) const { return static_cast<BuildQueueCell*>(m_slots[index].cell.get()); }

void HudQueueBar::updateBuildState(bool shown, int) {
    std::vector<int> research;
    queues().getAllQidByTypeAll(queueTypes::kResearch, research);
    research.resize(2, QUEUE_NONE);
    const bool researches = shown && buildings().getBuildNumByType(buildingTypes::kInstitute) > 0;
    fill(0, shown ? BuildQueueCell::kFirst : 0);
    fill(1, shown && mainLevel() >= 3 && queues().getQueueInfoById(BuildQueueCell::kSecond) ? BuildQueueCell::kSecond : 0);
    fill(2, researches ? research[0] : 0);
    fill(3, researches && data().monthlyCardSwitch ? research[1] : 0);
    SortQueuePosition();
}

// Queue id 0: no cell.
void HudQueueBar::fill(int index, int qid) {
    Slot& slot = m_slots[index];
    if (slot.qid == qid) return;
    if (slot.container) slot.container->removeFromParent();
    slot = {.qid = qid};
    m_placed.clear();
    if (qid && index < kBuilders) slot.cell = BuildQueueCell::create(qid);
    else if (qid) slot.cell = ScienceQueueCell::create(qid);
    if (!slot.cell) return;
    slot.container = Node::create();
    slot.container->setContentSize(m_openQueueNode->getContentSize());
    slot.cell->setPosition(Vec2(m_openQueueNode->getContentSize()) / 2);
    slot.container->addChild(slot.cell, 0, index + 1);
    // What a cell says lies over the cells below it.
    m_queues->addChild(slot.container, -index, index + 1);
}

// From the top down, with the handle last.
std::vector<Node*> HudQueueBar::column() const {
    std::vector<Node*> nodes;
    for (const Slot& slot : m_slots)
        if (slot.cell && slot.cell->isVisible()) nodes.push_back(slot.container);
    nodes.push_back(m_openQueueNode);
    return nodes;
}

void HudQueueBar::SortQueuePosition() {
    if (std::vector<Node*> nodes = column(); nodes != m_placed) {
        m_placed = nodes;
        for (int row = 0; Node * node : nodes) {
            node->stopAllActions();
            node->setPosition(0, kTop - (m_folded ? 0 : row++ * m_openQueueNode->getContentSize().height));
            node->setVisible(!m_folded);
        }
        m_openQueueNode->setVisible(nodes.size() > 1);
    }
    onQueueWorkingNum();
}

void HudQueueBar::onQueueAnimation() {
    if (m_queues->getChildByTag(kCoverTag)) return;
    m_folded = !m_folded;
    const std::vector<Node*> nodes = m_placed = column();
    for (int row = 0; Node * node : nodes) {
        const float seconds = 0.1f * (row + 1), wait = 0.1f * (nodes.size() - 1 - row);
        node->stopAllActions();
        node->setVisible(true);
        if (!m_folded)
            node->runAction(EaseBackOut::create(MoveTo::create(seconds, {0, kTop - row * m_openQueueNode->getContentSize().height})));
        else
            node->runAction(Sequence::create(
                DelayTime::create(wait), MoveTo::create(seconds, {0, kTop}), node == m_openQueueNode ? Show::create() : Hide::create()));
        ++row;
    }
    // Cells pass under the finger that has just tapped the handle.
    const Size cell = m_openQueueNode->getContentSize();
    auto* cover = CCModelLayer::create();
    cover->setRestraintTouchInside(true);
    cover->setContentSize({cell.width, cell.height * nodes.size()});
    cover->setPosition(0, kTop - cell.height * (nodes.size() - 1));
    cover->runAction(Sequence::create(DelayTime::create(0.1f * nodes.size()), RemoveSelf::create()));
    m_queues->addChild(cover, 1, kCoverTag);
    onQueueWorkingNum();
}

// The handle tells how many are at work; folded, also that all sleep.
void HudQueueBar::onQueueWorkingNum() {
    int working = 0;
    for (int i = 0; i < int(m_slots.size()); ++i)
        if (m_slots[i].cell)
            working += i < kBuilders ? buildCell(i)->getCurrState() == BuildQueueCell::kWorking
                                     : static_cast<ScienceQueueCell*>(m_slots[i].cell.get())->getCurrState() == ScienceQueueCell::kWorking;
    const bool sleeps = m_folded && working == 0;
    m_queueWorkingLabel->setString(CC_ITOA(working));
    m_queueWorkingLabel->setVisible(working > 0);
    m_queueWorkingBg->setVisible(m_folded && working > 0);
    m_queueUpArrow->setVisible(!m_folded);
    m_queueUpArrow->setPositionX(working > 0 ? m_queueWorkingBg->getPositionX() : m_queueDownArrow->getPositionX());
    m_queueDownArrow->setVisible(m_folded);
    if (!sleeps) m_queueSleepNode->removeAllChildren();
    else if (!m_queueSleepNode->getChildrenCount()) CCBLoadFile("QueueSleep", m_queueSleepNode);
}

void HudQueueBar::onGoToBuilding() {
    const QueueInfo* first = queues().getQueueInfoById(queues().getMinTimeQidByType(queueTypes::kBuilding));
    if (auto* city = DozizedoBaseScene::shown(); city && first) city->onMoveToBuildAndOpen(toInt(first->key), kMoveKeepScale, 0.25f, false);
}

// --- marches

void HudQueueBar::onCreateCropSceneUI() {
    showMarches();
    updateBuildState(true);
}

void HudQueueBar::showMarches() {
    m_queueCell->removeAllChildren();
    int count = 0;
    bool gathers = false;
    for (auto& [qid, queue] : queueState().queueMap) {
        if (!queue.isShowProgress() || queue.finishTime <= queue.getTime()) continue;
        gathers |= queue.type == kGathering;
        if (Node* row = m_allMarches || count < 2 ? createMarchRow(qid) : nullptr) {
            row->setPosition(0, -kRowHeight * count);
            m_queueCell->addChild(row, 0, qid);
        }
        ++count;
    }
    if (m_hasQueueType14 != gathers) {
        m_hasQueueType14 = gathers;
        if (m_hud.getIsInit()) m_hud.onQuestStateUpdate();
    }

    const int rows = m_allMarches ? count : std::min(count, 2);
    m_cdBG->setVisible(count > 0);
    m_cdBG->setContentSize({m_cdBG->getContentSize().width, rows * kRowHeight});
    m_expansionNode->setVisible(count > 2);
    m_expansionNode->setPosition(0, m_cdBG->getPositionY() - (rows - 2) * kRowHeight);
    m_sprExpansion->setVisible(!m_allMarches);
    m_sprPack->setVisible(m_allMarches);
    if (count > 2) m_lbExpansion->setString(m_allMarches ? lang("105690") : fmt::format("{} {}", count - 2, lang("102162")));
}

void HudQueueBar::onCDExpansion() {
    onCancelMoveBuild();
    m_allMarches = !m_allMarches;
    showMarches();
    popups().restUnderFinger();  // a march's row comes up there, or the map
}

// --- a building moves

void HudQueueBar::onShowMoveBuild() {
    m_MoveBuildMsgNode->setVisible(true);
    m_moveBuildLabel->setString(lang(buildings().getMovePositions().empty() ? "102366" : "102368"));
}

void HudQueueBar::onCancelMoveBuild() {
    if (!m_MoveBuildMsgNode->isVisible()) return;
    m_MoveBuildMsgNode->setVisible(false);
    buildings().CancelMoveBuild();
}
