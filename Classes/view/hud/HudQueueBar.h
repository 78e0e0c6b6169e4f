#pragma once
// Who works on what: builders and researchers in a column that folds, marches in a list on the map; and the hint while a building moves.
#include "HudPart.h"

class BuildQueueCell;

class HudQueueBar : private HudPart {
public:
    using HudPart::HudPart;

    BuildQueueCell* getBuildQueueCell1() const { return buildCell(0); }  // null: there is none
    BuildQueueCell* getBuildQueueCell2() const { return buildCell(1); }
    void updateBuildState(bool shown, int = 0);  // cells whose queue is the same stay
    void SortQueuePosition();
    void onQueueWorkingNum();
    void onQueueAnimation();  // folds or unfolds, unless it is doing so

    void onCreateCropSceneUI();  // the list of marches, and the cells
    bool isGathering() const { return m_hasQueueType14; }
    void onCancelMoveBuild();

    CCSafeObject<Node> m_buildNode;

    // --- for features to come; nobody uses these yet
    void onOpenShowBuildQueue2() { updateBuildState(true); }
    void onGoToBuilding();

protected:
    void bind(const Layout& layout);
    void start();

private:
    struct Slot {
        CCSafeObject<Node> container, cell;
        int qid = 0;
    };
    BuildQueueCell* buildCell(int index) const;
    void fill(int index, int qid);
    std::vector<Node*> column() const;
    void showMarches();
    void onCDExpansion();
    void onShowMoveBuild();

    std::array<Slot, 4> m_slots;  // two builders, two researchers
    std::vector<Node*> m_placed;  // the column as it was laid out last; only compared
    CCSafeObject<Node> m_queues, m_openQueueNode, m_queueUpArrow, m_queueDownArrow, m_queueWorkingBg, m_queueSleepNode;
    CCSafeObject<Node> m_queueCell, m_cdBG, m_expansionNode, m_sprExpansion, m_sprPack, m_MoveBuildMsgNode;
    CCSafeObject<CCLabelVQ> m_queueWorkingLabel, m_lbExpansion, m_moveBuildLabel;
    bool m_folded = false, m_allMarches = false, m_hasQueueType14 = false;
};
