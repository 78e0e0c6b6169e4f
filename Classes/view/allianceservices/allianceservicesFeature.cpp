// How this feature plugs in: its windows.
#include "controller/Features.h"
#include "records/data.h"
#include "servicesKit.h"

static PopupBaseView* openSampleTrade() {
    auto* receiver = AllianceInfoMember::create(*Dictionary::create(), player().getAllianceId());
    receiver->uid = "900175";
    receiver->name = "Marguerite";
    receiver->mainCityLv = 7;
    receiver->pointId = 430520;
    return openAllianceTrade(receiver);
}

static constexpr WindowRow ofLeader(const char* name, PopupBaseView* (*open)()) { return {name, open, "", 12, true}; }

constexpr WindowRow serviceWindows[] = {
    ofLeader("AllRankListPopUpView", openRankings),
    ofLeader("AllianceDonateRankView", openDonationRanking),
    ofLeader("AllianceHelpView", openAllianceHelp),
    {"AllianceHelpView.none", openAllianceHelp, "", 5, true},
    ofLeader("AllianceMarketView", openTradingPartners),
    ofLeader("AllianceRankView", [] { return openRanking(20); }),
    ofLeader("AllianceResourceTradeView", openSampleTrade),
    ofLeader("AllianceScienceDonateView", [] { return openScienceDonation(801000); }),
    ofLeader("AllianceScienceDonateView.paid", [] { return openScienceDonation(801100); }),
    ofLeader("AllianceScienceView", openAllianceScience),
    ofLeader("AllianceShopView", [] { return openAllianceShop(); }),
    ofLeader("AllianceShopView.stock", [] { return openAllianceShop(true); }),
    ofLeader("AllianceSignDetailed", openAllianceSignDetails),
    ofLeader("AllianceSignView", [] { return openAllianceSign(); }),
    ofLeader("AllianceSignView.activity", [] { return openAllianceSign(0); }),
    ofLeader("AllianceSignView.contribution", [] { return openAllianceSign(2); }),
    ofLeader("PlayerRankListView", [] { return openRanking(1); }),
    ofLeader("PlayerRankListView.kingdoms", [] { return openRanking(30); }),
};

void registerAllianceServices() { features::add(serviceWindows); }
