#pragma once
// The game's own account: an e-mail address with a password. The key that hides the password on the wire is the sender's uid.
#include "commands/CommandBase.h"

class QJAcountBindCommand : public CommandBase {
public:
    QJAcountBindCommand(const std::string& address, const std::string& password);
};

class QJAcountLoginCommand : public CommandBase {  // finds the game that belongs to an address, and leads this device there
public:
    QJAcountLoginCommand(const std::string& address, const std::string& password);
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    void dealErrorAction(const Dictionary& refusal);
    std::string m_address;
};

class QJAcountResetPwdCommand : public CommandBase {
public:
    explicit QJAcountResetPwdCommand(const std::string& address) : CommandBase("qj.account.resetpassword") {
        putParam("userName", address);
        m_errors = Errors::hint;
    }
};

class QJAcountChangeEmailCommand : public CommandBase {
public:
    QJAcountChangeEmailCommand(const std::string& newAddress, const std::string& password);
};
