#pragma once
// Asks for all that the game needs after a login. The server also sends it by itself, as the push "init"; whatever comes first is read.
#include "commands/CommandBase.h"

class InitCommand : public CommandBase {
public:
    InitCommand();
    bool handleRecieve(Dictionary* reply) override;
};

// For players on small lines the init data leave out some sections, which come by these.
class LoginOtherCommand : public CommandBase {
public:
    explicit LoginOtherCommand(const std::string& section);
    bool handleRecieve(Dictionary* reply) override;
};

class DataConfigCommand : public CommandBase {
public:
    DataConfigCommand() : CommandBase("login.dataconfig") {}
    bool handleRecieve(Dictionary*) override { return true; }
    static bool skipDataConfigCommand();  // asks for those sections
};
