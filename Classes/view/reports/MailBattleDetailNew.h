#pragma once
// One lord's soldiers in a battle: as figures, or as bars.
#include "troopRows.h"

class DetailBuffSkillCell : public LayoutCell<DetailBuffSkillCell> {
public:
    static constexpr float kSide = 56;
    bool init() override { return load("DetailBuffSkillCell"); }
    void setData(const ReportBuff& buff) { icon(m_picNode, buff.picture + ".png", 46); }

private:
    BIND_ALL(m_picNode);
    CCSafeObject<Node> m_picNode;
};

class MailBattleDetailNew : public Node, public LayoutView {
public:
    static constexpr float kHeadHeight = 200, kFootHeight = 30;
    static float getMaxHeight(const ReportParty& party) {
        return kHeadHeight + DetailBattleCellCCBNew::kHeight * float(party.rows.size()) + kFootHeight;
    }
    static MailBattleDetailNew* create(const ReportParty& party) { return make<MailBattleDetailNew>(party); }
    using Node::init;
    bool init(const ReportParty& party);

    void showOverViewInfo();
    void showHistogram(const ShownFigures& shown, long long full);  // grows anew each time

private:
    BIND_ALL(m_defTitleBg, m_attTitleBg, m_attTxt, m_nameTxt, m_heroPic, m_heroName, m_infoNode, m_buffDetailNode, m_cellTitle, m_buffDes,
             m_cellIcon, m_noSkillTxt, m_columnsNode, m_rowNode);
    void showBuff(const ReportBuff& buff);
    void closeBuff();

    std::vector<ReportRow> m_rows;
    CCSafeObject<Node> m_defTitleBg, m_attTitleBg, m_heroPic, m_infoNode, m_buffDetailNode, m_cellIcon, m_columnsNode, m_rowNode;
    CCSafeObject<CCLabelVQ> m_attTxt, m_nameTxt, m_heroName, m_cellTitle, m_noSkillTxt;
    CCSafeObject<CCLabelVQTTF> m_buffDes;
    ListOf<DetailBuffSkillCell> m_buffs;
    int m_openBuff = 0;
};
