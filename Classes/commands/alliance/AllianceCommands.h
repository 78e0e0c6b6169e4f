#pragma once
// Requests that change who is in an alliance and as what, and those that only ask. Senders chain on `then` and `orElse`.
#include "commands/CommandBase.h"

class AllianceCommand : public CommandBase {
public:
    using Text = const std::string&;
    explicit AllianceCommand(Text name) : CommandBase(name) {}
    bool handleRecieve(Dictionary* reply) override;  // two refusals are never shown

protected:
    void putUnlessEmpty(Text key, Text value) {
        if (!value.empty()) putParam(key, value);
    }
};

// --- coming and going

struct CreateAllianceCommand : AllianceCommand {
    CreateAllianceCommand(Text name, Text intro, Text language) : AllianceCommand("al.create") {
        with("name", name)->with("abbr", "")->with("icon", "")->with("intro", intro)->with("language", language)->withHint();
    }
    void onReply(const Dictionary& params) override;
};

// Both answer "result": "1" when it can't be had.
struct CheckAllianceNameCommand : AllianceCommand {
    explicit CheckAllianceNameCommand(Text name) : AllianceCommand("al.name") { with("name", name)->silently(); }
};
struct CheckAllianceTagCommand : AllianceCommand {
    explicit CheckAllianceTagCommand(Text tag) : AllianceCommand("al.abbr") { with("abbr", tag)->silently(); }
};

struct ApplyAllianceCommand : AllianceCommand {
    enum Type { kJoin = 0, kApply = 1 };
    ApplyAllianceCommand(Text allianceId, Type type);  // without an id the server chooses
    void onReply(const Dictionary& params) override;
};
struct CancelAllianceApplyCommand : AllianceCommand {
    explicit CancelAllianceApplyCommand(Text allianceId) : AllianceCommand("al.cancelapply") { with("allianceId", allianceId)->askAgain(); }
    void onReply(const Dictionary& params) override;
};

class AnswerApplicationCommand : public AllianceCommand {
protected:
    AnswerApplicationCommand(Text name, Text playerId, Text mailUid);
    void onReply(const Dictionary& params) override;
};
struct AcceptAllianceApplyCommand : AnswerApplicationCommand {
    explicit AcceptAllianceApplyCommand(Text playerId, Text mailUid = {}) : AnswerApplicationCommand("al.acceptapply", playerId, mailUid) {
        withHint();
    }
    // The success callback hears of a refusal too: its result has the code as a text, which is empty after a success. `then` doesn't.
    bool handleRecieve(Dictionary* reply) override;
};
struct RefuseAllianceApplyCommand : AnswerApplicationCommand {
    explicit RefuseAllianceApplyCommand(Text playerId, Text mailUid = {}) : AnswerApplicationCommand("al.refuseapply", playerId, mailUid) {
        m_notification = "msg_invites_data";
        if (!mailUid.empty()) silently();
    }
};

struct InvitesAllianceCommand : AllianceCommand {
    explicit InvitesAllianceCommand(Text playerId) : AllianceCommand("al.invite") { with("playerId", playerId)->withSpinner(); }
};
struct AllianceAcceptInviteCommand : AllianceCommand {
    explicit AllianceAcceptInviteCommand(Text mailUid) : AllianceCommand("al.acceptinvite") {
        with("mailId", mailUid)->withSpinner()->withHint();
    }
    bool handleRecieve(Dictionary* reply) override;  // a "resultCode" is a refusal
    void onReply(const Dictionary& params) override;
};
struct RefuseInviteCommand : AllianceCommand {
    explicit RefuseInviteCommand(Text mailUid) : AllianceCommand("al.refuseinvite") { with("mailId", mailUid)->silently(); }
};

struct LeaveAllianceCommand : AllianceCommand {
    explicit LeaveAllianceCommand(Text name = "al.leave") : AllianceCommand(name) {}
    void onReply(const Dictionary& params) override;
};
struct DismissAllianceCommand : LeaveAllianceCommand {
    DismissAllianceCommand() : LeaveAllianceCommand("al.dismiss") {}
};

// --- ranks

struct AllianceKickMemberCommand : AllianceCommand {
    explicit AllianceKickMemberCommand(Text playerId) : AllianceCommand("al.kick") { with("playerId", playerId); }
    void onReply(const Dictionary& params) override;
};
struct SetAllianceRankCommand : AllianceCommand {
    SetAllianceRankCommand(Text playerId, int rank, int post) : AllianceCommand("al.setrank") {
        with("playerId", playerId)->with("rank", rank)->with("offical", post)->withHint();
    }
    void onReply(const Dictionary& params) override;
};
struct AllianceLeaderTransCommand : AllianceCommand {
    explicit AllianceLeaderTransCommand(Text playerId) : AllianceCommand("al.leader.trans") { with("playerId", playerId); }
    void onReply(const Dictionary& params) override;
};
class AllianceLeaderReplaceCommand : public AllianceCommand {
public:
    AllianceLeaderReplaceCommand();
    void onReply(const Dictionary& params) override;

private:
    std::string m_oldLeader;
};
struct AllianceProcessOfficalCommand : AllianceCommand {
    enum Operation { kAccept = 1, kRefuse = 2, kDismiss = 4 };
    AllianceProcessOfficalCommand(Text allianceId, int operation, int post, Text playerId, Text mailUid = {})
        : AllianceCommand("al.offical.process") {
        with("allianceId", allianceId)->with("operateType", operation)->with("officalType", post)->with("playerId", playerId);
        putUnlessEmpty("uid", mailUid);
    }
    void onReply(const Dictionary& params) override;
};

// --- settings. The record takes what was sent, whatever has become of the window. What is set already costs nothing the second time.

struct ChangeAllianceAttributesCommand : AllianceCommand {
    template <class T> ChangeAllianceAttributesCommand(Text key, const T& value) : AllianceCommand("al.attr") {
        with(key, value)->askAgain();
    }
    void onReply(const Dictionary& params) override;
};
struct AllianceSetRankNameCommand : AllianceCommand {
    explicit AllianceSetRankNameCommand(const std::vector<std::string>& names);  // of ranks 1 to 5; an empty one stays
    void onReply(const Dictionary& params) override;
};
struct AllianceSetTerritoryNameCommand : AllianceCommand {
    explicit AllianceSetTerritoryNameCommand(const std::vector<std::string>& names);  // of territories 1 to 5, likewise
    void onReply(const Dictionary& params) override;
};

// --- lists

struct GetAllianceListCommand : AllianceCommand {
    enum Type { kBrowse = 0, kSearch = 1 };
    GetAllianceListCommand(Text key, int page, int type);
    void onReply(const Dictionary& params) override;
};
struct SearchUserAllianceCommand : AllianceCommand {
    SearchUserAllianceCommand(Text key, Text language, int page) : AllianceCommand("al.searchuser") {
        with("key", key)->with("lang", language)->with("page", page);
    }
};
struct GetAllianceMembersCommand : AllianceCommand {
    explicit GetAllianceMembersCommand(Text allianceId) : AllianceCommand("al.rank") { with("allianceId", allianceId); }
};
struct AllianceApplylistCommand : AllianceCommand {
    explicit AllianceApplylistCommand(int page) : AllianceCommand("al.applylist") { with("page", page); }
    void onReply(const Dictionary& params) override;
};
struct AllianceEventCommand : AllianceCommand {
    explicit AllianceEventCommand(Text before) : AllianceCommand("al.event") { with("lastEventTime", before); }  // "0": the newest
    void onReply(const Dictionary& params) override;
};
struct ChatIsInAllanceCommand : AllianceCommand {
    explicit ChatIsInAllanceCommand(Text uid) : AllianceCommand("al.check") { with("uid", uid)->silently(); }
    void onReply(const Dictionary& params) override;
};

// --- places

struct GetLeaderPointCommand : AllianceCommand {
    GetLeaderPointCommand() : AllianceCommand("get.leader.pt") { silently(); }
    void onReply(const Dictionary& params) override;
    void undo() override;
};
void findLeader(std::function<void(int tile)> then);  // for a button: says why there is no way to him
struct GetAllianceMemberPointCommand : AllianceCommand {
    GetAllianceMemberPointCommand() : AllianceCommand("world.al.leader.pt") {}
    void onReply(const Dictionary& params) override;
};
// Shows a free tile near the leader, to move to; "op" 0 from the HUD's banner, 3 from the bag.
struct QJAlPointFindCommand : AllianceCommand {
    explicit QJAlPointFindCommand(int op) : AllianceCommand("al.point.find") { with("op", op); }
    void onReply(const Dictionary& params) override;
};

// --- the message board

struct GetAllianceCommentsCommand : AllianceCommand {
    GetAllianceCommentsCommand(Text allianceId, int page, Text language) : AllianceCommand("al.commentview") {
        with("allianceId", allianceId)->with("page", page)->with("lang", language);
    }
};
struct AllianceSendCommentCommand : AllianceCommand {
    AllianceSendCommentCommand(Text allianceId, Text text, Text language) : AllianceCommand("al.comment") {
        with("allianceId", allianceId)->with("comment", text)->with("lang", language);
    }
};
struct AllianceCommentCheck : AllianceCommand {
    explicit AllianceCommentCheck(Text allianceId) : AllianceCommand("al.comment.check") { with("allianceId", allianceId); }
};
struct AllianceCommentShieldList : AllianceCommand {
    AllianceCommentShieldList() : AllianceCommand("al.comment.shield.list") {}
};
struct AllianceCommentShieldAdd : AllianceCommand {
    AllianceCommentShieldAdd(Text playerUid, Text allianceId) : AllianceCommand("al.comment.shield.add") {
        putUnlessEmpty("playerUid", playerUid);
        putUnlessEmpty("allianceId", allianceId);
    }
};
struct AllianceCommentShieldRemove : AllianceCommand {
    explicit AllianceCommentShieldRemove(Text uuid) : AllianceCommand("al.comment.shield.remove") { with("uuid", uuid); }
};

// --- for features to come; nobody uses these yet
struct GetAllianceRankCommand : GetAllianceMembersCommand {  // fills the manager's `rankedPlayers`
    using GetAllianceMembersCommand::GetAllianceMembersCommand;
    void onReply(const Dictionary& params) override;
};
