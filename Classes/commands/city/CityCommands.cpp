#include "CityCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityDefence.h"
#include "controller/items/ToolController.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"

BuildingAddOutPutCommand::BuildingAddOutPutCommand(const std::string& uuid, int buildId, const std::string& goodsUuid)
    : CommandBase("building.addOutPut"), m_buildId(buildId), m_goodsUuid(goodsUuid) {
    putParam("uuid", uuid);
    if (!goodsUuid.empty()) putParam("goods", goodsUuid);
}

void BuildingAddOutPutCommand::onReply(const Dictionary& params) {
    if (FunBuildInfo* record = buildings().getFunbuildById(m_buildId))
        storeValue(record->effectTime, params.objectForKey("effectTime"), worldSeconds);
    FunBuildController::setGold(params, "gold");
    postNotification(notice::resourcesChanged);
    postNotification(notice::boostChanged, Integer::create(m_buildId));
}

void BuildingAddOutPutCommand::undo() {
    if (FunBuildInfo* record = buildings().getFunbuildById(m_buildId)) record->effectTime = 0;
    for (auto& [id, tool] : tools().getTools())
        if (!m_goodsUuid.empty() && tool.uuid == m_goodsUuid) tools().giveBack(id, 1);
    postNotification(notice::boostChanged, Integer::create(m_buildId));
    buildings().confirmLater(m_buildId);
}

// --- the wall

static void storeDefence(const Dictionary& params, const char* key) {
    const double now = GlobalData::shared()->getMarchTime();
    data().cityDefValue = params.getInt(key, cityDefence(now));
    data().cityFireReceivedTime = now;
    storeValue(data().lastCityDefTime, params.objectForKey("lastCityDefTime"));
}

AddDefenseCommand::AddDefenseCommand() : CommandBase("world.user.rcd") {
    m_spinner = true;
    m_errors = Errors::hint;
}

void AddDefenseCommand::onReply(const Dictionary& params) { storeDefence(params, "cityDefValue"); }

BuyCityDefCommand::BuyCityDefCommand() : CommandBase("buy.citydef") {
    m_spinner = true;
    m_notification = notice::cityFireChanged;
}

void BuyCityDefCommand::onReply(const Dictionary& params) {
    storeDefence(params, "cityDef");
    data().cityFireTime = data().cityFireReceivedTime;
    FunBuildController::setGold(params, "remainGold");
    postNotification(notice::resourcesChanged);
}

// --- land

bool UnlockHiddenCityCommand::handleRecieve(Dictionary* reply) {
    const Dictionary* params = reply->getDictionary("params");
    return params && params->getInt("cityId") == m_cityId && CommandBase::handleRecieve(reply);
}

UnlockCityZoneCommand::UnlockCityZoneCommand(int zoneId, Dictionary* soldiers, int heroId) : CommandBase("unlock.city.zone") {
    m_errors = Errors::hint;
    if (soldiers) putParam("soldiers", soldiers);
    if (heroId) putParam("hasLeader", 1);
    putParam("heroId", heroId);
    putParam("zoneId", zoneId);
}

void UnlockCityZoneCommand::onReply(const Dictionary& params) { buildings().endCityZoneWar(params); }

UnlockCityZonePVECommand::UnlockCityZonePVECommand() : CommandBase("unlock.city.zone.pvs") { m_errors = Errors::hint; }
void UnlockCityZonePVECommand::onReply(const Dictionary& params) { buildings().endUnlockBlock(params); }
