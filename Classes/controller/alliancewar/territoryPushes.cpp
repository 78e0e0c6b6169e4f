// The server's news of an alliance's buildings, and what the login tells of them.
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/utilHooks.h"
#include "QJTerritoryController.h"
#include "controller/Features.h"
#include "controller/marches/marchMessages.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliancewar/notices.h"

// A march of the player's that works there.
static void followMarch(const Dictionary& params) {
    MarchInfo* march = world().getMarchInfo(params.getString("uuid"));
    if (!march || !march->isOwn()) return;
    if (march->state == kMarchStaying) {
        march->territoryUpdateTime = params.getDouble("updateTime");
        march->territoryStartTime = params.getDouble("startTime");
        march->territoryState = params.getInt("stat");
        march->territoryLevel = params.getInt("level", march->territoryLevel);
    }
    playMarchSound();
    queues().addMarchQueueInfo(march->uuid);
}

static void onBuilding(Dictionary* params) {
    if (!world().switches.hasTerritories) return;
    followMarch(*params);
    WorldCityInfo* tile = params->has("pointId") ? world().getWorldCityInfo(placeOfNews(*params, "pointId")) : nullptr;
    if (!tile) return;
    readTerritoryTile(*tile, *params);
    tile->territory.apst = params->getInt("apst");  // news that don't speak of a plunder tell that it's over
    if (tile->territory.allianceId == ownAlliance().uid) territories().updateLevel(tile->territory.itemId, tile->territory.level);
    if (WorldMap::shown()) WorldMap::shown()->onRefreshAAreaBuilding(tile->index, tile->territory.state, false);
    postNotification(notice::territoryChanged, Integer::create(tile->index));
}

static void onMine(Dictionary* params) {
    constexpr int kOlderMines = 2;
    if (world().switches.resourceStation != kOlderMines) return;
    followMarch(*params);
    WorldCityInfo* tile = params->has("pointId") ? world().getWorldCityInfo(placeOfNews(*params, "pointId")) : nullptr;
    if (!tile) return;
    auto& mine = tile->territoryMine;
    mine.state = params->getInt("stat", mine.state);
    mine.defence = params->getInt("curDef", mine.defence);
    mine.maxDefence = params->getInt("maxDef", mine.maxDefence);
    if (params->has("buildingSpd")) mine.speed = params->getDouble("buildingSpd") * 1000;
    if (params->has("startTime")) mine.startTime = params->getDouble("startTime") / 1000;
    if (params->has("updateTime")) mine.updateTime = params->getDouble("updateTime") / 1000;
    mine.amount = params->getDouble("tq", mine.amount);
    if (WorldMap::shown()) WorldMap::shown()->onRefreshAAreaBuilding(tile->index, mine.state, true);
    postNotification(notice::territoryChanged, Integer::create(tile->index));
}

constexpr PushRow territoryPushRows[] = {
    {"push.territory.resource.update", onMine},
    {"push.territory.update", onBuilding},
};

constexpr InitRow territoryInitRows[] = {
    {25, "dataConfig", [](Ref*, Dictionary*) { territories().init(); }},
};

void registerTerritories() {
    features::add(territoryPushRows);
    features::add(territoryInitRows);
    utilHooks().territoryEffect = [](const std::string& id, int level, int effect) {
        return territories().getTerritoryEffectValue(id, level, effect);
    };
}
