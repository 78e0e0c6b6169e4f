#pragma once
// Requests of the world map. Who sends one chains `then` and `orElse` on, as with any request.
#include "commands/CommandBase.h"
#include "engine/base/geometry.h"
#include "records/world/worldGrid.h"

Dictionary& paramsOfReply(Dictionary* reply);

// Several of one name may be on their way: a reply that repeats a parameter belongs to the request with that value. One that doesn't
// repeat it, as most refusals, ends the first.
class MatchedCommand : public CommandBase {
public:
    MatchedCommand(const std::string& name, std::vector<std::string> repeated) : CommandBase(name), m_repeated(std::move(repeated)) {
        m_errors = Errors::none;
    }
    bool handleRecieve(Dictionary* reply) override;

private:
    std::vector<std::string> m_repeated;
};

// The tiles and marches around a point. Its `then` gets them, with the `type` as "t". Server -1 is the one that is looked at.
class WorldCommand : public MatchedCommand {
public:
    WorldCommand(Vec2 point, int timeStamp, int type, int serverId = -1);
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;
};

// Has another kingdom push its news of that place, on the second connection. For the home kingdom it isn't sent.
class WorldCrossServerCommand : public CommandBase {
public:
    WorldCrossServerCommand(Vec2 point, int timeStamp, int type, int serverId = -1);
    void send() override;
};

struct WorldLeaveCommand : CommandBase {
    WorldLeaveCommand() : CommandBase("world.leave") { silently(); }
};
struct WorldLeaveCrossServerCommand : CommandBase {
    WorldLeaveCrossServerCommand() : CommandBase("world.leave.cross") { silently(); }
    void send() override;
};

struct WorldDetailCommand : MatchedCommand {
    WorldDetailCommand(int index, int serverId) : MatchedCommand("world.get.detail", {"point"}) {
        with("point", index)->with("serverId", serverId);
    }
    void onReply(const Dictionary& params) override;
};
struct WorldScoutDetailCommand : MatchedCommand {
    explicit WorldScoutDetailCommand(int index) : MatchedCommand("world.scout.detail", {"point"}) { with("point", index)->askAgain(); }
};
