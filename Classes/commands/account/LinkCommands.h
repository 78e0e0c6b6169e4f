#pragma once
// Requests that tie a game to an account of another kind, by which its player finds it again.
#include "commands/CommandBase.h"
#include "records/account/accountKinds.h"

// `notice::accountLinked` says that it is done, `notice::linkCancelled` with the kind's name that it isn't.
class UserBindCommand : public CommandBase {
public:
    enum Type {
        link = 1,    // an account that has a game already offers a change to that one, or a move
        change = 2,  // this device goes on with the account's game
        continued = 3,
        move = 4,  // takes the account off its other game
        linkOrMove = 5
    };
    UserBindCommand(const OutsideAccount& account, Type type);
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;

private:
    void tellRefusal(const Dictionary& params);
    void offerGame(const Dictionary& params);

    OutsideAccount m_account;
    Type m_type;
};

class UserBindCancelCommand : public CommandBase {
public:
    explicit UserBindCancelCommand(const std::string& type);  // AccountKind::cancelCode
    void onReply(const Dictionary& params) override;

private:
    std::string m_type;
};

// The name that the phone's platform knows, for a player who has chosen none.
class UpdateGoogleName : public CommandBase {
public:
    explicit UpdateGoogleName(const std::string& name) : CommandBase("user.modify.nickName.google") {
        putParam("nickName", name);
        m_errors = Errors::none;
    }
    void onReply(const Dictionary& params) override;
};
