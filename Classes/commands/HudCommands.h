#pragma once
// Requests that the HUD sends by itself.
#include "CommandBase.h"

// The player has more experience than the level holds: the server raises it, and tells what came with that.
class UserLevelCommand : public CommandBase {
public:
    UserLevelCommand() : CommandBase("user.lv") {}
    void onReply(const Dictionary& params) override;
};
