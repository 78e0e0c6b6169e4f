// What the server tells of marches. These only change records: the map draws them at its next frame, and the controller's tick ends them.
// News of a march that isn't known makes no record.
#include "EnemyInfoController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/written.h"
#include "QJMissileController.h"
#include "controller/Features.h"
#include "controller/core/RewardController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/TroopsController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/scene/scheduler.h"
#include "marchMessages.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/marches/notices.h"

namespace {

// Milliseconds, like the times of a march. After a fight turnHome() puts kFightTime on the way
// home, which leaves the map two seconds for the fight.
constexpr double kFightTime = 2000, kKnightLingers = 8000;

// One that the march has to do with; null: the map doesn't show it, or shows another State.
WorldCityInfo* tileOf(const MarchInfo& march, int index) { return world().getWorldCityInfo({march.serverId, index}); }

// Asks by index alone, without the march's State as tileOf() does. Nothing happens when the tile
// has no record or the map isn't shown, so callers needn't test either.
void redrawMarchTile(int index) {
    if (WorldCityInfo* tile = world().getWorldCityInfo(index); tile && WorldMap::shown()) WorldMap::shown()->createCity(*tile);
}

void tellOfArrival(const MarchInfo& march, bool isAid = false) {
    if (march.isOwn()) showMarchMessage(isAid ? "136009" : "136000", isAid ? "136010" : "136001", march.ownerName);
}

// The queue's row is brought up to date before the notification goes out, so whoever hears it
// finds the new times there. Marches of others have no row here.
void refreshOwnRow(const MarchInfo& march) {
    if (!march.isOwn()) return;
    queues().addMarchQueueInfo(march.uuid);
    postNotification(notice::marchUpdated, String::create(march.uuid));
}

// The march of the player's that follows this one in a rally.
MarchInfo* ownMarchLedBy(const std::string& uuid) {
    // A march whose team is its own uuid is passed over, so this finds a follower and not the
    // leader. On null onWon() takes the march of the uuid itself.
    for (auto& [other, march] : world().marches)
        if (march.isOwn() && march.team == uuid && other != uuid && isOneOf(march.method, {kRallyMarch, kJoinRallyMarch})) return &march;
    return nullptr;
}

// The tile that it has held is free again.
void leaveTile(MarchInfo& march, bool isEmptied) {
    // Overrides whatever the caller has put into drawState. For tile types in neither list the
    // drawing stays as the caller left it.
    if (WorldController::isAboutResTile(march.targetType)) march.drawState = isEmptied ? kDrawCleared : kDrawLeft;
    else if (isOneOf(march.targetType, {kCampTile, kRuinTile, kTerritoryTile, kTerritoryMineTile})) march.drawState = kDrawLeft;
    if (!march.isOwn()) return;
    if (march.targetType == kRuinTile) world().findings = {};
    // Callers come here once the march is returning, so its start is the tile it has left, not
    // home.
    const int index = march.startIndex;
    // The enemies listed for the tile go only if no other march of the player's stays there and it
    // isn't the player's own city, which can still be attacked.
    if (index != world().getSelfCityIndex() && !world().ownMarchStayingAt(index)) enemyInfo().removeEnemiesAt(index);
}

// --- leaving, and setting out for home

void endShieldOf(const MarchInfo& march) {
    if (march.isOwn()) {
        player().protectEndTime = 0;
        // The range takes in both its ends. The entries stay in the map with an end of 0, since
        // end is a reference into it.
        for (auto& [state, end] : effectState().stateEndTimeMap)
            if (state >= stateIds::kFirstShield && state <= stateIds::kNewcomersShield) end = 0;
    }
    PlayerTileInfo* owner = findPlayerTile(march.ownerName);
    if (!owner) return;
    // Done for the player's own city as well as for others: the part above changes the player's
    // data, this one changes what the map draws.
    owner->protectEnd = 0;
    redrawMarchTile(owner->cityIndex);
}

void tellOfOwnMarch(const MarchInfo& march, const Dictionary& params) {
    if (march.state == kMarchGoing && march.method == kGiftMarch) showMarchMessage("78000124", "78000125", params.getString("fn"));
    // What follows concerns only the way back from a city. Scouts and traders are told of here,
    // when the push turns them round.
    if (march.state != kMarchReturning || march.targetType != kCityTile) return;
    if (march.method == kScoutMarch) {
        showMarchMessage("136005", "136006", march.ownerName);
        playMarchSound();
    }
    if (march.method == kTradeMarch) {
        showMarchMessage("136014", "136015", march.ownerName);
        playMarchSound();
    }
    if (march.method == kJoinRallyMarch) showMarchMessage("136009", "136010", march.ownerName);
}

void onMarch(Dictionary* params) {
    if (params->getString("uuid").empty()) return;
    // The old state must be read before takeMarch() writes the new one into the record. Afterwards
    // known only serves to tell a new march from one already there.
    const MarchInfo* known = world().getMarchInfo(params->getString("uuid"));
    const bool hasStayed = known && known->state == kMarchStaying;
    const bool isAbroad = params->getBool("IsFromCrossObserver");
    // Without a serverId in the push, news from a State that is merely being watched counts for
    // the State now shown; other news passes -1.
    MarchInfo& march = world().takeMarch(*params, params->getInt("serverId", isAbroad ? world().getCurrentServerId() : -1));
    march.redraw = true;
    march.updateHeroInfo(*params);
    // Only the change from staying to returning frees a tile. A march that turns back on its way
    // has held none.
    if (march.state == kMarchReturning && hasStayed) leaveTile(march, params->has("empty"));
    // The mere presence of the key ends the shield; its value isn't read.
    if (params->has("prt")) endShieldOf(march);
    if (march.isOwn()) {
        if (!known) marchTroops().retSaveBattle();
        if (params->has("remainMissileCount")) QJMissileController::updateNum(march.missileId, params->getInt("remainMissileCount"));
        tellOfOwnMarch(march, *params);
        refreshOwnRow(march);
        world().readStamina(*params);
    }
    // It set out this moment. A larger difference is a push that was held up, not a clock that is wrong.
    if (const double off = std::abs(worldNow() - march.startTime); off > 1000 && off < 10000) world().resetTime(march.startTime);
    if (march.method == kMissileMarch) redrawMarchTile(march.targetIndex);
}

// --- arriving

void turnHome(MarchInfo& march, const Dictionary& params, double delay) {
    // The delay is added after the push has been read, to both ends, so the way keeps its length
    // and only begins later: with a delay of 2000, 50000 to 80000 becomes 52000 to 82000. From
    // here on startIndex is the far tile, which onLost() and leaveTile() rely on.
    march.updateRoute(params);
    march.updateInfo(params);
    march.updateSoldiers(params);
    march.startTime += delay;
    march.endTime += delay;
    march.state = kMarchReturning;
}

// The map may have begun to show the fight by itself.
void showFight(MarchInfo& march) {
    if (march.drawState != kDrawBattleShown) march.drawState = kDrawBattle;
}

void stay(MarchInfo& march, bool hasFought) {
    // Must come before the state is overwritten. With home at 100 and the tile at 200, a march
    // turned round has start 200 and target 100; the swap makes 200 the target again.
    if (march.state == kMarchReturning) std::swap(march.startIndex, march.targetIndex);  // the map had turned it round
    march.drawState = hasFought ? kDrawBattle : kDrawArrived;
    march.state = kMarchStaying;
}

// The defender is whoever the record of the tile names as owner. If the tile or that player isn't
// known, nothing is marked.
void markDefender(const MarchInfo& march, int index, const Dictionary& params) {
    const WorldCityInfo* tile = tileOf(march, index);
    PlayerTileInfo* defender = tile ? findPlayerTile(tile->ownerName) : nullptr;
    if (!defender) return;
    // Values that the push lacks keep what is known. Mind the units: ft is stored as it comes,
    // while rdt and the buffs' endTime are multiplied by 1000, so an rdt of 120 is stored as
    // 120000.
    defender->fireEnd = params.getDouble("ft", defender->fireEnd);
    if (params.has("rdt")) defender->rdtEnd = params.getDouble("rdt") * 1000;
    // The buffs are merged by ID. One that the list doesn't name keeps its old end.
    eachDictionary(params.getArray("defBuffList"),
                   [&](const Dictionary& buff) { defender->buffs[buff.getString("buffID")] = buff.getDouble("endTime") * 1000; });
    const Dictionary* status = params.getDictionary("statusObj");
    if (const Dictionary* ends = status ? status->getDictionary("effectState") : nullptr) {
        defender->airDefenceEnd = ends->getDouble("500900", defender->airDefenceEnd);
        defender->stenchEnd = ends->getDouble("500901", defender->stenchEnd);
        defender->gasEnd = ends->getDouble("500902", defender->gasEnd);
    }
    redrawMarchTile(index);
}

void winAtCity(MarchInfo& march, int index, const Dictionary& params) {
    // Those who come to help stay in the city; everyone else has fought and turns home below.
    // onWon() tells the two apart afterwards by the march's state.
    if (isOneOf(march.method, {kReinforceMarch, kBountyMarch, kJoinRallyMarch})) {
        if (march.method == kJoinRallyMarch) {
            march.rallyTime = params.getDouble("tct", -1);
            march.team = params.getString("team");
            march.startTime = params.getDouble("st");
            march.endTime = params.getDouble("et");
            // Without mt the whole span counts: an st of 1000 and an et of 61000 give a duration
            // of 60000.
            march.duration = params.getDouble("mt", march.endTime - march.startTime);
            march.updateInfo(params);
            march.updateSoldiers(params);
        }
        stay(march, false);
        return tellOfArrival(march, true);
    }
    turnHome(march, params, kFightTime);
    showFight(march);
    // Must follow turnHome(), which would otherwise replace this end with the one from the push.
    if (march.method == kKnightMarch) march.endTime = worldNow() + kKnightLingers;
    markDefender(march, index, params);
    if (march.method != kMissileMarch) return tellOfArrival(march, march.method == kRallyMarch);
    // index was taken before the march turned round, so it still names the city that was hit.
    // tileOf() keeps the bomb off a map that shows another State.
    if (WorldMap::shown() && tileOf(march, index)) WorldMap::shown()->addBombAction(index);
    if (march.isOwn()) toast("109517");
}

void woundMonster(const MarchInfo& march, int index, const Dictionary& params) {
    WorldCityInfo* tile = tileOf(march, index);
    // The type is asked of the tile and not of the march, because something else may stand there
    // by now, whose record must not get a monster's strength.
    if (!tile || !params.has("mchp") || !isOneOf(tile->type, {kMonsterTile, kBossTile})) return;
    tile->monster.hp = params.getInt("mchp");
    if (tile->type == kBossTile) tile->monster.isHit = true;
    else if (tile->monster.hasFought && WorldMap::shown()) WorldMap::shown()->afterMonsterDead(index);
}

void winAtMonster(MarchInfo& march, int index, Dictionary& params) {
    const bool isBoss = march.targetType == kBossTile;
    // The condition reads as (boss, or none of the three event methods). So an event march against
    // an ordinary monster turns home at once, and all others wait for kFightTime.
    turnHome(march, params, isBoss || !isOneOf(march.method, {kEventMarch, kAllianceEventMarch, kAllianceEventReply}) ? kFightTime : 0);
    if (isBoss) showFight(march);
    else if (march.drawState == kDrawMoving) march.drawState = kDrawRemove;  // one sped up may still be drawn far from here
    woundMonster(march, index, params);
    tellOfArrival(march);
    const int level = toInt(CCCommonUtils::getPropById(params.getString("mId"), "level"));
    // With a pveLevel of 12, a win over level 13 raises it to 13 and posts the first kill; the
    // next win over level 13 ends here. A boss raises the level too, but without the notification.
    if (!march.isOwn() || level <= world().pveLevel) return;
    world().pveLevel = level;
    if (!isBoss) postNotification(notice::firstKill, &params);
}

void takeSpoils(MarchInfo& march, const Dictionary& params) {
    // Each of the three lists may be missing, and those present are handed over one by one.
    for (const char* key : {"reward", "rateReward", "killReward"})
        if (Array* rewards = params.getArray(key)) rewarder().retReward(rewards, true, true);
    world().readStamina(params);
    if (march.targetType == kRuinTile) postNotification("msg_monster_update", Integer::create(march.farIndex()));
    playMarchSound();
    refreshOwnRow(march);
}

void onWon(Dictionary* params) {
    constexpr int kOldMine = 4, kOldRuin = 5;  // tile types that only older servers have
    const std::string uuid = params->getString("uuid");
    // In a rally the push names the leader's march. If the player has one in it, that is the
    // record changed here, and the spoils go to its row.
    MarchInfo* found = ownMarchLedBy(uuid);
    if (!found && !(found = world().getMarchInfo(uuid))) return;
    MarchInfo& march = *found;
    // Both are copied before anything below turns the march round or swaps its ends.
    const int index = march.farIndex(), type = march.targetType;
    const bool hasFought = params->has("fight");
    WorldCityInfo* tile = tileOf(march, index);

    if (type == kCityTile) {
        // Leaves the record as it is: no turning, no message, no spoils.
        if (march.method == kZombieMarch) return;
        winAtCity(march, index, *params);
    } else if (type == kMonsterTile || type == kBossTile) {
        winAtMonster(march, index, *params);
    } else if (type == kVirtualPlayerTile || type == kVirtualAllianceTile) {
        turnHome(march, *params, kFightTime);
        showFight(march);
        if (type == kVirtualPlayerTile) tileOwners().virtualPlayers[params->getString("vpUuid")].fireEnd = params->getDouble("ft");
        redrawMarchTile(index);
    } else if (type == kOldRuin && params->getInt("t1") == 3) {
        // Only an old ruin with a t1 of 3 sends the march straight home. With any other t1 it
        // falls through to the last branch, where the march stays.
        turnHome(march, *params, 0);
        march.drawState = kDrawRemove;
    } else if (type == kThroneTile || type == kTrebuchetTile || isFacilityTile(type)) {
        stay(march, hasFought);
        if (WorldMap::shown()) WorldMap::shown()->followNews();
    } else {
        // The new owner is written only if the map's records have the tile. Territory tiles keep
        // the owner they have.
        if (tile && !isOneOf(type, {kTerritoryTile, kTerritoryMineTile})) tile->ownerName = params->getString("o");
        stay(march, hasFought && type != kRuinTile);
        if (type != kOldMine && type != kOldRuin) tellOfArrival(march);
    }
    // Asked of the state and not of the type, since a city can end either way. Marches sent home
    // have had their soldiers read by turnHome().
    if (march.state == kMarchStaying) {
        march.updateStay(*params);
        march.updateSoldiers(*params);
    }
    if (march.isOwn()) takeSpoils(march, *params);
}

void onLost(Dictionary* params) {
    constexpr double kProvisionalWay = 10000;
    MarchInfo* found = world().getMarchInfo(params->getString("uuid"));
    if (!found) return;
    MarchInfo& march = *found;
    // Read before turnHome(), which sets the state to returning.
    const bool hasFought = params->has("fight"), hasStayed = march.state == kMarchStaying;
    turnHome(march, *params, hasFought ? kFightTime : 0);
    // The first case that fits decides. One that stayed is drawn as leaving even if it has fought,
    // and a lost fight with an ordinary monster isn't shown, so a march still drawn as moving is
    // taken off.
    if (hasStayed) leaveTile(march, false);
    else if (hasFought && march.targetType != kMonsterTile) showFight(march);
    else if (march.drawState == kDrawMoving) march.drawState = kDrawRemove;
    // An et of 0 means the way home isn't known yet. The march then ends 12000 ms from now, 10000
    // of way and 2000 of fight, and is flagged as provisional.
    if (hasFought && params->getDouble("et") == 0) {
        march.endTime = worldNow() + kProvisionalWay + kFightTime;
        march.provisionalEnd = true;
    }
    // Comes after the provisional end and replaces it where both apply.
    if (march.method == kKnightMarch) march.endTime = worldNow() + kKnightLingers;
    woundMonster(march, march.startIndex, *params);
    // Other news of the defender, such as ft alone, isn't enough to mark the city here, whereas
    // winAtCity() marks it in any case.
    if (march.targetType == kCityTile && (params->has("rdt") || params->has("defBuffList"))) markDefender(march, march.startIndex, *params);
    if (!march.isOwn()) return;
    if (!hasStayed) tellOfArrival(march, march.method == kRallyMarch);
    takeSpoils(march, *params);
}

// --- changes on the way

void onSpeedUp(Dictionary* params) {
    MarchInfo* march = world().getMarchInfo(params->getString("uuid"));
    if (!march) return;
    // Moved too, so that the line's pieces stay where they are.
    march->startTime = params->getDouble("st", march->startTime);
    // Unlike st, et has no fallback, so the push has to carry it.
    march->endTime = params->getDouble("et");
    march->parseMarchTime(params->getArray("mt2"));
    march->redraw = true;
    refreshOwnRow(*march);
}

void onRecall(Dictionary* params) {
    MarchInfo* march = world().getMarchInfo(params->getString("uuid"));
    if (!march) return;
    const bool hasStayed = march->state == kMarchStaying;
    turnHome(*march, *params, 0);
    march->officer = params->getString("officer");
    march->redraw = true;
    // The map may have begun to show a fight, for what is gone or shielded by now.
    if (march->drawState != kDrawMoving) march->drawState = kDrawRemove;
    // Has to come after the line above: for tiles such as mines it replaces kDrawRemove with the
    // state for a tile that was left or cleared.
    if (hasStayed) leaveTile(*march, params->has("empty"));
    refreshOwnRow(*march);
}

void onAdded(Dictionary* params) {
    if (!params->getString("uuid").empty()) world().takeMarch(*params, params->getInt("serverId", -1));
}

void onDeleted(Dictionary* params) {
    MarchInfo* march = world().getMarchInfo(params->getString("uuid"));
    if (!march) return;
    march->state = kMarchReturning;
    // The record isn't erased here. With both ends at 0 it is over at once, and the next tick can
    // end it like any other.
    march->endTime = march->steps.endTime = 0;
    if (march->method == kMissileMarch) redrawMarchTile(march->targetIndex);
}

void onCompeting(Dictionary* params) {
    const auto [x, y] = worldGrid::tileOf(params->getInt("targetPoint"));
    CCCommonUtils::flyText(lang("137475", params->getString("userName"), fmt::format(" ({}) ", written::place(x, y))), palette::red);
}

void onStatuses(Dictionary* params) {
    if (MarchInfo* march = world().getMarchInfo(params->getString("uuid"))) march->updateStatuses(params->getDictionary("es"));
}

void onGatheringSpeed(Dictionary* params) {
    MarchInfo* march = world().getMarchInfo(params->getString("uuid"));
    if (!march) return;
    march->updateStay(*params);
    refreshOwnRow(*march);
}

// In a siege by monsters the names are the defender's: where the defence fails the march has won,
// so def.fail goes to onWon and def.win to onLost.
constexpr PushRow marchPushRows[] = {
    {"push.enemy.report", [](Dictionary* params) { enemyInfo().pushEnemyData(*params); }},
    {"push.missile.count", [](Dictionary* params) { QJMissileController::updateNum(params->getString("id"), params->getInt("count")); }},
    {"push.monster.siege.def.fail", onWon},
    {"push.monster.siege.def.win", onLost},
    {"push.world.march", onMarch},
    {"push.world.march.add", onAdded},
    {"push.world.march.compete", onCompeting},
    {"push.world.march.del", onDeleted},
    {"push.world.march.fail", onLost},
    {"push.world.march.retreat", onRecall},
    {"push.world.march.spd", onSpeedUp},
    {"push.world.march.win", onWon},
    {"push.world.res.spd", onGatheringSpeed},
    {"push.world.tower", onStatuses},
};

}

void registerMarchData() {
    features::add(marchPushRows);
    // The controller comes and goes with the player.
    static Ref* const clock = new Ref;
    // The static Ref gives the timer a target that outlives each controller, and enemyInfo() is
    // asked anew every second instead of being captured.
    Scheduler::getInstance().schedule(clock, "enemies", [](float) { enemyInfo().onEnterFrame(); }, 1);
}
