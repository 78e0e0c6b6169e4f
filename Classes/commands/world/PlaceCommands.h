#pragma once
// Requests that move the city, keep favourites, place an alliance's buildings, and ask about kingdoms and their wars.
#include "WorldCommands.h"

bool hasNeverMoved();  // so the HUD and the help page may lead him to his alliance

// "msg.city.moved" follows a move that was allowed, with the invitation's mail uid or "".
class CityMoveCommand : public CommandBase {
public:
    void addMailUid(const std::string& uid);

protected:
    CityMoveCommand(const char* name, int index) : CommandBase(name) { with("point", index)->withHint(); }
    void onReply(const Dictionary& params) override;
};

class WorldCityMoveCommand : public CityMoveCommand {
public:
    WorldCityMoveCommand(int index, const std::string& itemUuid);  // index 0: anywhere
    void setAlCityMove() { with("toAllianceRound", 1); }
    void onReply(const Dictionary& params) override;
};
// The same from the bag or the map: a random move is first held against marches and attacks. False: a hint says why not.
bool moveCityByItem(int index, int itemId, const std::string& mailUid = "");

struct WorldCityMoveGoldCommand : CityMoveCommand {
    explicit WorldCityMoveGoldCommand(int index) : CityMoveCommand("world.mv.gold", index) {}
    bool handleRecieve(Dictionary* reply) override;
};

// Locks the map until it fails; when it succeeds, the game logs in anew at the other kingdom.
struct WorldCrossCityMoveCommand : CommandBase {
    enum Type { kForGood = 0, kToFight = 1, kToLaunchCentre = 5, kHome = 6 };
    WorldCrossCityMoveCommand(int index, const std::string& itemUuid, int serverId, int type, const std::string& ticketUuid = "");
    void send() override;
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;
};

void logInAfterMove(const Dictionary& params);  // "uid" and "serverInfo": the city stands in another kingdom now

struct InviteTeleportCommand : CommandBase {
    InviteTeleportCommand(const std::string& targetUid, const std::string& allianceId, int index);
    void onReply(const Dictionary& params) override;
};
struct RefuseTeleportCommand : CommandBase {
    explicit RefuseTeleportCommand(const std::string& mailId) : CommandBase("al.invite.move.refuse") { with("mailId", mailId); }
};

// --- favourites: these keep the world's table

struct WorldAddFavoriteCommand : MatchedCommand {
    WorldAddFavoriteCommand(const std::string& name, int point, int type, int server, int cityType = 0, int resType = 0);
    void onReply(const Dictionary& params) override;
};
struct WorldDelFavoriteCommand : MatchedCommand {
    WorldDelFavoriteCommand(int point, int server) : MatchedCommand("world.favo.del", {"point"}) {
        with("point", point)->with("server", server)->withHint()->askAgain();
    }
    void onReply(const Dictionary& params) override;
};
struct WorldGetFavoriteCommand : CommandBase {
    WorldGetFavoriteCommand();
    void onReply(const Dictionary& params) override;
};

// --- territory: what comes of these is pushed

struct WorldAllianceAreaCreateCommand : CommandBase {
    WorldAllianceAreaCreateCommand(const std::string& name, int point, const std::string& uid) : CommandBase(name) {
        with("point", point)->with("uid", uid)->withHint();
    }
    void onReply(const Dictionary& params) override;
};
struct WorldAllianceAreaCancelCommand : CommandBase {
    WorldAllianceAreaCancelCommand(const std::string& name, int point, const std::string& uid) : CommandBase(name) {
        with("point", point)->with("uid", uid)->withHint();
    }
};
struct WorldTerritoryResCancelCommand : CommandBase {
    WorldTerritoryResCancelCommand(const std::string& uid, int point, int resType) : CommandBase("territory.resource.cancel") {
        with("uid", uid)->with("point", point)->with("resType", resType)->withHint();
    }
};
struct WorldResAddCmd : CommandBase {
    WorldResAddCmd(const std::string& name, int point, int buildType) : CommandBase(name) {
        with("point", point)->with("buildType", buildType)->withHint();
    }
};

// --- kingdoms

struct WorldActivityGetCommand : CommandBase {
    WorldActivityGetCommand() : CommandBase("act.ls") { withHint(); }
    void onReply(const Dictionary& params) override;
};
struct GetAllServerListCommand : CommandBase {
    GetAllServerListCommand() : CommandBase("cross.server.ls", kOncePerName) { askAgain(); }
    void onReply(const Dictionary& params) override;
};
struct WorldSearchUserCommand : CommandBase {  // its reply has the lords in "list"
    WorldSearchUserCommand(const std::string& name, int page) : CommandBase("world.search.user") { with("name", name)->with("page", page); }
};

// --- for features to come; nobody uses these yet

struct GetNearestPointCommand : CommandBase {  // of those around a tile that a mail invites to; its page hears the answer
    GetNearestPointCommand(const std::string& mailUid, int index);
    bool handleRecieve(Dictionary* reply) override;

private:
    std::string m_mailUid;
};

struct WorldTerritoryResCreateCommand : CommandBase {
    WorldTerritoryResCreateCommand(int point, int resType) : CommandBase("territory.resource.create") {
        with("point", point)->with("resType", resType)->withHint();
    }
};

struct CrossWorldActivityGetCommand : CommandBase {
    explicit CrossWorldActivityGetCommand(int pointId);
    void onReply(const Dictionary& params) override;
};

struct GetFightInfoCommand : CommandBase {
    GetFightInfoCommand(int start, int end, int pointId) : CommandBase("kingdom.fight.bulletin") {
        with("pointId", pointId)->with("start", start)->with("end", end)->withHint();
    }
};
