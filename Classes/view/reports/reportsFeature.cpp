// How reports plug in: the windows of their kinds of mail.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "battleCells.h"
#include "controller/Features.h"
#include "controller/mail/MailController.h"
#include "controller/mail/mailWindowRows.h"
#include "records/mail/MailGroups.h"
#include "reportWindows.h"
#include "view/mail/sampleMail.h"

constexpr MailWindowRow reportMailWindows[] = {
    {mailType::battle, makeBattleReport},
    {mailType::scouted, makeScoutReport},
    {mailType::scouting, makeScoutReport},
    {mailType::camp, makeCampReport},
    {mailType::worldBoss, makeBossReport},
    {mailType::gathering, makeHarvestList},
    {mailType::resourceHelp, makeGoodsList},
    {mailType::hunt, makeHuntList},
    {mailType::missile, makeMissileList},
};

// --- samples

// Harvests come in lists: one of them as a mail of its own.
static PopupBaseView* openSampleHarvest() {
    const auto* harvests = dynamic_cast<const MailResourceCellInfo*>(mails().findGroup(mailType::gathering));
    if (!harvests || harvests->reports.empty()) return nullptr;
    const MailResourceInfo& harvest = *harvests->reports.front();
    const CCSafeObject<MailInfo> mail = MailInfo::create();
    mail->uid = harvest.uid;
    mail->type = harvest.type;
    mail->createTime = harvest.createTime;
    mail->reward = harvest.reward;
    mail->level = harvest.level;
    mail->pointId = harvest.pointId;
    mail->warServerId = harvest.serverId;
    mail->isReadContent = true;
    return asPanel(makeSingleHarvest(*mail));
}

static PopupBaseView* topWindow() { return popups().getCurrentPopupView(); }
static PopupBaseView* openSampleEffects() {
    viewBattleDetail(R"({"att": [{"initEffect": {"800": 12.4, "801": 0.6, "802": 5}}], "def": [{"initEffect": {"810": 7}}]})");
    return topWindow();
}

#define REPORT(kind) "server lord Anna 12; server report " kind " 1 Anna; wait 1"
// clang-format off
constexpr WindowRow reportWindowRows[] = {
    {"BattleReportMailPopUpView", openSampleMail<mailType::battle, makeOldBattleReport>, REPORT("captive")},
    {"BattleReportMail_New", openSampleMail<mailType::battle, makeNewBattleReport>, REPORT("captive")},
    {"BattleReportMail_New.defeat", openSampleMail<mailType::battle, makeNewBattleReport>, REPORT("defence")},
    {"BattleReportMail_New.hopeless", openSampleMail<mailType::battle, makeNewBattleReport>, REPORT("hopeless")},
    {"BattleReportMail_New.siege", openSampleMail<mailType::battle, makeNewBattleReport>, REPORT("siege")},
    {"DetectMailPopUpView", openSampleMail<mailType::scouting, makeScoutReport>, REPORT("scout")},
    {"DetectMailPopUpView.notice", openSampleMail<mailType::scouted, makeScoutReport>, REPORT("scouted")},
    {"MailBattleEffForGM", openSampleEffects},
    {"MailBattlePropertyLegendView", [] { openPropertyLegend(); return topWindow(); }},
    {"MailHeiqishiListView", openSampleMail<mailType::battle, makeWaveList>, REPORT("wave")},
    {"MailMissileListView", openSampleMail<mailType::missile, makeMissileList>, REPORT("struck") "; " REPORT("missile")},
    {"MailMonsterListView", openSampleMail<mailType::hunt, makeHuntList>, REPORT("hunt") "; " REPORT("firstkill")},
    {"MailResourceHelpView", openSampleMail<mailType::resourceHelp, makeGoodsList>, REPORT("goods")},
    {"MailResourcePopUpView", openSampleMail<mailType::gathering, makeHarvestList>, "server lord Anna 12; server report harvest 9 Anna; wait 1"},
    {"MonsterAttackPopUpView", openSampleMail<mailType::hunt, makeSingleHunt>, REPORT("hunt")},
    {"OccupyMailPopUpView", openSampleMail<mailType::camp, makeCampReport>, REPORT("camp")},
    {"ResourceMailPopUpView", openSampleHarvest, REPORT("harvest")},
    {"WorldBossMailView", openSampleMail<mailType::worldBoss, makeBossReport>, REPORT("boss")},
    {"WorldBossRewardMailView", openSampleMail<mailType::worldBoss, makeBossReport>, REPORT("bosskill")},
};
// clang-format on

void openHunts() {
    if (const MailGroupInfo* hunts = mails().findGroup(mailType::hunt)) mails().openMailReadPop(hunts->uid);
    else toast("report_empty");
}

void registerReports() {
    addMailWindows(reportMailWindows);
    features::add(reportWindowRows);
}
