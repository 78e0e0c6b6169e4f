#pragma once
// Ends a login, and starts the game anew with whatever account the device then has.
#include "commands/CommandBase.h"

class LogoutCommand : public CommandBase {
public:
    explicit LogoutCommand(int kind);  // 0: by the loading scene, 1: in place
    bool handleRecieve(Dictionary* reply) override;

    static void reloadNow(bool loginAgain = false);  // as if the server had confirmed a logout
    // The same for who leaves by himself. The server is told, if the line is up; waiting for its answer might mean to be logged in as
    // somebody else meanwhile.
    static void leaveNow();
    static void beginLogin();  // with the account that the device has now, from wherever the game stands

private:
    void doReload(float);
    int m_kind;
    CCSafeObject<Dictionary> m_params;
};

class NewACCCommand : public CommandBase {  // a brand-new player on this device
public:
    NewACCCommand(int old, int step, bool asksAgain = true);
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;

private:
    bool m_asksAgain;  // whether he still means it, when he is refused; or else he is told why
};
