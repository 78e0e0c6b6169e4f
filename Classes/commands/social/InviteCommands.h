#pragma once
// Invitations, and two lists of lords that only the Java part's chat wants.
#include "commands/CommandBase.h"

class InviteCommand : public CommandBase {  // a refusal is a hint
public:
    explicit InviteCommand(const char* name) : CommandBase(name) { withHint(); }
};
class InviteInfoCommand : public InviteCommand {  // how many came, and what that brings
public:
    InviteInfoCommand() : InviteCommand("invite.info") {}
};
class InviteRewardCommand : public InviteCommand {
public:
    explicit InviteRewardCommand(int step) : InviteCommand("invite.reward") { with("count", step); }
};
class InviteCodeAcceptCommand : public InviteCommand {
public:
    explicit InviteCodeAcceptCommand(const std::string& code) : InviteCommand("invitecode.accept") { with("inviteCode", code); }
};
class InviteFBIdAcceptCommand : public InviteCommand {  // by a request in the social network
public:
    explicit InviteFBIdAcceptCommand(const std::string& fbId) : InviteCommand("invite.fbId.accept") { with("fbId", fbId); }
};
class GetInviteScoreCommand : public InviteCommand {  // the points that invitees have brought
public:
    GetInviteScoreCommand() : InviteCommand("get.invite.score") {}
};
class InviteFacebookCommand : public InviteCommand {  // who counts for a package that friends earn
public:
    explicit InviteFacebookCommand(const std::string& packageId) : InviteCommand("invite.exchange") {
        with("sns", "facebook")->with("itemId", packageId);
    }
};

class UserListCommand : public CommandBase {  // hands over their uids, with the times of their latest changes
public:
    UserListCommand(const char* name, const char* listKey, int kind) : CommandBase(name), m_listKey(listKey), m_kind(kind) { withHint(); }
    void onReply(const Dictionary& params) override;

private:
    const char* m_listKey;
    int m_kind;
};
class GetFriendListCommand : public UserListCommand {  // the friends of this kingdom
public:
    GetFriendListCommand() : UserListCommand("contact.get.server.current", "contactList", 1) {}
};
class GetInviteeCommand : public UserListCommand {  // the members of the player's alliance
public:
    GetInviteeCommand() : UserListCommand("chat.room.invitee", "invitee", 0) {}
};

// --- for features to come; nobody uses these yet
class InviteAcceptCommand : public InviteCommand {  // by a code
public:
    explicit InviteAcceptCommand(const std::string& code) : InviteCommand("invite.accept") { with("code", code); }
};
