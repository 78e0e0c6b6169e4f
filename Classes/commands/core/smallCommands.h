#pragma once
// Requests that belong to no larger feature.
#include "commands/CommandBase.h"
#include "records/account/AccountStore.h"

// What the player's alliance says to newcomers. Having no alliance is an answer too: the success callback gets it.
class GetWelcomeInfoCommand : public CommandBase {
public:
    GetWelcomeInfoCommand();
    bool handleRecieve(Dictionary* reply) override;
};

// What goes to the server's books: the player never hears of it.
class QuietCommand : public CommandBase {
public:
    explicit QuietCommand(const std::string& name) : CommandBase(name) { m_errors = Errors::none; }
};

class DataRecordCommand : public QuietCommand {
public:
    DataRecordCommand(int type, Array* param, Array* data);
};

class QHLogCommand : public QuietCommand {
public:
    QHLogCommand(int type, const std::string& text) : QuietCommand("record.fileLog") {
        putParam("type", type);
        putParam("params", text);
    }
};

class FBInviteConfirmCommand : public QuietCommand {
public:
    explicit FBInviteConfirmCommand(const std::string& inviter) : QuietCommand("invite.bind") {
        putParam("inviter", inviter);
        putParam("sns", "facebook");
    }
};

class UserBindGaidCommand : public QuietCommand {
public:
    explicit UserBindGaidCommand(const std::string& advertisingId) : QuietCommand("bind.gaid") { putParam("gaid", advertisingId); }
};

// A game master goes on as another player, on any server. Of the target count ip, zone, port and uid.
class GMCommand : public CommandBase {
public:
    explicit GMCommand(const Account& target);
    void onReply(const Dictionary&) override;

private:
    Account m_target;
};
