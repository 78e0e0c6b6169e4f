#pragma once
// One report of a list. Its lines give both its height and what it shows.
#include "ReportView.h"
#include "records/mail/MailGroups.h"
#include "reportRows.h"

struct ReportLine {
    float height;
    std::function<Node*()> make;  // as wide as a section
};
struct ReportCardData {
    std::string title;
    int time = 0;
    std::vector<ReportLine> lines;
    std::optional<Color3B> barColour = {};
};

class ReportCard : public TableViewCell {
public:
    static constexpr float kBarHeight = 42, kGap = 15;
    static ReportCard* create() { return createNode<ReportCard>(); }
    static float heightOf(const ReportCardData& data);
    void setData(const ReportCardData& data);
};

std::string fieldName(int level, int resource);  // "Lv. 3 Oil field"; an alliance's mine has no level

// What the cards of each list say.
ReportCardData cardOf(const MailResourceInfo& harvest, MailGroupInfo& group);
ReportCardData cardOf(const MailResourceHelpInfo& goods, MailGroupInfo& group);
ReportCardData cardOf(const MailMonsterInfo& hunt, MailGroupInfo& group);
ReportCardData cardOf(const MailHeiqishiInfo& wave, MailGroupInfo& group);
ReportCardData cardOf(const MailMissileInfo& strike, MailGroupInfo& group);
