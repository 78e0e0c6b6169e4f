#pragma once
// Requests of an alliance's services and wars: help, the store, research, rewards, rallies.
#include "AllianceCommands.h"
#include "records/alliance/notices.h"
#include "records/allianceevents/notices.h"

// --- help

struct AllianceCallHelpCommand : AllianceCommand {
    AllianceCallHelpCommand(Text queueUuid, int queueType, Text itemId) : AllianceCommand("al.callhelp") {
        with("queueId", queueUuid)->with("qType", queueType)->with("itemId", itemId);
    }
};
struct AllianceHelpAllCommand : AllianceCommand {
    AllianceHelpAllCommand() : AllianceCommand("al.helpall") {}
};
struct AllianceRenderHelpCommand : AllianceCommand {
    explicit AllianceRenderHelpCommand(Text helpId) : AllianceCommand("al.renderhelp") { with("helpId", helpId); }
};
struct AllianceShowHelpCommand : AllianceCommand {  // answers "helps"
    AllianceShowHelpCommand() : AllianceCommand("al.showhelp") {}
};

// --- the store. Each posts its own name; a purchase with the item's id.

struct AllianceShopShowCommand : AllianceCommand {
    AllianceShopShowCommand() : AllianceCommand("al.shop.show") { m_notification = notice::allianceShopCame; }
    void onReply(const Dictionary& params) override;
};
struct AllianceShopLeaderBuyCommand : AllianceCommand {
    explicit AllianceShopLeaderBuyCommand(Text goodsId) : AllianceCommand("al.shop.buy.al") { with("goodsId", goodsId); }
    void onReply(const Dictionary& params) override;
};
struct AllianceShopUserBuyCommand : AllianceCommand {
    explicit AllianceShopUserBuyCommand(Text goodsId) : AllianceCommand("al.shop.buy.usr") { with("goodsId", goodsId); }
    void onReply(const Dictionary& params) override;
};

// --- research. Donations take over all that the server answers, and post `notice::allianceScienceDonated`.

struct AllScienceResearchCommand : AllianceCommand {
    explicit AllScienceResearchCommand(int science) : AllianceCommand("al.science.research") { with("scienceId", science); }
};
struct AllScienceDonateCommand : AllianceCommand {
    AllScienceDonateCommand(int science, int option) : AllianceCommand("al.science.donate") {
        with("scienceId", science)->with("option", option);
        m_notification = notice::allianceScienceDonated;
    }
    void onReply(const Dictionary& params) override;
};
struct AllScienceDonateRefreshCommand : AllianceCommand {
    explicit AllScienceDonateRefreshCommand(int science) : AllianceCommand("al.science.fresh") {
        with("scienceId", science);
        m_notification = notice::allianceScienceDonated;
    }
    void onReply(const Dictionary& params) override;
};
struct AllScienceDonateCDCommand : AllianceCommand {
    AllScienceDonateCDCommand() : AllianceCommand("al.science.donate.cd") { m_notification = notice::allianceScienceDonated; }
    void onReply(const Dictionary& params) override;
};

// --- the day's chests. Their rewards fly, and `notice::allianceBadges` is posted.

struct AllianceDonateRewardCommand : AllianceCommand {
    AllianceDonateRewardCommand() : AllianceCommand("al.contribution") { silently(); }
};
struct AllianceSignReceiveRewardCommand : AllianceCommand {
    explicit AllianceSignReceiveRewardCommand(Text condition) : AllianceCommand("al.signreward") { with("condition", condition); }
    void onReply(const Dictionary& params) override;
};
struct AllianceContriReceiveRewardCommand : AllianceCommand {
    explicit AllianceContriReceiveRewardCommand(int state) : AllianceCommand("al.contribution.accept") { with("greenState", state); }
    void onReply(const Dictionary& params) override;
};
struct DonationRankingCommand : AllianceCommand {  // "al.donate.rank.today", ".week" or ".all"
    explicit DonationRankingCommand(Text name) : AllianceCommand(name) {}
};
struct AllianceExchangeCommand : AllianceCommand {
    AllianceExchangeCommand() : AllianceCommand("al.group.purchase.info") {
        silently();
        m_notification = notice::groupPurchaseChanged;
    }
    void onReply(const Dictionary& params) override;
};
struct GetAllianceConRankCommand : AllianceCommand {
    explicit GetAllianceConRankCommand(Text eventId) : AllianceCommand("hero.al.inside.ranking") { with("actId", eventId); }
};

// --- war

struct GetAllianceWarListCommand : AllianceCommand {
    GetAllianceWarListCommand() : AllianceCommand("alliance.team.ls") {}
};
struct AllianceFightBulletinCommand : AllianceCommand {
    AllianceFightBulletinCommand(int start, int end) : AllianceCommand("al.fight.bulletin") { with("start", start)->with("end", end); }
};
struct CancelAllianceTeamCommand : AllianceCommand {
    explicit CancelAllianceTeamCommand(Text teamUid) : AllianceCommand("alliance.team.cancel") { with("teamUid", teamUid); }
};
struct AllianceRallyListCommand : AllianceCommand {
    AllianceRallyListCommand() : AllianceCommand("al.ref.list") {}
};
struct AllianceReinforceSoldier : AllianceCommand {
    explicit AllianceReinforceSoldier(int tile) : AllianceCommand("al.ref.cnt") { with("point", tile); }
};
struct YuanYunReturnCommand : AllianceCommand {
    explicit YuanYunReturnCommand(Text marchUuid) : AllianceCommand("al.ref.return") { with("uuid", marchUuid); }
};
