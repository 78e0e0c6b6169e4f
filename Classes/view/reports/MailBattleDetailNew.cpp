#include "MailBattleDetailNew.h"
#include "view/mail/ReportColumn.h"

bool MailBattleDetailNew::init(const ReportParty& party) {
    if (!load("BattleReportPageDetail")) return false;
    m_rows = party.rows;
    m_attTitleBg->setVisible(party.attacks);
    m_defTitleBg->setVisible(!party.attacks);
    m_attTxt->setString(lang(party.attacks ? "105559" : "105560") + (party.helps ? "(" + lang("77770062") + ")" : ""));
    m_nameTxt->setString(party.name);
    icon(m_heroPic, heroPicture(party.heroId), 96);
    m_heroName->setString(party.heroId.empty() ? lang("170638") : heroName(party.heroId) + "   " + lang("102272", party.heroLevel));

    m_noSkillTxt->setString(lang("199009"));
    m_noSkillTxt->setVisible(party.buffs.empty());
    m_buffs.make(m_infoNode,
                 {DetailBuffSkillCell::kSide, DetailBuffSkillCell::kSide},
                 [this, buffs = party.buffs](int index) { showBuff(buffs[index]); },
                 {.horizontal = true});
    m_buffs.show(party.buffs);
    m_buffDetailNode->setVisible(false);
    // A tap on the box, beside or below it closes it; above it lie the signs.
    constexpr float kFar = 4000;
    TapArea::over(m_buffDetailNode, {-kFar, -kFar, 2 * kFar, kFar + m_buffDetailNode->getContentSize().height}, [this] { closeBuff(); });
    return true;
}

void MailBattleDetailNew::showBuff(const ReportBuff& buff) {
    if (m_openBuff == buff.id) return closeBuff();
    m_openBuff = buff.id;
    m_buffDetailNode->setVisible(true);
    m_cellTitle->setString(buff.name);
    m_buffDes->setString(buff.description);
    icon(m_cellIcon, buff.picture + ".png", 56);
    bringIntoSight(m_buffDetailNode);
}

void MailBattleDetailNew::closeBuff() {
    m_openBuff = 0;
    m_buffDetailNode->setVisible(false);
}

template <class MakeRow> static void fillRows(Node* holder, const std::vector<ReportRow>& rows, MakeRow makeRow) {
    holder->removeAllChildren();
    for (size_t i = 0; i < rows.size(); ++i) {
        Node* row = makeRow(rows[i], i % 2 == 0);
        row->setPosition(0, -DetailBattleCellCCBNew::kHeight * float(i + 1));
        holder->addChild(row);
    }
}

void MailBattleDetailNew::showOverViewInfo() {
    m_columnsNode->setVisible(true);
    fillRows(m_rowNode, m_rows, [](const ReportRow& row, bool isStriped) { return DetailBattleCellCCBNew::create(row, isStriped); });
}

void MailBattleDetailNew::showHistogram(const ShownFigures& shown, long long full) {
    m_columnsNode->setVisible(false);
    fillRows(m_rowNode, m_rows, [&](const ReportRow& row, bool isStriped) {
        return DetailBattlePercentCell::create(row, isStriped, shown, full);
    });
}
