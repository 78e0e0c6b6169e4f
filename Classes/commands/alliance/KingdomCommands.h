#pragma once
// What a Governor asks for. Those with "Un" are of the launch centre.
#include "AllianceCommands.h"

struct KingdomOfficesCommand : AllianceCommand {
    explicit KingdomOfficesCommand(int viewType) : AllianceCommand("kingdom.offices") { with("type", viewType); }
};
struct UnKindomWorldSearchUserCommand : AllianceCommand {
    UnKindomWorldSearchUserCommand(int serverId, Text name, int page) : AllianceCommand("all.user.in.server") {
        with("serverId", serverId)->with("name", name)->with("page", page);
    }
};
struct GetRemoteAlInfoCommand : AllianceCommand {
    explicit GetRemoteAlInfoCommand(Text allianceId) : AllianceCommand("get.remote.al.info") { with("allianceId", allianceId); }
};

struct KingdomKingChooseCommand : AllianceCommand {
    explicit KingdomKingChooseCommand(Text uid) : AllianceCommand("kingdom.king.choose") { with("uid", uid)->withSpinner(); }
    void onReply(const Dictionary&) override;
};
struct UnKingdomKingChooseCommand : AllianceCommand {
    explicit UnKingdomKingChooseCommand(Text uid) : AllianceCommand("un.kingdom.king.choose") { with("uid", uid)->withSpinner(); }
    void onReply(const Dictionary&) override;
};
struct KingdomExecCommand : AllianceCommand {
    KingdomExecCommand(Text uid, int office, Text name = "kingdom.king.exec") : AllianceCommand(name) {
        with("type", 0)->with("uid", uid)->with("posId", std::to_string(office))->withSpinner();
    }
};
struct UnKingdomExecCommand : KingdomExecCommand {
    UnKingdomExecCommand(Text uid, int office, int serverId) : KingdomExecCommand(uid, office, "un.kingdom.king.exec") {
        with("serverId", serverId);
    }
};

class KingsGiftPostCommand : public AllianceCommand {
public:
    KingsGiftPostCommand(Text uid, Text receiverName, int present, Text name = "Send.King.Present")
        : AllianceCommand(name), m_receiverName(receiverName) {
        with("toUserId", uid)->with("presentId", present)->withSpinner();
    }
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary&) override;

private:
    std::string m_receiverName;
};
struct UnKingsGiftPostCommand : KingsGiftPostCommand {
    UnKingsGiftPostCommand(Text uid, Text receiverName, int present)
        : KingsGiftPostCommand(uid, receiverName, present, "Send.UnKing.Present") {}
};
struct LittleKingsGiftPostCommand : KingsGiftPostCommand {
    LittleKingsGiftPostCommand(int facility, Text uid, Text receiverName, int present)
        : KingsGiftPostCommand(uid, receiverName, present, "Send.King.Facilities.Present") {
        with("type", facility);
    }
};
