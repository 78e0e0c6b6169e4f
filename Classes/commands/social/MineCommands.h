#pragma once
// The friends' gold mine, and what a link or post of the social network brings.
#include "commands/CommandBase.h"

class FBMineFriendsCommand : public CommandBase {  // who of them plays, and who needs help
public:
    explicit FBMineFriendsCommand(const std::string& ids) : CommandBase("mine.friend") { with("ids", ids)->silently(); }
};
class FBMineCallHelpCommand : public CommandBase {
public:
    FBMineCallHelpCommand(const std::string& uids, const std::string& servers, const std::string& fbName) : CommandBase("mine.callHelp") {
        with("uids", uids)->with("servers", servers)->with("fbName", fbName)->withHint();
    }
};
class FBMineHelpCommand : public CommandBase {
public:
    FBMineHelpCommand(int server, const std::string& gUid, const std::string& fbName) : CommandBase("mine.help") {
        with("server", server)->with("gUid", gUid)->with("fbName", fbName)->withHint();
    }
};
// Gold, items and the mine's new state are the player's from the reply on, whatever window shows them. Until then its miners are away.
class FBMineDigCommand : public CommandBase {
public:
    FBMineDigCommand();
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    int m_miners;
};
class FBGetGlodMineCommand : public CommandBase {  // the gold for linking an account
public:
    FBGetGlodMineCommand() : CommandBase("mine.bind") { withHint(); }
    void onReply(const Dictionary& params) override;
};
class FBSendWorkerCommand : public CommandBase {  // the player himself digs; too early, it only tells the mine's state
public:
    FBSendWorkerCommand() : CommandBase("mine.self") { withHint(); }
    void onReply(const Dictionary& params) override;
};
class MineHelpInfoCommand : public CommandBase {
public:
    MineHelpInfoCommand() : CommandBase("mine.help.info") { withHint(); }
};
class FBCheckRequestCommand : public CommandBase {  // which of those who invited the player are players
public:
    explicit FBCheckRequestCommand(const std::string& ids) : CommandBase("fbId.confirm") { with("ids", ids)->withHint(); }
};
class FeedRewardCommand : public CommandBase {  // the game was opened by a request (1) or a post (0)
public:
    FeedRewardCommand(const std::string& key, int type) : CommandBase("feedReward") { with("key", key)->with("type", type)->silently(); }
};

// --- for features to come; nobody uses these yet
class FBMineInviteCommand : public CommandBase {
public:
    FBMineInviteCommand() : CommandBase("mine.invite") { withHint(); }
};
class FeedRecordCommand : public CommandBase {
public:
    FeedRecordCommand() : CommandBase("feed.record") { silently(); }
};
