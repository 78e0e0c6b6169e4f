/*
 * Turns what the player chose on the map or in a window into requests to the server. Ordinary and
 * festive marches go through one path, which checks the stamina, sends the order and moves the
 * view home; scouting sends its request directly. Nothing here enters a new march in the world's
 * table, except the tutorial's, which the world controller makes up itself. Wherever the map is
 * used it may be absent, and the request goes out all the same.
 */
#include "marchActions.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/utils/configUtils.h"
#include "commands/marches/MarchCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "records/data.h"

// The boss comes first and can also be named by the caller, even if the tile isn't known as one.
// Land without any of these types costs 0.
static int staminaFor(const worldGrid::Place& target, int targetType) {
    const WorldCityInfo tile = world().tileOrLand(target);
    if (tile.type == kBossTile || targetType == kBossTile) return data().worldConfig.bossEnergyCost;
    if (tile.type == kMonsterTile) return data().worldConfig.monsterEnergyCost;
    if (tile.type == kCostlyDiscoveryTile) return toInt(CCCommonUtils::getDiscoveryPropById(tile.discovery.id, "cost_exp"));
    return tile.type == kVirtualPlayerTile ? tile.virtualPlayerStamina : 0;
}

// What a march costs is taken by its request, which gives it back when it fails.
static bool payAndSend(const MarchOrder& order) {
    if (order.stamina > 0 && order.stamina > world().stamina.points) {
        toast("137490");
        return false;
    }
    (new WorldMarchCommand(order))->sendAndRelease();
    if (WorldMap* map = WorldMap::shown()) map->gotoTilePoint(world().getSelfPoint(), false, world().getSelfServerId());
    return true;
}

bool afterMarchDeploy(const MarchSetUp& march) {
    // In this lesson the choices from the window are ignored: the world controller makes up the
    // march and asks for the battle.
    if (worldLesson().fieldMonster) {
        world().addTestData(march.target.index);
        if (WorldMap* map = WorldMap::shown()) map->gotoTilePoint(world().getSelfPoint());
        return true;
    }
    const int stamina = staminaFor(march.target, march.targetType);
    // A virtual player's tile can cost stamina too, yet it is attacked and not hunted, so the cost
    // alone doesn't decide.
    const bool hunts = stamina > 0 && world().tileOrLand(march.target).type != kVirtualPlayerTile;
    const MarchMethodType byTarget = hunts ? kHuntMarch : kAttackMarch;
    // A method given by the window wins over the one derived from the target. Values of haveOwner
    // from kRuinTimes on carry a choice counted from 1: kRuinTimes itself gives an ept of 1, and
    // two more give 3. Below that ept is -1.
    return payAndSend({
        .target = march.target,
        .method = march.method != -1 ? MarchMethodType(march.method) : byTarget,
        .ownerFlag = march.haveOwner == kOwned,
        .soldiers = march.soldiers,
        .ept = march.haveOwner >= kRuinTimes ? march.haveOwner - kRuinTimes + 1 : -1,
        .generals = Array::create(),
        .waitIndex = march.method == kRallyMarch ? march.rallyWait : -1,
        .team = march.method == kJoinRallyMarch ? march.team : "",
        .heroId = march.heroId,
        .itemId = march.itemId,
        .stamina = stamina,
    });
}

void attackChristmas(int index) {
    const WorldCityInfo* tile = world().getWorldCityInfo(index);
    // Without a known tile there is no place to send to, and nothing happens.
    if (!tile) return;
    MarchOrder order{.target = tile->place(), .method = kFestiveMarch};
    if (tile->type == kMonsterTile) order.stamina = world().getMonsterUsePower(index);
    // A monster whose own cost is 0 falls back to the general one, so that payAndSend still checks
    // the stamina.
    if (tile->type == kMonsterTile && order.stamina == 0) order.stamina = data().worldConfig.monsterEnergyCost;
    payAndSend(order);
}

void sendScout(const worldGrid::Place& target, int food) {
    auto* request = new WorldMarchCommand({.target = target, .method = kScoutMarch, .food = food, .breaksShield = true});
    // The index is copied, because the reference to the target may no longer be valid when the
    // request fails.
    request->orElse([index = target.index] {  // the target may be gone
        if (WorldMap* map = WorldMap::shown()) map->updateDynamicMap(WorldController::getPointByIndex(index));
    });
    request->sendAndRelease();
}

void afterMarchSpeedUp(const std::string& uuid, const std::string& itemUuid) {
    (new WorldMarchSpeedUpCommand(uuid, itemUuid))->sendAndRelease();
}

void afterMarchCancel(const std::string& uuid, const std::string& itemUuid) {
    (new WorldMarchCancelCommand(uuid, itemUuid))->sendAndRelease();
}

void onChangeMarchTime() {
    constexpr double kLeft = 8500;
    MarchInfo* march = world().getMarchInfo(world().tutorialMarchUuid);
    if (!march) return;
    // Both times move by the same amount, so the duration stays and the march jumps ahead. At
    // 100000 with an endTime of 140000, 31500 is saved and the march arrives at 108500. One with
    // less than 8.5 seconds left would be moved later instead.
    const double saved = march->endTime - (worldNow() + kLeft);
    march->startTime -= saved;
    march->endTime -= saved;
    march->redraw = true;
    queues().updateMarchQueueInfo(march->uuid);
}

CommandBase* addFavorite(const std::string& name, int index, int type, bool fromTile) {
    // Without fromTile, or when the tile isn't known, type and resource go out as -1 and the
    // server is the one being viewed.
    const WorldCityInfo* tile = fromTile ? world().getWorldCityInfo(index) : nullptr;
    const int resource = !tile                              ? -1
                         : tile->type == kResourceTile      ? tile->resource.type
                         : tile->type == kTerritoryMineTile ? tile->territoryMine.resource
                                                            : -1;
    const int server = tile ? tile->serverId : world().getCurrentServerId();
    return new WorldAddFavoriteCommand(name, index, type, server, tile ? tile->type : -1, resource);
}

const MailState::ScoutMail* freshScoutMark(const WorldCityInfo& tile) {
    const std::string key = tile.type == kCityTile ? tile.ownerName : fmt::format("_31{}", tile.objectIndex());
    const auto* report = findIn(mailState().detectMailMap, key);
    // The clock runs in milliseconds and createTime in seconds, hence the division. With 30
    // minutes allowed, a report 1799 seconds old is offered and one of 1800 isn't.
    return report && worldNow() / 1000 - report->createTime < world().switches.scoutMarkMinutes * 60 ? report : nullptr;
}
