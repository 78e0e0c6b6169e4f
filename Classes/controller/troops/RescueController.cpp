#include "RescueController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/JsonConverters.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/effectUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/GameController.h"
#include "controller/lua/LuaController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/ArmyController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/troops/TroopState.h"
#include <cmath>

static FunBuildInfo* station() { return buildings().getBuildingInforByItemID(buildingTypes::kRescueStation); }

RescueController* RescueController::getInstance() {
    static RescueController* instance = new RescueController;
    return instance;
}
void RescueController::purgeData() { *getInstance() = {}; }

static double inWorldTime(const ValueObject& seconds) { return data().changeTime(seconds.doubleValue()); }

using R = RescueInfo;
constexpr Field<R> rescueFields[] = {
    SAME_NAMES(R, armyId, armyNum, currentArmyNum),
    {"endTime", &R::endTime, inWorldTime},
    {"lastOperateTime", &R::lastOperateTime, inWorldTime},
    {"pauseNum", &R::pauseNum},
    {"singleTime",
     &R::singleTime,
     [](const ValueObject& milliseconds) { return std::max(1., std::ceil(milliseconds.doubleValue() / 1000)); }},
    {"startTime", &R::startTime, inWorldTime},
    {"type", &R::type},
};

void RescueController::initRescueList(const Dictionary& info) {
    m_entries.clear();
    m_startTime = info.has("startTime") ? std::to_string(data().changeTime(info.getDouble("startTime"))) : "";
    operateType = info.getInt("operateType");
    if (operateType != 1) {
        m_endTime = '0';
    } else if (!station() || station()->state == buildingState::idle) {  // at a login the buildings come later
        const QueueInfo* queue =
            queues().getQueueInfoById(queues().getMinTimeQidByType(queueTypes::ofBuilding(buildingTypes::kRescueStation)));
        m_endTime = fmt::format("{:.0f}", queue ? queue->finishTime : 0.);
    }
    long long total = 0;
    eachDictionary(info.getArray("beanList"), [&](Dictionary& dict) {
        RescueInfo entry;
        fillRecord(entry, rescueFields, dict);
        if (entry.armyNum <= 0) return;
        total += entry.type == 0 ? entry.armyNum : (long long)entry.currentArmyNum + entry.pauseNum;
        m_entries[entry.armyId] = entry;
    });
    m_totalArmyNum = int(std::clamp<long long>(total, 0, INT_MAX));
}

void RescueController::readNews(const Dictionary& params) {
    if (const Dictionary* queue = params.getDictionary("queue")) {
        queues().addQueueInfo(*queue);
        QueueInfo* known = queues().getQueueInfoById(queue->getInt("qid") + QueueController::getQID(queue->getInt("type")));
        if (known && known->finishTime == 0) known->key.clear();  // stopped
    }
    if (const Dictionary* info = params.getDictionary("rescueCenterInfo")) initRescueList(*info);
}

std::string RescueController::toJson() {
    std::vector<const RescueInfo*> sorted;
    for (auto& [id, entry] : m_entries) sorted.push_back(&entry);
    std::ranges::stable_sort(sorted, {}, [](const RescueInfo* entry) { return toInt(entry->armyId) % 100; });
    Value items = Value::list();
    for (const RescueInfo* entry : sorted) {
        Value item = Value::map();
        item.set("startTime", std::to_string(entry->startTime));
        item.set("endTime", std::to_string(entry->endTime));
        item.set("currentArmyNum", entry->currentArmyNum);
        item.set("armyNum", entry->armyNum);
        item.set("armyId", entry->armyId);
        item.set("type", entry->type);
        item.set("lastOperateTime", std::to_string(entry->lastOperateTime));
        item.set("singleTime", entry->singleTime);
        item.set("baseNum", entry->pauseNum);
        items.add(item);
    }
    if (const FunBuildInfo* building = station(); building && building->paraTexts.size() > 1) {
        const float more = CCCommonUtils::getEffectValueByNum(effectIds::kRescueRoom);
        m_capacityNum = int((float(building->para1) + more) * (1 + more / 100));
    }
    Value all = Value::map();
    all.set("items", items);
    all.set("startTime", m_startTime);
    all.set("operateType", operateType);
    all.set("totalArmyNum", m_totalArmyNum);
    all.set("capacityNum", m_capacityNum);
    all.set("endTime", m_endTime);
    return JsonParser::value2JsonStr(all);
}

int RescueController::getCanCollectNum() const {
    if (operateType == 0) return 0;
    const int now = data().getWorldTime();
    long long sum = 0;
    for (auto& [id, entry] : m_entries) {
        sum += entry.pauseNum;
        // No more come back than set out, however long nobody looks.
        if (entry.type != 0 && now >= entry.lastOperateTime)
            sum += std::min((now - entry.lastOperateTime) / entry.singleTime, entry.currentArmyNum);
    }
    return int(std::clamp<long long>(sum, 0, INT_MAX));
}

void RescueController::toSendCommand(int operation) {
    constexpr const char* operations[] = {"rescueArmys", "cancelRescueArmys", "collectRescueResult"};
    constexpr int kStart = 0, kCollect = 2;
    const auto endWait = [] { game().removeWaitInterface(); };
    if (operation < kStart || operation > kCollect || (operation == kStart && selectedArmyIds.empty())) return endWait();
    CommandBase* request = Request::make("rescue.center.handler");
    request->putParam("type", operations[operation]);
    if (operation == kStart) {
        Array* ids = Array::create();
        for (const std::string& id : std::exchange(selectedArmyIds, {})) ids->addObject(String::create(id));
        request->putParam("armys", ids);
    }
    if (operation == kCollect) m_collectRequested = true;
    request->onReply([=, this](const Dictionary& params) {
        endWait();
        if (operation == kCollect || !params.has("rescueCenterInfo")) return;  // the soldiers come with a push
        readNews(params);
        if (operation == kStart) m_showFinishState = false;
        popups().waitForPause();  // the button for the opposite comes up there
        scripting().tellScripts(operations[operation], "");
    });
    request->undo([=, this] {
        endWait();
        m_collectRequested = false;
    });
    request->sendAndRelease();
}

void RescueController::onModified(const Dictionary& push) {
    constexpr int kEnded = 0;
    readNews(push);
    if (push.getInt("type") == kEnded) m_showFinishState = true;
}

void RescueController::onCollected(const Dictionary& push) {
    getPushArmy(push);
    readNews(push);
    m_collectRequested = m_showFinishState = false;
}

void RescueController::getPushArmy(const Dictionary& push) {
    const Dictionary* back = push.getDictionary("pushArmyObj");
    if (!back) return;
    std::string text;
    for (const std::string& id : back->allKeys()) {
        ArmyInfo* army = armies().getArmyInfo(id);
        if (!army) continue;
        army->free = int(std::clamp<long long>((long long)army->free + back->getInt(id), 0, INT_MAX));
        text += fmt::format("{} +{} ", CCCommonUtils::getNameById(id), back->getInt(id));
    }
    if (text.empty()) return;
    CCCommonUtils::flyHint("", "", text, 2);
    postTroopsChanged();
}
