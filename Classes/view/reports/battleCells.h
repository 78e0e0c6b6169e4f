#pragma once
// The parts of a battle report's page. The older reader shows the same ones with a `CellStyle` of its own.
#include "ReportView.h"
#include "view/mail/ReportColumn.h"

struct CellStyle {
    const char* lossesKey = "105584";
    bool marksCaptives = true, hasCommas = true;
};
constexpr CellStyle kNewStyle{}, kOldStyle{"105544", false, false};

class PlayerInfoCell_New : public Node, public LayoutView {  // one side's losses and kills
public:
    static PlayerInfoCell_New* create(const MailInfo& mail, const ReportSide& side, const CellStyle& style = kNewStyle) {
        return make<PlayerInfoCell_New>(mail, side, style);
    }
    using Node::init;
    bool init(const MailInfo& mail, const ReportSide& side, const CellStyle& style);

private:
    BIND_ALL(m_picNode, m_nameText, m_posText, m_powerText, m_killText, m_killNumText, m_loseText, m_loseNumText, m_woundedText,
             m_woundedNumText, m_surplusText, m_surplusNumText, m_trapLossTxt, m_trapLossNum, m_woundedText2, m_woundedNumText2, m_bossNode,
             m_expBar);
    CCSafeObject<Node> m_picNode, m_bossNode, m_expBar;
    CCSafeObject<CCLabelVQ> m_nameText, m_posText, m_powerText, m_killText, m_killNumText, m_loseText, m_loseNumText, m_woundedText,
        m_woundedNumText, m_surplusText, m_surplusNumText, m_trapLossTxt, m_trapLossNum, m_woundedText2, m_woundedNumText2;
};

class HeroInfoCell_New : public Node, public LayoutView {  // who led a side
public:
    static HeroInfoCell_New* create(const ReportSide& side, const CellStyle& style = kNewStyle) {
        return make<HeroInfoCell_New>(side, style);
    }
    using Node::init;
    bool init(const ReportSide& side, const CellStyle& style);

private:
    BIND_ALL(m_picNode, m_nameText, m_heroNameText, m_heroLevelText, m_promptText, m_heroNode, m_prisonNode, m_heroState);
    CCSafeObject<Node> m_picNode, m_heroNode, m_prisonNode;
    CCSafeObject<CCLabelVQ> m_nameText, m_heroNameText, m_heroLevelText, m_promptText, m_heroState;
};

class MonsterInfoCell_New : public Node, public LayoutView {  // one side of a fight with a horde
public:
    static MonsterInfoCell_New* create(const MailInfo& mail, const ReportSide& side) { return make<MonsterInfoCell_New>(mail, side); }
    using Node::init;
    bool init(const MailInfo& mail, const ReportSide& side);

private:
    BIND_ALL(m_title, m_txt1, m_txt2, m_txt3, m_txtv1, m_txtv2, m_txtv3, m_txtTip, m_posText, m_picNode);
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQ> m_title, m_txt1, m_txt2, m_txt3, m_txtv1, m_txtv2, m_txtv3, m_txtTip, m_posText;
};

// --- sections; null when there is nothing to tell
DetectBgCell* lootSection(const MailInfo& mail);  // rings, each as full as its share of the next power of ten
DetectBgCell* armyAlterLevelView(const BattleReport& report);
DetectBgCell* attributeSection(const BattleReport& report, const CellStyle& style = kNewStyle);

// What helped or hindered each side, the reader's on the left; a tap on a side's signs tells more.
class MailBattleDebuffCell : public Node, public LayoutView {
public:
    static MailBattleDebuffCell* create(const BattleReport& report) { return make<MailBattleDebuffCell>(report); }  // null: nothing did
    using Node::init;
    bool init(const BattleReport& report);

private:
    BIND_ALL(m_leftDebuffNode, m_rightDebuffNode, m_buffDetailNode, m_buffBg, m_buffList);
    void addSigns(Node* holder, const std::vector<ReportBuff>& buffs, bool isRight);
    void showBuffDetail(const std::vector<ReportBuff>& buffs);
    CCSafeObject<Node> m_leftDebuffNode, m_rightDebuffNode, m_buffDetailNode, m_buffBg, m_buffList;
    MixedList m_details;
};

std::string percentOf(long long part, long long whole);  // "30.0%"; of nothing "0.0%"
void openPropertyLegend();
using EffectValues = std::map<int, double>;
void openEffectValues(const EffectValues& attacker, const EffectValues& defender);  // for game masters
EffectValues effectValuesOf(const Array* list);
void viewBattleDetail(const std::string& document);  // the same of a replay's document

// Attributes, details and a chart of both sides. What the open page holds hangs below it, at the column's end.
class BattleReportPageTitle : public Node, public LayoutView {
public:
    static BattleReportPageTitle* create(const BattleReport& report, ReportColumn& column) {
        return make<BattleReportPageTitle>(report, column);
    }
    using Node::init;
    bool init(const BattleReport& report, ReportColumn& column);
    float getPageHeight() const;

private:
    BIND_ALL(m_attrPage, m_detailPage, m_dataPage, m_attrSubNode, m_detailSubNode, m_histogramSubNode, m_tipNode, m_aliveBox, m_killBox,
             m_deadBox, m_hurtBox, m_aliveSelect, m_killSelect, m_deadSelect, m_hurtSelect);
    void openPage(int page);
    void showPartiesInSight();
    void toggle(int figure);
    long long fullScale() const;  // of the chart's bars

    std::optional<BattleReport> m_report;
    ReportColumn* m_column = nullptr;
    Tabs m_tabs;
    Timer m_sight{this};
    int m_page = -1;
    float m_attrHeight = 0, m_detailHeight = 0;
    std::array<bool, ReportRow::figureCount> m_shown{true, true, true, true};
    std::vector<class MailBattleDetailNew*> m_blocks;  // of each party; null: not in sight yet
    std::vector<float> m_tops;
    CCSafeObject<ControlButton> m_attrPage, m_detailPage, m_dataPage;
    CCSafeObject<Node> m_attrSubNode, m_detailSubNode, m_histogramSubNode, m_tipNode, m_aliveBox, m_killBox, m_deadBox, m_hurtBox,
        m_aliveSelect, m_killSelect, m_deadSelect, m_hurtSelect;
};
