// The queue controller's jobs: how they begin, what the second's tick does when they are over, collecting, and the device's notices.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/WaitInterface.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "QueueController.h"
#include "commands/Request.h"
#include "commands/troops/HireArmyCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityHooks.h"
#include "controller/core/SceneController.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/marches/QJMissileController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "controller/research/ScienceController.h"
#include "controller/troops/ArmyController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "records/GlobalData.h"
#include "records/account/AccountState.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/quests/notices.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"
#include "records/troops/HireArmyShop.h"
#include "records/tutorial/notices.h"

// --- data from the server

static bool isQueue(const Dictionary& dict) {
    if (dict.has("type") && dict.has("qid") && dict.getInt("qid") + QueueController::getQID(dict.getInt("type")) >= 0) return true;
    logWarn("a queue without id or type is skipped");
    return false;
}

bool QueueController::initQueueData(const Dictionary& init) {
    Array* list = init.getArray("queue");
    if (!list) return false;
    ++m_loads;
    eachDictionary(list, [](const Dictionary& dict) {
        if (!isQueue(dict) || dict.getInt("type") == queueTypes::kAffairs) return;
        QueueInfo queue(dict);
        if (Dictionary* job = dict.getDictionary("itemObj"); job && queue.type == queueTypes::kBuilding && queue.itemId)
            buildings().pushBuildQueue(*job);
        queueState().queueMap[queue.qid] = queue;
    });
    return true;
}

bool QueueController::initLoginFinishQueues(const Dictionary& init) {
    m_finishedQueueUuids.clear();
    Array* list = init.getArray("finishedQueue");
    eachDictionary(list, [this](const Dictionary& dict) { m_finishedQueueUuids[dict.getString("qUuid")] = dict.getInt("itemId"); });
    return list;
}

std::string QueueController::getLoginFinishQueueUuId(int type) const {
    for (auto& [uuid, item] : m_finishedQueueUuids)
        if (QueueInfo* queue = getQueueInfoById(getQueueQidByUuid(uuid)); queue && queue->type == type) return uuid;
    return "";
}

std::string QueueController::addQueueInfo(const Dictionary& dict, int keyOverride) {
    if (!isQueue(dict)) return "";
    const int type = dict.getInt("type"), qid = dict.getInt("qid") + getQID(type);
    std::string key;
    if (type != queueTypes::kAffairs) {
        QueueInfo& queue = queueState().queueMap[qid];
        if (queue.uuid.empty()) queue = QueueInfo(dict);
        queue.fillTimes(dict);
        if (Ref* end = dict.objectForKey("endTime"); end && dict.getDouble("endTime") >= 1000) storeValue(queue.endTime, end, worldSeconds);
        if (Dictionary* job = dict.getDictionary("itemObj")) {
            queue.fillJob(*job);
            if (type == queueTypes::kBuilding) {
                key = queue.key;
                if (!key.empty()) buildings().pushBuildQueue(*job);
                if (!key.empty() && !buildings().getFunbuildById(toInt(key))) return "";
            } else postNotification(notice::queueAdded);
            notifyOfEnd(queue, secondsForFree(queue));
        }
        if (keyOverride) {
            queue.key = key = std::to_string(keyOverride);
            if (type == queueTypes::kBuilding) queue.itemId = buildingIds::typeOf(keyOverride);
        }
    }
    postNotification(notice::questsChanged);
    return key;
}

void QueueController::updateQueueInfo(int qid, double finishTime, int key) {
    QueueInfo* queue = getQueueInfoById(qid);
    if (!queue) return;
    queue->key = std::to_string(key);
    queue->startTime = data().getWorldTime();
    queue->finishTime = finishTime;
    if (queue->type == queueTypes::kBuilding) queue->itemId = buildingIds::typeOf(key);
    postNotification(notice::queueAdded);
}

void QueueController::openQueue(const Dictionary& dict) {
    if (!isQueue(dict)) return;
    const int qid = dict.getInt("qid") + getQID(dict.getInt("type"));
    if (QueueInfo* queue = getQueueInfoById(qid)) addQueueInfo(dict, toInt(queue->key));
    else queueState().queueMap[qid] = QueueInfo(dict);
    dropRentWait();
    postNotification(notice::queueRemoved);
}

void QueueController::removeQueue(int qid) {
    if (queueState().queueMap.erase(qid)) postNotification(notice::queueRemoved);
}

void QueueController::removeQueueByType(int type) {
    for (auto& [qid, queue] : queueState().queueMap)
        if (queue.type == type) queue.finishTime = 0;
}

// --- the second's tick

void QueueController::onEnterFrame(float) {
    if (!data().loggedIn || data().initParseBusy) return;  // the tables are being filled
    tickHireCamp();
    const double now = data().getWorldTime();
    // Who hears of an end may change the table.
    std::vector<int> due;
    for (auto& [qid, queue] : queueState().queueMap) {
        if (!queue.hasJob()) continue;
        if (now >= queue.finishTime) due.push_back(qid);
        else if (queue.finishTime - now <= 2) CCDevice::cancelNotice(qid);  // the player sees it
    }
    for (int qid : due) endJobOnTime(qid);
    if (portActs().cargoRewardTime - data().getTimeStamp() == 2) CCDevice::cancelNotice(PortActController::kCargoNotice);
}

void QueueController::tickHireCamp() {
    if (buildings().getBuildLevelById(buildingTypes::kHireCamp) <= 0) return;
    if (data().nextDayTime != 0 && data().getWorldTime() > data().nextDayTime) {
        data().nextDayTime = nextDailyReset(data().getWorldTime());
        postNotification(notice::dayChanged);
        updateHireRes();
    }
    HireArmyShop& shop = hireArmyShop();
    if (shop.nextFreeReFresh <= 0) return;
    shop.nextFreeReFresh = std::max(0, shop.freeRefreshTime - data().getWorldTime());
    if (shop.nextFreeReFresh == 0) (new HireArmyRefreshCommand)->sendAndRelease();
}

// In the city everybody sees that a building is done; on the world map a hint tells.
static void tellOnWorldMap(int id) {
    if (sceneSwitch().currentSceneId != kWorldScene) return;
    const FunBuildInfo& building = *buildings().getFunbuildById(id);
    CCCommonUtils::flyHint("", "", lang("137480", lang(building.name), written::level(building.level)), 0, 2);
    sounds().playEffects("ui_buildfinish");
}

void QueueController::endJobOnTime(int qid) {
    QueueInfo* found = getQueueInfoById(qid);
    if (!found || !found->hasJob()) return;
    const QueueInfo queue = *found;
    switch (queueTypes::of(queue.type).end) {
        case QueueEnd::building:
            if (const int id = toInt(queue.key); buildings().completeUnseen(id)) tellOnWorldMap(id);
            break;
        case QueueEnd::waits: break;
        case QueueEnd::healing:
            armies().startFinishHospital(queue.uuid);
            startFinishQueue(qid, false);
            break;
        case QueueEnd::research:
            if (!queue.autoFinish) break;
            sciences().startFinishScience(getItemId(queue.key), queue.uuid);
            startFinishQueue(qid, false);
            break;
        case QueueEnd::forging:
            if (queue.autoFinish && cityHooks().isEquipmentListOpen())
                autoHavestEquip(qid, buildings().getMaxLvBuildByType(buildingTypes::kArmory));
            break;
        case QueueEnd::hiring:
            if (!queue.autoFinish) break;
            startFinishQueue(qid, false);
            completeHiring(queue.uuid);
            break;
        case QueueEnd::quiet: found->key.clear(); break;
        case QueueEnd::forgets:
            if (!queue.autoFinish) break;
            found->key.clear();
            postNotification(notice::queueRemoved);
            break;
    }
}

void QueueController::startFinishQueue(int qid, bool send) {
    QueueInfo* queue = getQueueInfoById(qid);
    if (!queue) return;
    queue->finishTime = queue->startTime = 0;
    queue->key.clear();
    queue->canHelp = true;
    const int type = queue->type;
    const std::string uuid = queue->uuid;
    postNotification(notice::queueRemoved, Integer::create(qid));
    postNotification(notice::guideTips);
    if (type == queueTypes::kBuilding) postNotification(notice::upgradeNeedsChanged);
    if (!send) return;
    CommandBase* request = Request::make("queue.finish");
    request->putParam("uuid", uuid);
    request->onReply([](const Dictionary& params) { getInstance()->endFinishQueue(params); });
    request->silently()->sendAndRelease();
}

// --- collecting

void QueueController::collectSolider(int qid, bool flag) {
    QueueInfo* found = getQueueInfoById(qid);
    if (!found) return;
    const QueueInfo queue = *found;
    const QueueType& type = queueTypes::of(queue.type);
    sounds().playEffects(type.harvestSound);
    const std::string item = std::to_string(getItemId(queue.key));
    if (queueTypes::trains(queue.type)) armies().startFinishForce(item, queue.uuid, flag);
    else if (type.building == buildingTypes::kTrapWorks) armies().startFinishFort(item, queue.uuid);
    else if (type.building == buildingTypes::kMissileSilo) return QJMissileController::collectMissile(qid);
    else return;
    startFinishQueue(qid, false);
    if (*type.harvestScreen) tracking().changeScreen(type.harvestScreen);
}

static int harvest(QueueInfo* queue, int buildingId, const std::function<void(const std::string&)>& finish) {
    if (!queue || queue->key.empty()) return 0;
    const int qid = queue->qid;
    queue->autoFinish = true;  // the next job
    finish(queue->uuid);
    queues().startFinishQueue(qid, false);
    postNotification(notice::bubbleCollected, Integer::create(buildingId));
    return 1;
}
int QueueController::autoHavestEquip(int qid, int buildingId) {
    return harvest(getQueueInfoById(qid), buildingId, [](const std::string& uuid) { equipment().startFinishCrtEquip(uuid); });
}
int QueueController::autoHavestMateTool(int qid, int buildingId) {
    return harvest(getQueueInfoById(qid), buildingId, [](const std::string& uuid) { equipment().collectMaterial(uuid); });
}

// --- notices of the device

// "" when there is nothing to tell.
static std::string noticeText(const QueueInfo& queue) {
    std::string text = queueTypes::of(queue.type).noticeText;
    if (queue.type == queueTypes::kBuilding) {
        FunBuildInfo* record = buildings().getFunbuildById(toInt(queue.key));
        if (!record || !record->hasTimer() || record->state == buildingState::demolishing) return "";
        if (record->state == buildingState::upgrading) text = "102115";
    }
    return text.empty() ? "" : lang(text, QueueController::getJobName(queue));
}

void QueueController::notify(const QueueInfo& queue, int delay, const std::string& sound) {
    const std::string text = removeTheFistTitle(noticeText(queue));
    if (text.empty()) return;
    if (sound.empty()) pushQueueNotify(queue.qid, delay, text);
    else CCDevice::pushNotice(queue.qid, delay, text, sound, queueTypes::of(queue.type).noticeKind);
}

void QueueController::notifyOfEnd(const QueueInfo& queue, int secondsBefore) {
    CCDevice::cancelNotice(queue.qid);
    if (const int left = int(queue.finishTime - data().getWorldTime()) - secondsBefore; left > 0) notify(queue, left);
}

int QueueController::secondsForFree(const QueueInfo& queue) {
    return queue.type == queueTypes::kBuilding ? QJCommonUtils::getBuildingFreeTime() : 0;
}

void QueueController::scheduleNotices() {
    for (auto& [qid, queue] : queueState().queueMap)
        if (!queueTypes::isMarch(queue.type)) notifyOfEnd(queue, secondsForFree(queue));
}

void QueueController::pushQueueNotify(int qid, int delay, const std::string& text) {
    constexpr int kQueueNotices = 1;
    if (!CCCommonUtils::isPushNotify(kQueueNotices)) return;
    std::string sound = "1";
    for (auto& setting : accountState().pushSettingList)
        if (setting->type == kQueueNotices) {
            sound = std::to_string(setting->audio);
            break;
        }
    QueueInfo* queue = getQueueInfoById(qid);
    CCDevice::pushNotice(qid, delay, text, sound, queue ? queueTypes::of(queue->type).noticeKind : "");
}

void QueueController::ResetNoticeParam(int status, int sound) {
    const double now = data().getWorldTime();
    for (auto& [qid, queue] : queueState().queueMap) {
        CCDevice::cancelNotice(qid);
        if (status == 1 && !queue.key.empty() && queue.finishTime > now + 60 && !queueTypes::isMarch(queue.type))
            notify(queue, int(queue.finishTime - now), std::to_string(sound));
    }
}

std::string QueueController::removeTheFistTitle(const std::string& text) {
    for (const char* colour : {"#FF0000", "#FFFF00", "#00FF00"})
        if (text.starts_with(colour)) return text.substr(7);
    return text;
}
