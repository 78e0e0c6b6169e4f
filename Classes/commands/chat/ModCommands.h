#pragma once
// Moderators: finding one, their pay, and their appointment. A refusal is a hint.
#include "commands/CommandBase.h"

struct ModCommand : CommandBase {
    explicit ModCommand(const std::string& name) : CommandBase(name) { withHint(); }
};
struct MODCommand : ModCommand {  // answers whom to write to: "uid", "name"
    explicit MODCommand(const std::string& language) : ModCommand("mod.choose") { putParam("lang", language); }
};
struct MODLanGetCommand : ModCommand {  // "langlist"
    MODLanGetCommand() : ModCommand("modlang.list.get") {}
};
struct MODRewardInfoCommand : ModCommand {
    MODRewardInfoCommand() : ModCommand("mod.get.gold.info") {}
    void onReply(const Dictionary& params) override;
};
struct MODRewardCommand : ModCommand {
    MODRewardCommand() : ModCommand("mod.get.gold") {}
    void onReply(const Dictionary& params) override;
};
struct MODGetUserInfoCommand : ModCommand {
    MODGetUserInfoCommand(int serverId, const std::string& name) : ModCommand("mod.search.user") {
        with("serverId", serverId)->with("name", name);
    }
};
struct MODGetServerModInfoCommand : ModCommand {  // "result"
    explicit MODGetServerModInfoCommand(int serverId) : ModCommand("mod.search.mod") { putParam("serverId", serverId); }
};
struct MODSetCommand : ModCommand {
    MODSetCommand(int serverId, const std::string& uid) : ModCommand("mod.set") { with("serverId", serverId)->with("uid", uid); }
    void onReply(const Dictionary& params) override;
};
