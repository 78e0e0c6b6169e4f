#pragma once
// Requests that the HUD sends by itself.
#include "commands/CommandBase.h"

// The player has more experience than the level holds: the server raises it, and tells what came with that.
class UserLevelCommand : public CommandBase {
public:
    UserLevelCommand() : CommandBase("user.lv") {}
    void onReply(const Dictionary& params) override;
};

// The player came by a friend's link.
class DeepLinkCommand : public CommandBase {
public:
    explicit DeepLinkCommand(const std::string& code) : CommandBase("newinvite.accept") {
        putParam("inviteUid", code);
        m_errors = Errors::none;
    }
};

// The opening is over for good.
class QHTDRemoveNewStateCommand : public CommandBase {
public:
    QHTDRemoveNewStateCommand() : CommandBase("towerdefense.remove.newState") { m_errors = Errors::none; }
    void onReply(const Dictionary& params) override;
};
