/*
 * Carries the player's actions on the friends list to the server and the results back to the
 * friends controller. Commands about one friend share a base that sends his uid, keeps it for the
 * reply and reports failures. Each subclass adds its command name and the controller method that
 * ends the action. Fetching the whole list concerns no single friend and stands apart.
 */
#pragma once
// Friends in the game.
#include "commands/CommandBase.h"
#include "controller/social/FriendsController.h"

// Shows errors as hints, and tells the controller of a failure through undo(), so that subclasses
// only need to handle success.
class ContactCommand : public CommandBase {
public:
    using Text = const std::string&;
    ContactCommand(const char* name, Text uid) : CommandBase(name), m_uid(uid) {
        putParam("friendUid", uid);
        m_errors = Errors::hint;
    }
    void undo() override { friends().tellFailed(); }

protected:
    // A copy, though the constructor takes a reference: the reply comes long after the caller's
    // string may have gone.
    const std::string m_uid;
};

// Not a ContactCommand, so a failure here neither shows a hint nor reaches tellFailed().
class ContactGetCmd : public CommandBase {
public:
    ContactGetCmd() : CommandBase("contact.get") { m_errors = Errors::none; }
    void onReply(const Dictionary& params) override { friends().endGetFriendsData(params); }
};
class ContactApplyCmd : public ContactCommand {
public:
    explicit ContactApplyCmd(Text uid) : ContactCommand("contact.apply", uid) {}
    // Passes on the reply alone, without m_uid, unlike the commands below.
    void onReply(const Dictionary& params) override { friends().endApplyFriend(params); }
};
class ContactAcceptCmd : public ContactCommand {
public:
    explicit ContactAcceptCmd(Text uid) : ContactCommand("contact.accept", uid) {}
    void onReply(const Dictionary&) override { friends().endAcceptApply(m_uid); }
};
class ContactDeleteCmd : public ContactCommand {  // also rejects, and takes back one's own request
public:
    ContactDeleteCmd(Text uid, bool rejects) : ContactCommand("contact.delete", uid), m_rejects(rejects) {}
    // The request is the same in both cases. m_rejects is not sent; it only chooses how the
    // controller ends the action.
    void onReply(const Dictionary&) override { m_rejects ? friends().endRejectApply(m_uid) : friends().endDeleteFriend(m_uid); }

private:
    bool m_rejects;
};
class ContactDescCmd : public ContactCommand {
public:
    ContactDescCmd(Text uid, Text description) : ContactCommand("contact.desc", uid) { putParam("description", description); }
    void onReply(const Dictionary& params) override { friends().endChangeDescription(m_uid, params); }
};
class ContactFavoCmd : public ContactCommand {
public:
    explicit ContactFavoCmd(Text uid) : ContactCommand("contact.favo", uid) {}
    void onReply(const Dictionary& params) override { friends().endUpToStarFriend(m_uid, params); }
};
class ContactFavoCancelCmd : public ContactCommand {
public:
    explicit ContactFavoCancelCmd(Text uid) : ContactCommand("contact.favo.cancel", uid) {}
    void onReply(const Dictionary& params) override { friends().endDownToNormalFriend(m_uid, params); }
};

// --- for features to come; nobody uses these yet
class ContactAuditCmd : public CommandBase {
public:
    ContactAuditCmd() : CommandBase("contact.audit") {}
};
