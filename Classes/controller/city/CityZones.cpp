// The building controller's ground: big tiles that are bought, and zones that are won from the zombies.
#include "CityActors.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/YesNoDialog.h"
#include "FunBuildController.h"
#include "buildingCosts.h"
#include "commands/Request.h"
#include "controller/core/RewardController.h"
#include "controller/items/itemHooks.h"
#include "controller/stages/TDGameController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/stages/StageState.h"

// --- zones

bool FunBuildController::isCityZoneUnlock(int zoneId) const {
    const CityZone* zone = findIn(zones, zoneId);
    return zone && zone->order < currentZoneOrder;
}
bool FunBuildController::isCityZoneUnlocking(int zoneId) const {
    const CityZone* zone = findIn(zones, zoneId);
    return zone && zone->order == currentZoneOrder;
}
bool FunBuildController::isCityZoneListUnlock(int listId) const {
    const CityZoneBlock* block = findIn(zoneBlocks, listId);
    return block && block->order < currentBlockId;
}
bool FunBuildController::isCityZoneListUnlocking(int listId) const {
    const CityZoneBlock* block = findIn(zoneBlocks, listId);
    return block && std::any_of(block->cities.begin(), block->cities.end(), [this](int zone) { return isCityZoneUnlocking(zone); });
}
bool FunBuildController::isBlockNeedUnlockReward() const {
    const CityZoneBlock* block = findIn(zoneBlocks, currentBlockId);
    return block && block->reward;
}
CityZoneBlock FunBuildController::getCityZoneListByPos(int pos) const {
    for (auto& [id, block] : zoneBlocks)
        if (block.position == pos) return block;
    logWarn("no city zones at place {}", pos);
    return {};
}
int FunBuildController::findCityListId(int zoneId) const {
    for (auto& [id, block] : zoneBlocks)
        if (std::count(block.cities.begin(), block.cities.end(), zoneId)) return id;
    return -1;
}

void FunBuildController::updateUnlockCityZone() {
    for (auto& [id, block] : zoneBlocks)
        for (int unit : block.units)
            if (CityZoneUnit* known = findIn(zoneUnits, unit)) known->status = isCityZoneListUnlock(id) ? 2 : 1;
}

// Which zone is next follows from the stages of the tower defence that are won.
void FunBuildController::updateBlockId() {
    if (currentBlockId == kAllZonesDone) {
        currentZoneOrder = kAllZonesDone;
        return;
    }
    const CityZoneBlock* block = findIn(zoneBlocks, currentBlockId);
    if (!block) return;
    blockComplete = false;
    currentZoneOrder = kAllZonesDone;
    size_t won = 0;
    int least = kAllZonesDone, most = -1;
    for (int id : block->cities) {
        const CityZone* zone = findIn(zones, id);
        if (!zone) continue;
        least = std::min(least, zone->order);
        most = std::max(most, zone->order);
        const auto* stages = findIn(stageState().stageSelectMap, zone->chapter);
        if (!stages) continue;
        if (std::any_of(stages->begin(), stages->end(), [&](auto& stage) { return stage.second.stageId == zone->stageId; })) ++won;
        else currentZoneOrder = std::min(currentZoneOrder, zone->order);
    }
    if (won == 0) currentZoneOrder = least;
    else if (won == block->cities.size()) {
        currentZoneOrder = most;
        blockComplete = true;
    }
}

void FunBuildController::readField(const Dictionary* reply, bool atLogin) {
    const std::string fields = reply->getString("blockingFields");
    for (auto id : splitText(fields, ";"))
        if (!id.empty()) blockingFields.insert(toInt(id));
    Dictionary* field = reply->getDictionary("currentField");
    if (!field) return;
    const int block = field->getInt("blockingId");
    if (block <= 0) currentZoneOrder = kAllZonesDone;
    else {
        currentBlockId = block;
        updateBlockId();
        if (atLogin) loginZoneOrder = currentZoneOrder;
        zonePower = field->getInt("power");
        remainArmy.clear();
        const std::string army = field->getString("remainArmy");
        int index = 0;
        for (auto entry : splitText(army, "|")) {
            if (auto parts = splitText(entry, ";"); parts.size() == 2) remainArmy[index] = {toInt(parts[0]), toInt(parts[1])};
            ++index;
        }
    }
    updateUnlockCityZone();
}

constexpr Field<ZoneWar> warFields[] = {
    SAME_NAMES(ZoneWar, attLeft, attPowerLost, attWounded, attKill, monsterLeft, monsterDead, monsterPowerLost, monsterKill, isWin),
};

void FunBuildController::endCityZoneWar(const Dictionary& params) {
    warResult = {.zone = currentZoneOrder};
    fillRecord(warResult, warFields, params);
    if (Dictionary* lost = params.getDictionary("armyLost"))
        for (auto& [id, value] : *lost)
            if (int count = lost->getInt(id.view()); count > 0) warResult.armyLost[std::string(id.view())] = {toInt(id.view()), count};
    stages().keepVictory(params);
    if (warResult.isWin) UserDefault::getInstance().setBoolForKey("WAR_CITY_ZONE_CLOUD", true);
    blockingFields.clear();
    remainArmy.clear();
    readField(&params);
    postNotification(notice::zoneWar, const_cast<Dictionary*>(&params));
}

void FunBuildController::endUnlockBlock(const Dictionary& params) {
    Dictionary* field = params.getDictionary("currentField");
    if (!field) return;
    const int claimed = currentBlockId;
    blockComplete = false;
    readField(&params);
    initOpenTile(params.getString("openedPos"));
    if (field->getInt("blockingId") <= 0) return;
    if (CityActors* city = CityActors::shown()) {
        // After the last one there is no next.
        int next = claimed;
        for (auto& [id, list] : zoneBlocks)
            if (isCityZoneListUnlocking(id) && list.position != -1) {
                next = id;
                break;
            }
        city->unlockCityZoneReward(next);
    }
    if (params.getArray("reward")) showChest(params);
}

// --- tiles

static void openTile(std::map<int, TileInfo>& tiles, BigTileInfo& big, bool tell) {
    big.state = 2;
    big.unlock = 1;
    for (auto part : splitText(big.positions, ";"))
        if (TileInfo* tile = part.empty() ? nullptr : findIn(tiles, toInt(part))) {
            tile->state = 2;
            tile->unlock = 1;
            if (tell) postNotification(notice::tileOpened, Integer::create(tile->position));
        }
}

void FunBuildController::initOpenTile(const std::string& ids) {
    for (auto id : splitText(ids, ","))
        if (BigTileInfo* big = id.empty() ? nullptr : findIn(bigTiles, toInt(id))) big->state = 2;
    for (auto& [id, big] : bigTiles)
        if (big.state == 2) openTile(tiles, big, false);
}

bool FunBuildController::startOpenTile(int bigTileId, int gold) {
    const BigTileInfo* big = findIn(bigTiles, bigTileId);
    if (!big) return false;
    FunBuildInfo price;
    price.wood = big->wood;
    price.food = big->food;
    price.iron = big->iron;
    price.stone = big->stone;
    if (!canPay(price, gold)) return false;
    deduct(price);
    CommandBase* request = Request::make("tile.open");
    request->putParam("pos", bigTileId);
    request->putParam("gold", int(gold > 0));
    request->onReply([bigTileId](const Dictionary& params) { getInstance()->endOpenTile(params, bigTileId); });
    request->undo([] { getInstance()->getDataFromServer(); });  // the true amounts
    request->sendAndRelease();
    askAgain();
    return true;
}

void FunBuildController::endOpenTile(const Dictionary& params, int bigTileId) {
    setGold(params, "gold");
    data().resourceInfo.setResourceData(&params);
    if (BigTileInfo* big = findIn(bigTiles, bigTileId)) openTile(tiles, *big, true);
    postNotification(notice::tileOpened, Integer::create(bigTileId));
}
