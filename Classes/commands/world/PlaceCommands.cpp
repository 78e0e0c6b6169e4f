#include "PlaceCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/marches/MarchCommands.h"
#include "commands/net/LogoutCommand.h"
#include "controller/account/accountSwitch.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/init/sections.h"
#include "controller/items/ToolController.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/net/NetController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "records/account/AccountStore.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/notices.h"

// --- within the kingdom

void CityMoveCommand::addMailUid(const std::string& uid) {
    if (!uid.empty()) putParam("mailId", uid);
}

static std::string firstMoveKey() { return player().uid + "isFirstHelpMoveCity"; }
bool hasNeverMoved() { return settings().getBoolForKey(firstMoveKey(), true); }

static void endFirstHelpMove() {
    if (!hasNeverMoved()) return;
    settings().setBoolForKey(firstMoveKey(), false);
    settings().flush();
}

void CityMoveCommand::onReply(const Dictionary& params) {
    data().cityPoint = params.getInt("point", data().cityPoint);
    sounds().playEffects("harvest_light");
    enemyInfo().clearEnemies();
    FunBuildController::setGold(params, "remainGold");
    storeValue(data().territoryPositiveEffect, params.objectForKey("territory_positive_effect"));
    storeValue(data().territoryNegativeEffect, params.objectForKey("territory_negative_effect"));
    sections::initTerritoryStatus({const_cast<Dictionary&>(params)});
    endFirstHelpMove();
    alliances().endTeleport(getData()->getString("mailId"));
    postNotification("msg.city.moved", String::create(getData()->getString("mailId")));
    if (WorldMap::shown()) WorldMap::shown()->gotoTilePoint(world().getSelfPoint(), false, world().getSelfServerId());
}

WorldCityMoveCommand::WorldCityMoveCommand(int index, const std::string& itemUuid) : CityMoveCommand("world.mv", index) {
    putParam("itemUUid", itemUuid);
}

void WorldCityMoveCommand::onReply(const Dictionary& params) {
    countUsedItem(params, getData()->getString("itemUUid"));
    if (const Dictionary* coolDown = params.getDictionary("coolDown")) tools().setCoolDown(*coolDown);
    const bool isAnywhere = getData()->getInt("point") == 0;
    if (isAnywhere || getData()->has("toAllianceRound")) {
        const std::string id = std::to_string(isAnywhere ? itemIds::kRandomRelocation : itemIds::kAllianceRelocation);
        CCCommonUtils::flyHintWithDefault(CCCommonUtils::getIcon(id), lang("104908"), lang("104909", CCCommonUtils::getNameById(id)));
    }
    CityMoveCommand::onReply(params);
}

bool moveCityByItem(int index, int itemId, const std::string& mailUid) {
    const bool isAttacked = isOneOf(enemyInfo().warningLevel, {kAttackMarch, kRallyMarch});
    if (itemId == itemIds::kRandomRelocation && (world().getCurrentMarchCount() > 0 || isAttacked)) {
        toast(world().getCurrentMarchCount() > 0 ? "108744" : "108745");
        return false;
    }
    auto* move = new WorldCityMoveCommand(index, tools().getToolInfoById(itemId).uuid);
    move->addMailUid(mailUid);
    if (itemId == itemIds::kAllianceRelocation) move->setAlCityMove();
    move->sendAndRelease();
    return true;
}

bool WorldCityMoveGoldCommand::handleRecieve(Dictionary* reply) {
    FunBuildController::setGold(*CCCommonUtils::castDict(reply->objectForKey("params")), "gold");
    endFirstHelpMove();
    return CommandBase::handleRecieve(reply);
}

GetNearestPointCommand::GetNearestPointCommand(const std::string& mailUid, int index)
    : CommandBase("point.nearest.find"), m_mailUid(mailUid) {
    with("point", index)->silently();
}
bool GetNearestPointCommand::handleRecieve(Dictionary* reply) {
    Dictionary* answer = Dictionary::create();
    answer->setObject(reply->objectForKey("params"), "params");
    answer->set("mailUid", m_mailUid);
    postNotification(notice::nearestPlaceFound, answer);
    return CommandBase::handleRecieve(reply);
}

// --- to another

WorldCrossCityMoveCommand::WorldCrossCityMoveCommand(int index, const std::string& itemUuid, int serverId, int type,
                                                     const std::string& ticketUuid)
    : CommandBase("cross.world.mv") {
    with("point", index)
        ->with("itemUUid", itemUuid)
        ->with("serverId", serverId)
        ->with("type", type)
        ->with("ticketUUid", ticketUuid)
        ->withHint();
}

void WorldCrossCityMoveCommand::send() {
    if (WorldMap::shown()) WorldMap::shown()->setLocked(true);
    CommandBase::send();
}

void WorldCrossCityMoveCommand::undo() {
    if (WorldMap::shown()) WorldMap::shown()->setLocked(false);
}

static Account accountAfterMove(const Dictionary& params) {
    const Dictionary& server = *CCCommonUtils::castDict(params.objectForKey("serverInfo"));
    const std::string zone = server.getString("zone");
    return {params.getString("uid"), AccountStore::load().uuid, serverIdOfZone(zone), server.getString("ip"), zone, server.getInt("port")};
}

// Half an address would lock the player out.
bool WorldCrossCityMoveCommand::handleRecieve(Dictionary* reply) {
    Dictionary* params = CCCommonUtils::castDict(reply->objectForKey("params"));
    const Account account = accountAfterMove(*params);
    if (!params->has("errorCode") && (account.serverId.empty() || !account.leadsToPlayer())) params->set("errorCode", "E100085");
    reply->setObject(params, "params");
    return CommandBase::handleRecieve(reply);
}

void WorldCrossCityMoveCommand::onReply(const Dictionary& params) { logInAfterMove(params); }

void logInAfterMove(const Dictionary& params) {
    const Account account = accountAfterMove(params);
    if (!account.leadsToPlayer()) return;
    postNotification(notice::hideHints);
    AccountStore::savePrevious(AccountStore::load());
    forgetSocialLogin();
    AccountStore::save(account);
    tracking().changeUserServer("S" + account.serverId);
    net().setIp(account.ip);
    net().setZone(account.zone);
    net().setPort(account.port);
    net().setServerId(toInt(account.serverId));
    LogoutCommand::reloadNow();
}

InviteTeleportCommand::InviteTeleportCommand(const std::string& targetUid, const std::string& allianceId, int index)
    : CommandBase("al.invite.move") {
    with("targetUid", targetUid)->with("allianceId", allianceId);
    if (index >= 0) putParam("targetPoint", index);
}

void InviteTeleportCommand::onReply(const Dictionary&) {
    CCCommonUtils::flyHint("", "", lang("115288"), 1);
    postNotification(notice::inviteToMoveSent);
}

// --- favourites

static void storeFavorite(const Dictionary& place, double createTime, bool isNew) {
    const int index = place.getInt("point"), server = place.getInt("server");
    FavoriteTile& known = world().favorites[WorldController::getFavoriteKey(index, server)];
    known = {
        WorldController::getPointByIndex(index), place.getString("name"), place.getInt("type"), server, createTime, isNew || known.isNew};
}

WorldAddFavoriteCommand::WorldAddFavoriteCommand(const std::string& name, int point, int type, int server, int cityType, int resType)
    : MatchedCommand("world.favo.add", {"point"}) {
    with("name", name)
        ->with("point", point)
        ->with("type", type)
        ->with("server", server)
        ->with("cityType", cityType)
        ->with("resType", resType)
        ->with("serverType", 0)
        ->withHint()
        ->askAgain();
}

void WorldAddFavoriteCommand::onReply(const Dictionary& params) {
    storeFavorite(*getData(), params.getDouble("createTime"), true);
    toast("108871");
    postNotification(notice::favoriteAdded);
    postNotification(notice::favoritesChanged);
}

void WorldDelFavoriteCommand::onReply(const Dictionary&) {
    world().favorites.erase(WorldController::getFavoriteKey(getData()->getInt("point"), getData()->getInt("server")));
    postNotification(notice::favoritesChanged);
}

WorldGetFavoriteCommand::WorldGetFavoriteCommand() : CommandBase("world.favo.get") {
    with("server", world().getCurrentServerId())->withHint();
}

void WorldGetFavoriteCommand::onReply(const Dictionary& params) {
    eachDictionary(params.getArray("favo"), [](const Dictionary& place) { storeFavorite(place, place.getDouble("createTime"), false); });
    postNotification(notice::favoritesChanged);
}

// --- territory and kingdoms

void WorldAllianceAreaCreateCommand::onReply(const Dictionary& params) {
    FunBuildController::setGold(params, "remainGold");
    data().resourceInfo.setResourceData(&params);
}

void WorldActivityGetCommand::onReply(const Dictionary& params) {
    eachDictionary(params.getArray("act"), [](const Dictionary& activity) { world().updateWorldActivityTime(activity); });
}

CrossWorldActivityGetCommand::CrossWorldActivityGetCommand(int pointId) : CommandBase("kingdom.throne.info") {
    with("serverId", world().getCurrentServerId())->with("pointId", pointId)->withHint();
}
void CrossWorldActivityGetCommand::onReply(const Dictionary& params) {
    postNotification("getCrossWorldDataBack", const_cast<Dictionary*>(&params));
}

void GetAllServerListCommand::onReply(const Dictionary& params) {
    world().parseServerList(params);
    postNotification(notice::serversCame, const_cast<Dictionary*>(&params));
}
