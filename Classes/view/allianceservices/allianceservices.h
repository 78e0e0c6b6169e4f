#pragma once
// The windows of an alliance's services, as other features open them. Each answers the window, or null.
class AllianceInfoMember;
class PopupBaseView;

PopupBaseView* openAllianceHelp();
PopupBaseView* openAllianceScience();
PopupBaseView* openScienceDonation(int science);
PopupBaseView* openAllianceShop(bool stocksFirst = false);
PopupBaseView* openAllianceSign(int tab = 1);  // 0 the daily tasks, 1 sign-ins, 2 contribution
PopupBaseView* openAllianceSignDetails();

PopupBaseView* openRankings();         // the menu of leaderboards
PopupBaseView* openRanking(int type);  // a row of rankBoards.h
PopupBaseView* openDonationRanking();

PopupBaseView* openTradingPartners();                            // the members to send goods to
PopupBaseView* openAllianceTrade(AllianceInfoMember* receiver);  // needs a market
