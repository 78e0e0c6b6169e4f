#pragma once
// The windows of reports, by the mail that they show. Null: that mail needs another one.
class MailInfo;
class PopupBaseView;

PopupBaseView* makeBattleReport(MailInfo& mail);  // as the switch "new_battleReport" says; the waves of a siege are a list
PopupBaseView* makeNewBattleReport(MailInfo& mail);
PopupBaseView* makeOldBattleReport(MailInfo& mail);
PopupBaseView* makeScoutReport(MailInfo& mail);
PopupBaseView* makeCampReport(MailInfo& mail);
PopupBaseView* makeBossReport(MailInfo& mail);
PopupBaseView* makeSingleHarvest(MailInfo& mail);
PopupBaseView* makeSingleHunt(MailInfo& mail);

PopupBaseView* makeHarvestList(MailInfo& mail);
PopupBaseView* makeGoodsList(MailInfo& mail);
PopupBaseView* makeHuntList(MailInfo& mail);
void openHunts();  // that list, from the HUD
PopupBaseView* makeWaveList(MailInfo& mail);
PopupBaseView* makeMissileList(MailInfo& mail);
