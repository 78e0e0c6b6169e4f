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

class QHTDRemoveNewStateCommand : public CommandBase {
public:
    QHTDRemoveNewStateCommand() : CommandBase("towerdefense.remove.newState") { m_errors = Errors::none; }
};

// --- of the banner that leads into an alliance

class AllianceAcceptInviteCommand : public CommandBase {
public:
    using Joined = std::function<void(const Dictionary& reply)>;
    AllianceAcceptInviteCommand(const std::string& mailUid, Joined joined) : CommandBase("al.acceptinvite"), m_joined(std::move(joined)) {
        putParam("mailId", mailUid);
        m_errors = Errors::hint;
        m_spinner = true;
    }
    void onReply(const Dictionary& params) override;

private:
    Joined m_joined;
};

class GetLeaderPointCommand : public CommandBase {
public:
    GetLeaderPointCommand() : CommandBase("get.leader.pt") { m_errors = Errors::none; }
    void onReply(const Dictionary& params) override;
    void undo() override;
};

// Asks for a free tile near the alliance; "op" 0 from the banner, 3 from the bag.
class QJAlPointFindCommand : public CommandBase {
public:
    QJAlPointFindCommand(int op, std::function<void(int tile)> found) : CommandBase("al.point.find"), m_found(std::move(found)) {
        putParam("op", op);
    }
    void onReply(const Dictionary& params) override {
        if (const int tile = params.getInt("targetPoint"); tile > 0) m_found(tile);
    }

private:
    std::function<void(int)> m_found;
};
