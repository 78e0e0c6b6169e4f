// What buildings produce. Nothing is counted up: every answer comes from the last collection and the clock.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/screenOwner.h"
#include "FunBuildController.h"
#include "cityHooks.h"
#include "commands/Request.h"
#include "commands/city/CityCommands.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/account/AccountState.h"
#include "records/city/CityState.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/store/VipUtil.h"

using buildingTypes::Producer;

static double factor(int effect) { return effect ? std::max(0.f, (CCCommonUtils::getEffectValueByNum(effect) + 100) / 100) : 1; }

static int& amountOf(int resource) {
    ResourceInfo& stock = data().resourceInfo;
    switch (resource) {
        case 0: return stock.wood;
        case 1: return stock.stone;
        case 2: return stock.iron;
        default: return stock.food;
    }
}
static void gain(int resource, int amount) {
    constexpr void (*reports[])(int) = {
        CCCommonUtils::woodChange, CCCommonUtils::stoneChange, CCCommonUtils::ironChange, CCCommonUtils::foodChange};
    const int total = int(std::min<long long>(INT_MAX, amountOf(resource) + (long long)amount));
    reports[resource](total);
    amountOf(resource) = total;
}

int FunBuildController::getMaxOutPut(int id) const {
    FunBuildInfo* record = getFunbuildById(id);
    if (!record || !buildingTypes::producer(buildingIds::typeOf(id))) return 0;
    return std::max(0, int(record->para2 * (CCCommonUtils::getEffectValueByNum(effectIds::kStorage) / 100 + 1)));
}

int FunBuildController::getOutPut(int id) const {
    FunBuildInfo* record = getFunbuildById(id);
    const Producer* producer = buildingTypes::producer(buildingIds::typeOf(id));
    if (!record || !producer || (producer->resource < 0 && record->refreshTime == 0)) return 0;
    const double now = data().getWorldTime(), elapsed = now - record->refreshTime;
    double boosted = 0;  // seconds of them with a boost
    if (record->effectTime >= now) boosted = std::floor(elapsed);
    else if (record->effectTime > record->refreshTime) boosted = std::floor(record->effectTime - record->refreshTime);
    const double made =
        elapsed / 3600 * record->para1 * factor(producer->effect) + record->para1 / 3600. * boosted * buildingBase[kBoostPercent] / 100;
    return int(std::clamp<double>(made + 1e-6, 0, getMaxOutPut(id)));
}

bool FunBuildController::canShowOutPut(int id) const {
    if (isInNewGuide() && buildingIds::typeOf(id) == buildingTypes::kFarm) return true;  // a newcomer needn't wait
    const int output = getOutPut(id);
    return output != 0 && output >= int(getMaxOutPut(id) * 0.02);
}
bool FunBuildController::canShowMax(int id) const { return getOutPut(id) >= getMaxOutPut(id); }

float FunBuildController::getOutPutPerSecond(int id) const {
    FunBuildInfo* record = getFunbuildById(id);
    const Producer* producer = buildingTypes::producer(buildingIds::typeOf(id));
    if (!record || !producer || producer->resource < 0) return 0;
    return float(std::min<double>(record->para1 / 3600. * factor(producer->effect), getMaxOutPut(id)));
}

int FunBuildController::getFullCostTime(int id) const {
    const float rate = getOutPutPerSecond(id);
    const int room = getMaxOutPut(id) - getOutPut(id);
    return rate > 0 && room > 0 ? int(std::min(room / rate, 1e9f)) : 0;
}

// --- collecting

bool FunBuildController::startGetFunBuildProduct(int id) {
    FunBuildInfo* record = getFunbuildById(id);
    if (!record) return false;
    const Producer* producer = buildingTypes::producer(buildingIds::typeOf(id));
    sceneSwitch().onFlyOutPut(id, getOutPut(id));
    if (isInNewGuide()) {  // the city isn't the server's yet
        if (producer && (producer->resource == 0 || producer->resource == 3)) {
            gain(producer->resource, 1000);
            postNotification(notice::resourcesChanged);
        }
        return true;
    }
    const double before = record->refreshTime, now = data().getWorldTime();
    record->refreshTime = now;
    CommandBase* request = Request::make("build.collect");
    request->putParam("uuid", record->uuid);
    request->putParam("gold", 0);
    request->onReply([](const Dictionary& params) {
        getInstance()->endGetFunBuildProduct(params);
        cityHooks().showGains(params);
    });
    request->undo([id, before, now] {
        if (FunBuildInfo* again = getInstance()->getFunbuildById(id); again && again->refreshTime == now) again->refreshTime = before;
        // Without an answer it may have worked.
        getInstance()->confirmLater(id);
    });
    request->sendAndRelease();
    askAgain();
    return true;
}

void FunBuildController::endGetFunBuildProduct(const Dictionary& params) {
    data().resourceInfo.setResourceData(&params);
    if (params.has("chip_acc")) tools().addTool(itemIds::kChip, params.getInt("chip_acc"));
    updateHavestPush();
}

void FunBuildController::refreshResTime(const Dictionary& params) {
    eachDictionary(params.getArray("refreshBuildings"), [this](const Dictionary& dict) {
        FunBuildInfo* record = getFunbuildById(idOf(dict));
        if (record) storeValue(record->refreshTime, dict.objectForKey("refreshTime"), worldSeconds);
    });
    updateHavestPush();
}

// A notice for the moment when the last store is full.
void FunBuildController::updateHavestPush() {
    if (!data().loggedIn) return;
    constexpr int kFullNotice = 99, kPushKind = 7;
    int longest = 0;
    for (auto& [id, record] : cityState().buildingMap)
        if (record.state == buildingState::idle) longest = std::max(longest, getFullCostTime(id));
    if (longest <= 60) return;
    for (auto& setting : accountState().pushSettingList) {
        if (setting->type != kPushKind) continue;
        if (setting->status == 1) {
            CCDevice::cancelNotice(kFullNotice);
            CCDevice::pushNotice(kFullNotice, longest, lang("105661"), std::to_string(setting->audio), "14");
        }
        break;
    }
}

// --- totals

void FunBuildController::updateAllOutPut() {
    if (!data().loggedIn) return;
    constexpr struct {
        int type, resource, effect;
    } kinds[] = {{buildingTypes::kOilWell, 0, effectIds::kFuelOutput},
                 {buildingTypes::kAlloyMine, 1, effectIds::kAlloyOutput},
                 {buildingTypes::kSteelMill, 2, effectIds::kSteelOutput},
                 {buildingTypes::kFarm, 3, effectIds::kFoodOutput},
                 {buildingTypes::kSilverMine, 4, effectIds::kSilverOutput}};
    for (auto& kind : kinds) {
        double sum = 0;
        for (auto at = cityState().buildingMap.lower_bound(getBuildKey(kind.type, 0));
             at != cityState().buildingMap.end() && buildingIds::typeOf(at->first) == kind.type;
             ++at) {
            const FunBuildInfo& record = at->second;
            auto para = record.paraTexts.find(1);
            if (para != record.paraTexts.end() && (record.state == buildingState::idle || record.state == buildingState::upgrading))
                sum += toInt(para->second);
        }
        m_hourly[kind.resource] = sum;
        m_perSecond[kind.resource] = sum * factor(kind.effect) / 3600;
    }
}

void FunBuildController::addOutPut(int seconds) {
    updateAllOutPut();
    for (int resource : {0, 1, 2, 3}) gain(resource, int(m_perSecond[resource] * seconds + 1e-6));
    postNotification(notice::resourcesChanged);
}

CommandBase* FunBuildController::boost(FunBuildInfo& building, const std::string& itemUuid) {
    building.effectTime = data().getWorldTime() + 86399;
    postNotification(notice::boostChanged, Integer::create(building.buildKey));
    return new BuildingAddOutPutCommand(building.uuid, building.buildKey, itemUuid);
}

void FunBuildController::checkFreeTime(bool force) {
    const bool isVip = player().vipEndTime > data().getWorldTime();
    if (!isVip) data().freeSpeedUpTime = baseFreeSpeedUpTime;
    else if (force || data().freeSpeedUpTime == baseFreeSpeedUpTime) {
        if (int minutes = VipUtil::getCurVipValueByKey("speedup"); minutes > 0) data().freeSpeedUpTime = minutes * 60;
    }
}

void FunBuildController::updateResPreSed(float) {
    if (!data().loggedIn || data().initParseBusy) return;
    checkFreeTime(false);
    updateAllOutPut();
    int& food = data().resourceInfo.food;
    food = std::max(0, food);
}
