// The queue controller's requests: speeding up, cancelling, opening and renting.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WaitInterface.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/tell.h"
#include "QueueController.h"
#include "commands/Request.h"
#include "commands/troops/ArmyCommands.h"
#include "commands/troops/HireArmyCommands.h"
#include "controller/city/CityActors.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingFacts.h"
#include "controller/city/cityHooks.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "controller/research/ScienceController.h"
#include "controller/social/FBUtilies.h"
#include "controller/troops/ArmyController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/queue/notices.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"

// --- speed-ups

// `undo` hears whether a login has replaced all amounts and times since.
void QueueController::speedUp(CommandBase* request, int qid, bool finishAfter, CallFunc* callback, std::function<void(bool)> undo) {
    const QueueInfo before = *getQueueInfoById(qid);
    // With `finishAfter` the queue looks idle until the answer; a job that goes on after all takes it back.
    auto restore = [before, finishAfter, loads = m_loads] {
        QueueInfo* queue = getInstance()->getQueueInfoById(before.qid);
        if (queue && finishAfter && loads == getInstance()->m_loads && queue->key.empty()) *queue = before;
    };
    request->putParam("qUUID", before.uuid);
    request->withSpinner()->withHint();
    request->onReply([restore, callback = CCSafeObject<CallFunc>(callback)](const Dictionary& params) {
        if (!params.getBool("finished")) restore();
        getInstance()->endCCDQueue(params);
        if (callback) callback->execute();
        postNotification(notice::speedUpDone);
    });
    request->undo([this, before, restore, undo = std::move(undo), loads = m_loads, self = CCSafeObject<QueueController>(this)] {
        const bool isOutdated = loads != m_loads;
        if (!isOutdated) restore();
        undo(isOutdated);
        if (isOutdated) return;
        QueueInfo* queue = getQueueInfoById(before.qid);
        if (queue && before.type == queueTypes::kBuilding && queue->key == before.key) {
            FunBuildInfo* record = buildings().getFunbuildById(toInt(before.key));
            if (record && record->hasTimer()) record->updateTime = queue->finishTime;
            // Without an answer it may have worked.
            buildings().confirmLater(toInt(before.key));
        } else buildings().getDataFromServer();  // an amount that was told since may hold already what is given back
        postNotification(notice::queueTimeChanged);
        postNotification(notice::speedUpDone);
    });
    request->sendAndRelease();
    if (finishAfter) startFinishQueue(qid, false);
}

void QueueController::startCCDQueue(int qid, const std::string& itemId, bool finishAfter, int gold, const std::string& mark, int kind,
                                    int count, CallFunc* callback, std::function<void()> undo) {
    QueueInfo* queue = getQueueInfoById(qid);
    if (!queue) {
        if (undo) undo();
        return postNotification(notice::speedUpDone);
    }
    CommandBase* request = Request::make("queue.ccd");
    request->putParam("itemUUID", itemId.empty() ? "" : tools().getToolInfoById(toInt(itemId)).uuid);
    request->putParam("isGold", gold);
    request->putParam("count", count);
    if (!mark.empty()) request->putParam("mark", mark);
    speedUp(request, qid, finishAfter, callback, [undo = std::move(undo)](bool isOutdated) {
        if (undo && !isOutdated) undo();
    });
    if (gold > 0) FBUtilies::appEventSpeedUp(buildings().getMainCityLv(), player().level, kind, std::min((gold + 49) / 50, 10));
}

bool QueueController::costCD(int key, const std::string& itemId, int kind) {
    const int item = toInt(itemId), qid = getQueueQidByKey(std::to_string(key));
    if (!itemId.empty() && !tools().isHaveToolByID(item)) {
        tell("102198");
        return false;
    }
    if (qid <= 0) return true;
    const int taken = itemId.empty() ? 0 : tools().takeLocally(item, 1);
    startCCDQueue(qid, itemId, false, 0, "", kind, 1, nullptr, [item, taken] { tools().giveBack(item, taken); });
    return true;
}

void QueueController::newStartCCDQueue(int qid, bool finishAfter, int, const std::string&, int, CallFunc* callback) {
    if (!getQueueInfoById(qid)) {
        takeBackSpeedUps(std::exchange(tools().accPropMap, {}), qid);
        return postNotification(notice::speedUpDone);
    }
    CommandBase* request = Request::make("queue.ccd.m");
    request->putParam("isGold", 0);
    request->putParam("itemIDs", pendingSpeedUps());
    request->then([uses = tools().accPropMap](const Dictionary&) { speedUpsAnswered(uses, true); });
    speedUp(request, qid, finishAfter, callback, [qid, uses = tools().accPropMap](bool isOutdated) {
        isOutdated ? speedUpsAnswered(uses, false) : takeBackSpeedUps(uses, qid);
    });
}

// A job that a speed-up ended.
static void jobSpedToEnd(QueueInfo& queue, const Dictionary& params) {
    const QueueInfo before = queue;
    const QueueType& type = queueTypes::of(before.type);
    if (type.end == QueueEnd::waits || type.end == QueueEnd::forging) {  // the player collects it
        postNotification(notice::queueRemoved);
        if (before.type == queueTypes::kForging || before.type == queueTypes::kMaterials)
            postNotification(notice::troopsReady,
                             String::create(std::to_string(buildings().getMaxLvBuildByType(buildingTypes::kArmory)) + ";0"));
        return;
    }
    queue.key.clear();
    switch (before.type) {
        case queueTypes::kBuilding: {
            const int id = toInt(before.key);
            if (FunBuildInfo* record = buildings().getFunbuildById(id)) record->updateTime = data().getWorldTime();
            postNotification(notice::queueRemoved, Integer::create(before.qid));
            tellGuide("BU_" + std::to_string(buildingIds::typeOf(id)) + "_cd");
            break;
        }
        case queueTypes::kHealing:
            armies().setTreatEndTime(0);
            postNotification(notice::queueRemoved);
            break;
        case queueTypes::kResearch:
            if (Dictionary* science = params.getDictionary("itemObj")) sciences().retFinishScience(*science);
            postNotification(notice::queueRemoved);
            break;
        case queueTypes::kFlying: postNotification(notice::helicopterChanged); break;
        case queueTypes::kHiring: queues().completeHiring(before.uuid); break;
    }
}

// What a queue works on keeps its own copy of the end.
static void setEndOfJob(const QueueInfo& queue) {
    const int item = QueueController::getItemId(queue.key);
    if (queue.type == queueTypes::kBuilding) {
        if (FunBuildInfo* record = buildings().getFunbuildById(toInt(queue.key))) record->updateTime = queue.finishTime;
    } else if (queueTypes::trains(queue.type) || queueTypes::of(queue.type).building == buildingTypes::kTrapWorks) {
        auto& table = queueTypes::trains(queue.type) ? troopState().armyMap : troopState().fortMap;
        if (auto army = table.find(std::to_string(item)); army != table.end()) army->second.finishTime = int(queue.finishTime);
    } else if (queue.type == queueTypes::kHealing) {
        if (queue.finishTime > 0) armies().setTreatEndTime(queue.finishTime);  // without an end the wounded would be well
    } else if (queue.type == queueTypes::kResearch) ScienceController::setFinishTime(item, queue.finishTime);
}

void QueueController::moveEnd(QueueInfo& queue, double finishTime, int noticeEarlier) {
    queue.finishTime = finishTime;
    setEndOfJob(queue);
    notifyOfEnd(queue, noticeEarlier);
}

void QueueController::endCCDQueue(const Dictionary& params) {
    QueueInfo* queue = getQueueInfoById(params.getInt("qid") + getQID(params.getInt("type")));
    if (!queue || !params.has("qid")) return;
    queue->fillTimes(params);
    FunBuildController::setGold(params, "remainGold");
    queue->autoFinish = true;
    if (params.getBool("finished")) {
        CCDevice::cancelNotice(queue->qid);
        queue->finishTime = queue->startTime = 0;
    }
    if (queue->key.empty()) return;
    if (params.getBool("finished")) return jobSpedToEnd(*queue, params);

    moveEnd(*queue, queue->finishTime);
    postNotification(notice::queueTimeChanged);
}

void QueueController::completeHiring(const std::string& queueUuid) {
    sendOrRepeat([queueUuid] { return new HireArmyCompleteCommand(queueUuid); });
}

void QueueController::endFinishQueue(const Dictionary& params) {
    const int qid = params.getInt("qid") + getQID(params.getInt("type"));
    if (getQueueInfoById(qid)) CCDevice::cancelNotice(qid);
}

// --- cancelling

void QueueController::startCancelQueue(int qid) {
    QueueInfo* queue = getQueueInfoById(qid);
    if (!queue) return;
    CommandBase* request = Request::make("queue.cancel");
    request->putParam("uuid", queue->uuid);
    request->onReply([](const Dictionary& params) { getInstance()->endCancelQueue(params); });
    if (queue->type == queueTypes::kBuilding)
        request->undo([id = toInt(queue->key)] { buildings().confirmLater(id); });  // it may have worked
    request->sendAndRelease();
}

// Answers the building that shows it, 0 for none, and what to tell the player.
static std::pair<int, std::string> stopJob(const QueueInfo& queue, const Dictionary& params) {
    const QueueType& type = queueTypes::of(queue.type);
    const int item = QueueController::getItemId(queue.key);
    CCDevice::cancelNotice(queue.qid);
    if (queue.type == queueTypes::kBuilding) {
        const int id = toInt(queue.key);
        FunBuildInfo* record = buildings().getFunbuildById(id);
        const int state = record ? record->state : buildingState::idle;
        const std::string text = state == buildingState::demolishing                                      ? "cancel_demolition"
                                 : state == buildingState::constructing || state == buildingState::placed ? "135002"
                                                                                                          : "135000";
        buildings().cancelBuildState(id);
        return {record ? id : 0, text};
    }
    if (queue.type == queueTypes::kForging) equipment().retCancelMakeEquip(params);
    if (queue.type == queueTypes::kHealing) armies().cancelTreate();
    if (queue.type == queueTypes::kResearch) ScienceController::setFinishTime(item, 0);
    if (queueTypes::trains(queue.type) || type.building == buildingTypes::kTrapWorks) {
        if (ArmyInfo* unit = armies().getUnit(std::to_string(item))) unit->train = unit->finishTime = 0;
    }
    return {*type.cancelText ? buildings().getMaxLvBuildByType(type.building) : 0, type.cancelText};
}

void QueueController::endCancelQueue(const Dictionary& params) {
    const Dictionary* named = params.getDictionary("queue");
    const int qid = named ? named->getInt("qid") + getQID(named->getInt("type")) : QUEUE_NONE;
    QueueInfo* queue = getQueueInfoById(qid);
    if (!queue) return;
    eachDictionary(params.getArray("goods"), [](const Dictionary& item) { tools().pushAddTool(item); });
    const auto [building, text] = stopJob(QueueInfo(*queue), params);
    if (Dictionary* amounts = params.getDictionary("resource")) {
        ResourceInfo& stock = data().resourceInfo;
        const std::tuple<const char*, int&, int> parts[] = {
            {"food", stock.food, 3}, {"wood", stock.wood, 0}, {"stone", stock.stone, 1}, {"iron", stock.iron, 2}};
        CityActors* city = CityActors::shown();
        CCCommonUtils::resourceChange(amounts);
        for (auto& [key, amount, kind] : parts) {
            if (!amounts->has(key)) continue;
            const int gain = amounts->getInt(key) - amount;
            if (city && building > 0 && gain > 0) city->onFlyOutPut(building, gain, kind);
            amount = amounts->getInt(key);
        }
    }
    if (FunBuildInfo* record = buildings().getFunbuildById(building))
        CCCommonUtils::flyHint(buildingPicture(record->type), lang("102288"), lang(text), 1);
    postNotification(notice::resourcesChanged);
    startFinishQueue(qid, false);
}

// --- opening and renting

void QueueController::startOpenQueue(const std::string& uuid) {
    CommandBase* request = Request::make("queue.open");
    request->putParam("uuid", uuid);
    request->onReply([](const Dictionary& params) {
        getInstance()->m_canRent = true;
        getInstance()->openQueue(params);
    });
    request->undo([] { getInstance()->rentFailed(); });
    request->sendAndRelease();
}

void QueueController::rentQueue(int qid, int seconds, bool withCheck, std::function<void()> answered) {
    const int unit = buildings().buildingBase[FunBuildController::kRentSeconds],
              price = buildings().buildingBase[FunBuildController::kRentPrice];
    if (!m_canRent || unit <= 0) return;  // the server rents nothing
    const long long units = (std::max(0, seconds) + (long long)unit - 1) / unit;
    if (player().gold < units * price) {
        YesNoDialog::gotoPayTips();
        return;
    }
    QueueInfo* queue = getQueueInfoById(qid);
    if (!queue) return;
    if (Node* hud = cityHooks().rentWaitParent()) m_rentWait = WaitInterface::show(hud, {50, -70}, {0, 0}, 64, 0);

    CommandBase* request = Request::make("queue.rent");
    request->putParam("qUUID", queue->uuid);
    request->putParam("rentTime", int(std::min<long long>(units * unit, INT_MAX)));
    if (withCheck) {
        Dictionary* same = Dictionary::create();
        same->set("qUUID", queue->uuid);
        request->setCheckType(kOncePerParams);
        request->setCheckDict(same);
    }
    request->onReply([answered = std::move(answered)](const Dictionary& params) {
        getInstance()->endRentQueue(params);
        if (answered) answered();
    });
    // Who waits for the builder hears of it too.
    request->undo([] { getInstance()->endRentQueue(*Dictionary::create()); });
    m_canRent = false;
    request->sendAndRelease();
}

void QueueController::rentFailed() {
    m_canRent = true;
    dropRentWait();
}

void QueueController::dropRentWait() {
    if (CCSafeObject<WaitInterface> wait = std::exchange(m_rentWait, nullptr)) wait->remove();
}

void QueueController::endRentQueue(const Dictionary& params) {
    rentFailed();
    FunBuildController::setGold(params, "gold");
    if (Dictionary* queue = params.getDictionary("queue"); queue && !queue->has("errorCode")) openQueue(*queue);
    postNotification(notice::queueRented);
}

void QueueController::updateHireRes() {
    CommandBase* request = Request::make("hire.army.cross.refresh");
    request->onReply(readHirePrices);
    request->silently()->sendAndRelease();
}
