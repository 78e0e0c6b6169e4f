// What a march has found in a ruin or a lonely place, and whom it has lost.
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "exploration.h"
#include "records/world/worldGrid.h"
#include "view/reports/ReportView.h"
#include "view/reports/reportRows.h"

class ExplorePopUpView : public ReportView {
public:
    static ExplorePopUpView* create(MailInfo& mail) { return make<ExplorePopUpView>(mail); }
    using ReportView::init;
    bool init(MailInfo& mail) { return loadFor(mail, "ExploreMailView"); }

private:
    void fillHeader() override {
        m_shareBtn->setVisible(false);
        m_shareWorldBtn->setVisible(false);
        setTitleName(lang("108675"));
        showEvent("Mail_caiji.png",
                  lang("108675"),
                  m_info->isReadContent ? lang("105561", written::countdown(m_info->exploredTime)) : lang("108655"));
        if (m_info->explorePoint > 0) showPlace("", placeAt(m_info->explorePoint, m_info->warServerId));
    }

    void fillReport() override {
        if (const Rewards found = rewardsOf(m_info->exploreReward); !found.empty()) {
            DetectBgCell* section = DetectBgCell::create(lang("105562"));
            for (const Reward& reward : found) section->addRow(RewardLine::create(reward));
            m_column.add(section, 30);
        } else addNote(lang("explore_nothing"));
        const auto* lost = dynamic_cast<Dictionary*>(m_info->trap.get());
        if (!lost || lost->count() == 0) return;
        DetectBgCell* section = DetectBgCell::create(lang("105545"));
        for (auto& [unit, count] : *lost)
            if (auto* value = dynamic_cast<ValueObject*>(count))
                section->addRow(TextRow::create(CCCommonUtils::getNameById(std::string(unit.view())), written::count(value->longValue())));
        m_column.add(section, 30);
    }
};

PopupBaseView* makeExpeditionReport(MailInfo& mail) { return ExplorePopUpView::create(mail); }
