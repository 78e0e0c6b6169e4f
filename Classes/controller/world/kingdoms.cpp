// The world controller's kingdoms: their list, and where each lies among the others.
#include "Ext/LocalController.h"
#include "WorldController.h"
#include "commands/world/PlaceCommands.h"
#include "engine/base/convert.h"
#include "records/allianceevents/LaunchCentre.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include <cmath>

int WorldController::getCurrentServerId() const { return player().currentServerId; }
bool WorldController::isInGreatLaunchCenter() const { return isLaunchCentre(getCurrentServerId()); }
int WorldController::getGreatLaunchCenterServerId() const { return launchCentre().kingdom; }
int WorldController::getSelfServerId() const { return player().serverId; }

// The list is searched first, then the separate kingdomServer record, for which -1 never counts as
// a match. The result is null for an unknown id. It can point into serverList, so it must not be
// kept across parseServerList, which clears that list.
const ServerListInfo* WorldController::findServer(int id) const {
    const auto found = std::ranges::find(serverList, id, &ServerListInfo::id);
    return found != serverList.end() ? &*found : id != -1 && kingdomServer.id == id ? &kingdomServer : nullptr;
}

void WorldController::getServerList() { (new GetAllServerListCommand)->sendAndRelease(); }

// Outwards from the middle of a grid that is large enough for all.
static void layOutSpiral(std::vector<ServerListInfo>& servers) {
    constexpr worldGrid::Tile directions[] = {{0, -1}, {-1, 0}, {0, 1}, {1, 0}};
    // The grid is counted in groups of nine with a margin of four. Nine servers give side 6 and
    // middle 4; ten give side 7 and middle 6.
    const int side = int(std::ceil(std::sqrt(4 * std::ceil(double(servers.size()) / 9)))) + 4, middle = 3 * ((side + 1) / 2) / 2;
    int column = middle - 1, row = middle, direction = 0, run = 0, steps = 1;
    for (ServerListInfo& server : servers) {
        server.column = column;
        server.row = row;
        // A step along a row changes the sum by one and a step along a column by two, so direct
        // neighbours get different pictures. The second remainder lifts negative values, which
        // keeps the result from 1 to 6. The first server, one column left of the middle, gets (0 +
        // 3 + 1) % 6 + 1 = 5.
        server.picture = ((2 * (middle - row) + 3 + (middle - column)) % 6 + 6) % 6 + 1;
        column += directions[direction].x;
        row += directions[direction].y;
        // Legs of direction 0 take run + 1 steps, those of direction 1 take run - 1, the other two
        // take run. As run grows by 2 at the end of each leg of direction 0, the legs are 1, 1, 2,
        // 2, 3, 3, 4, 4 long and no place is taken twice.
        if (++steps < run + (direction == 0) - (direction == 1)) continue;
        direction = (direction + 1) % 4;
        steps = 0;
        if (direction == 1) run += 2;
    }
}

void WorldController::parseServerList(const Dictionary& reply) {
    // A reply without a list leaves all that is known as it was.
    if (!reply.getArray("list")) return;
    serverList.clear();
    // The record is emptied before it is filled, so that nothing of the former one stays in fields
    // that the reply omits.
    if (const Dictionary* centre = reply.getDictionary("kingdomServer")) (kingdomServer = {}).fill(*centre);
    eachDictionary(reply.getArray("list"), [this](const Dictionary& entry) { serverList.emplace_back().fill(entry); });
    // The layout needs the complete list, since the number of servers decides where the middle is.
    layOutSpiral(serverList);
    if (const ServerListInfo* home = findServer(getSelfServerId())) player().serverName = home->name;
}

// The map asks for these at every move.
static const std::map<int, Vec2>& serverBlocks() {
    static std::map<int, Vec2> blocks;
    // The table is read once and then kept; as long as it is empty, the next call tries again.
    if (blocks.empty())
        for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("serverpos"))
            if (auto* block = dynamic_cast<Dictionary*>(entry))
                blocks[toInt(id.view())] = {float(block->getInt("X")), float(block->getInt("Y"))};
    return blocks;
}

// An unknown id gives Vec2() and no error, so callers that add to the result go on from there.
Vec2 WorldController::getServerPosById(int id) {
    const auto found = serverBlocks().find(id);
    return found == serverBlocks().end() ? Vec2() : found->second;
}

int WorldController::getServerIdByServerPoint(Vec2 block) {
    // Exact comparison of floats works here because the blocks come from whole numbers. Should two
    // kingdoms share a block, the lower id wins, as the map is sorted by id; -1 means that no
    // kingdom lies there.
    for (auto& [id, place] : serverBlocks())
        if (place == block) return id;
    return -1;
}

int WorldController::getRoundServer(int id, int neighbour) {
    // The eight neighbours go round in a circle, so the one opposite to n is (n + 4) % 8.
    constexpr Vec2 around[] = {{-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}};
    assert(neighbour >= 0 && neighbour < 8);
    return getServerIdByServerPoint(getServerPosById(id) + around[neighbour]);
}

Vec2 WorldController::getChangeViewPosByServerPos(Vec2 block, bool gapped) const {
    if (currentMapType != kNormalMap) return {};
    const float side = gapped ? kBlockWidth / kTileWidth : worldGrid::kSide;
    // Blocks lie in a diamond pattern: one step in x goes half a block right and half a block
    // along y, one step in y goes left instead. Block (1, 1) therefore has x = 0 and y = side *
    // kTileHeight.
    return {(block.x - block.y) * side * kTileWidth / 2, (block.x + block.y) * side * kTileHeight / 2};
}

Vec2 WorldController::getServerViewPosByPos(Vec2 block) const {
    constexpr float kGap = 384;
    if (currentMapType != kNormalMap) return {};
    // The current kingdom is subtracted first, so its own block lands on the constant part of the
    // sum and the others lie around it.
    return getChangeViewPosByServerPos(block - getServerPosById(getCurrentServerId()), true) + kBlocksCentre +
           Vec2(kGap - kBlockWidth / 2.f, kGap - kBlockHeight / 2.f);
}
