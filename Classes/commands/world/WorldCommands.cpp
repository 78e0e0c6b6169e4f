/*
 * Builds the requests for tiles, cross-server news and place details, and puts what comes back
 * into the world, player and shared data. A reply first goes through handleRecieve, which decides
 * whether it belongs to this request; onReply then works on the parameters alone. Requests for
 * other kingdoms override send to take the second connection.
 */
#include "WorldCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/configUtils.h"
#include "controller/marches/lateMarches.h"
#include "controller/net/NetControllerAdvanced.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "records/data.h"
#include "records/fillRecord.h"

Dictionary& paramsOfReply(Dictionary* reply) { return *CCCommonUtils::castDict(reply->objectForKey("params")); }
static int shownServer(int serverId) { return serverId == -1 ? world().getCurrentServerId() : serverId; }

// The values are compared as text. With detail requests for points 5 and 9 on their way, a reply
// with point 9 gets false from the first and is taken by the second.
bool MatchedCommand::handleRecieve(Dictionary* reply) {
    const Dictionary& params = paramsOfReply(reply);
    for (const std::string& key : m_repeated)
        if (params.has(key) && params.getString(key) != getData()->getString(key)) return false;
    return CommandBase::handleRecieve(reply);
}

// Server -1 is resolved here, when the request is built, so the stored "serverId" is a real one by
// the time send reads it.
static void askAround(CommandBase& request, Vec2 point, int timeStamp, int type, int serverId) {
    request.with("x", int(point.x))
        ->with("y", int(point.y))
        ->with("timeStamp", timeStamp)
        ->with("type", type)
        ->with("serverId", shownServer(serverId))
        ->silently();
}

WorldCommand::WorldCommand(Vec2 point, int timeStamp, int type, int serverId) : MatchedCommand("world.get", {"timeStamp", "x", "y"}) {
    askAround(*this, point, timeStamp, type, serverId);
    if (!awaitedOnMap().march.empty()) putParam("extendMarchUuid", awaitedOnMap().march);
    // Cleared on construction, before anything is sent; undo sets it back.
    world().isAsyEnd = false;
}

bool WorldCommand::handleRecieve(Dictionary* reply) {
    // Written before the match is known. The request that takes the reply has written its own type
    // last, so a value from one that refused it doesn't survive.
    paramsOfReply(reply).set("t", getData()->getString("type"));
    return MatchedCommand::handleRecieve(reply);
}

void WorldCommand::onReply(const Dictionary& params) {
    if (params.has("leaderWorldPoint")) world().initAleaderRangData(params.getInt("leaderWorldPoint"));
    storeValue(world().kuafuKillOpen, params.objectForKey("crossOpen"));
    storeValue(world().kuafuTargetServer, params.objectForKey("crossTargetServer"));
    if (!params.has("cnServer")) return;
    // At home the number becomes the player's own; abroad it is only compared with the one stored.
    if (player().isInSelfServer()) player().setCnServer(params.getInt("cnServer"));
    else data().setIsCityMoved(params.getInt("cnServer") == player().getCnServer());
}

void WorldCommand::undo() { world().isAsyEnd = true; }

WorldCrossServerCommand::WorldCrossServerCommand(Vec2 point, int timeStamp, int type, int serverId) : CommandBase("world.get.cross") {
    askAround(*this, point, timeStamp, type, serverId);
}

void WorldCrossServerCommand::send() {
    if (world().isInSelfServer(getData()->getInt("serverId"))) return;
    NetControllerAdvanced& abroad = *NetControllerAdvanced::shared();
    abroad.clearSpecialCommand();
    abroad.addSpecialCommand(this);
    abroad.send(this);
}

void WorldLeaveCrossServerCommand::send() { NetControllerAdvanced::shared()->send(this); }

void WorldDetailCommand::onReply(const Dictionary& params) {
    if (params.has("erp")) {
        // Replaced as a whole before the "erp" entries are handed on. The times are divided as
        // doubles and then cut to int: 1500000999 becomes 1500000.
        world().findings = {{}, true, int(params.getDouble("st") / 1000), int(params.getDouble("et") / 1000)};
        eachDictionary(params.getArray("erp"), [](const Dictionary& finding) { world().addMonsetResearchInfo(finding, false); });
    }
    if (params.has("mmhp") && params.has("mchp")) postNotification("msg.world.defail.view", const_cast<Dictionary*>(&params));
}
