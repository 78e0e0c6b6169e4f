#pragma once
// A row of soldiers, traps or a tower: picture, numeral, and its four figures as text or as bars.
#include "records/reports/BattleReport.h"
#include "view/kit/kit.h"

using ShownFigures = std::array<bool, ReportRow::figureCount>;

class DetailBattleCellCCBNew : public Node, public LayoutView {
public:
    static constexpr float kHeight = 120;
    static DetailBattleCellCCBNew* create(const ReportRow& row, bool isStriped) { return make<DetailBattleCellCCBNew>(row, isStriped); }
    using Node::init;
    bool init(const ReportRow& row, bool isStriped);

private:
    BIND_ALL(m_nameTxt, m_numTxt, m_lostTxt, m_killTxt, m_hurtTxt, m_levelSprNode, m_picHead, m_titleBG);
    CCSafeObject<CCLabelVQ> m_nameTxt, m_numTxt, m_lostTxt, m_killTxt, m_hurtTxt;
    CCSafeObject<Node> m_levelSprNode, m_picHead, m_titleBG;
};

class DetailBattlePercentCell : public Node, public LayoutView {
public:
    static DetailBattlePercentCell* create(const ReportRow& row, bool isStriped, const ShownFigures& shown, long long full) {
        return make<DetailBattlePercentCell>(row, isStriped, shown, full);
    }
    using Node::init;
    bool init(const ReportRow& row, bool isStriped, const ShownFigures& shown, long long full);

private:
    BIND_ALL(m_nameTxt, m_levelSprNode, m_picHead, m_titleBG, m_aliveNode, m_killNode, m_deadNode, m_hurtNode);
    void setProgress();
    struct Bar {
        Node* bar;
        CCLabelVQ* number;
        float target;
    };
    std::vector<Bar> m_bars;
    float m_progress = 0;
    Timer m_growth{this};
    CCSafeObject<CCLabelVQ> m_nameTxt;
    CCSafeObject<Node> m_levelSprNode, m_picHead, m_titleBG, m_aliveNode, m_killNode, m_deadNode, m_hurtNode;
};

// Of armies that a scout has seen, or that camp somewhere. A count below 0 isn't known.
class DetectArmyCell : public Node, public LayoutView {
public:
    static constexpr float kHeight = 110;
    static DetectArmyCell* create(const std::string& armyId, int count, bool approximate, const std::string& nameKey = "") {
        return make<DetectArmyCell>(armyId, count, approximate, nameKey);
    }
    using Node::init;
    bool init(const std::string& armyId, int count, bool approximate, const std::string& nameKey);
    void setData(const std::string& armyId, int count, bool approximate);

private:
    BIND_ALL(m_nameText, m_nunText, m_headPicNode, m_levelNode);
    std::string m_nameKey;
    CCSafeObject<CCLabelVQ> m_nameText, m_nunText;
    CCSafeObject<Node> m_headPicNode, m_levelNode;
};

std::string countText(long long count, bool approximate);  // "~12,000"
