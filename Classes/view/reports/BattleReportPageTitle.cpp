#include "MailBattleDetailNew.h"
#include "battleCells.h"

enum Page { kAttributes, kDetails, kData };

bool BattleReportPageTitle::init(const BattleReport& report, ReportColumn& column) {
    if (!load("BattleReportPageTitle")) return false;
    m_report = report;
    m_column = &column;
    if (DetectBgCell* attributes = attributeSection(*m_report)) {
        hang(m_attrSubNode, attributes, DetectBgCell::kWidth / 2, 0);
        m_attrHeight = float(attributes->getBgCellHeight());
    }
    const float switches = m_histogramSubNode->getContentSize().height;
    m_detailHeight = switches;
    for (const ReportParty& party : m_report->parties) {
        m_tops.push_back(m_detailHeight);
        m_detailHeight += MailBattleDetailNew::getMaxHeight(party) + 10;
    }
    m_blocks.resize(m_report->parties.size());

    const std::array boxes = {m_aliveBox, m_killBox, m_deadBox, m_hurtBox};
    for (int i = 0; i < ReportRow::figureCount; ++i) TapArea::over(boxes[i], [this, i] { toggle(i); });
    m_tabs.use({m_attrPage, m_detailPage, m_dataPage}, [this](int page) { openPage(page); });
    m_attrPage->setVisible(m_attrHeight > 0);
    if (m_attrHeight == 0) {
        m_dataPage->setPositionX(m_detailPage->getPositionX());
        m_detailPage->setPosition(m_attrPage->getPosition());
    }
    m_tabs.select(m_attrHeight > 0 ? kAttributes : kDetails);
    m_sight.every(0.02f, [this] { showPartiesInSight(); });
    return true;
}

// What stands above stays in its place: the column grows at its end.
void BattleReportPageTitle::openPage(int page) {
    if (page == m_page) return;
    const float before = m_page < 0 ? 0 : getPageHeight();
    m_page = page;
    if (getParent()) m_column->stretch(getPageHeight() - before);
    m_attrSubNode->setVisible(page == kAttributes);
    m_detailSubNode->setVisible(page != kAttributes);
    m_histogramSubNode->setVisible(page == kData);
    m_tipNode->setVisible(page == kDetails);
    for (MailBattleDetailNew*& block : m_blocks)
        if (block) {
            block->removeFromParent();
            block = nullptr;
        }
    showPartiesInSight();
}

float BattleReportPageTitle::getPageHeight() const { return m_page == kAttributes ? m_attrHeight : m_detailHeight; }

long long BattleReportPageTitle::fullScale() const {
    long long full = 0;
    for (int i = 0; i < ReportRow::figureCount; ++i)
        if (m_shown[i]) full = std::max(full, m_report->most[i]);
    return full;
}

void BattleReportPageTitle::toggle(int figure) {
    m_shown[figure] = !m_shown[figure];
    const std::array marks = {m_aliveSelect, m_killSelect, m_deadSelect, m_hurtSelect};
    marks[figure]->setVisible(m_shown[figure]);
    for (MailBattleDetailNew* block : m_blocks)
        if (block) block->showHistogram(m_shown, fullScale());
}

// A rally's lords are many: each is drawn when he first comes into sight.
void BattleReportPageTitle::showPartiesInSight() {
    if (m_page == kAttributes || !getParent()) return;
    const ScrollView* view = m_column->view();
    const float top = view->convertToWorldSpace({0, view->getViewSize().height}).y, bottom = view->convertToWorldSpace({}).y;
    const float origin = m_detailSubNode->convertToWorldSpace({}).y;
    for (size_t i = 0; i < m_blocks.size(); ++i) {
        const float begins = origin - m_tops[i], ends = begins - MailBattleDetailNew::getMaxHeight(m_report->parties[i]);
        if (m_blocks[i] || begins < bottom - 100 || ends > top + 100) continue;
        m_blocks[i] = MailBattleDetailNew::create(m_report->parties[i]);
        m_blocks[i]->setPosition(0, -m_tops[i]);
        m_detailSubNode->addChild(m_blocks[i]);
        if (m_page == kDetails) m_blocks[i]->showOverViewInfo();
        else m_blocks[i]->showHistogram(m_shown, fullScale());
    }
}
