#pragma once
// The first request on every connection: who plays, on what device.
#include "commands/CommandBase.h"

class LoginCommand : public CommandBase {
public:
    explicit LoginCommand(int kind = 5, bool flag = false);
    void setDefaultUserName();
    void setAccountInfo();
    bool handleRecieve(Dictionary* reply) override;

    static inline bool byGameMaster = false;  // the next login says so, once

    const std::string& getUsername() const { return m_username; }
    const std::string& getPassword() const { return m_password; }

    // --- for features to come; nobody uses these yet
    void setUsername(const std::string& name) { m_username = name; }
    void setPassword(const std::string& password) { m_password = password; }

private:
    void refused(const std::string& error);
    void accept(Dictionary& params);

    std::string m_username, m_password;
};
