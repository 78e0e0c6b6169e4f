#include "QJMissileController.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/LocalController.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "records/city/FunBuildInfo.h"
#include "records/data.h"
#include "records/marches/MissileState.h"
#include "records/marches/notices.h"
#include "records/queue/QueueState.h"
#include "records/queue/notices.h"

std::vector<std::string> QJMissileController::kinds() {
    std::vector<std::string> ids;
    for (auto& [id, missile] : missileState().missileMap) ids.push_back(id);
    return ids;
}

std::string QJMissileController::getProp(const std::string& id, const char* key) {
    return LocalController::shared()->getProperty(id, key, kXmlMissile);
}
std::string QJMissileController::getName(const std::string& id) { return lang(getProp(id, "name")); }

int QJMissileController::getNum(const std::string& id) {
    const auto found = missileState().missileMap.find(id);
    return found == missileState().missileMap.end() ? 0 : found->second.num;
}

void QJMissileController::updateNum(const std::string& id, int count) {
    QJMissileInfo& missile = missileState().missileMap[id];
    missile.missileId = id;
    missile.num = count;
    postNotification(notice::missileChanged);
}

int QJMissileController::getTotalVolume() {
    int sum = 0;
    for (auto& [id, missile] : missileState().missileMap) sum += missile.num;
    return sum;
}

int QJMissileController::siloLevel() {
    const FunBuildInfo* silo = buildings().getFunbuildById(buildings().getMaxLvBuildByType(buildingTypes::kMissileSilo));
    return silo ? silo->level : 0;
}

int QJMissileController::getattackLv() { return world().switches.missileLevel; }

const QueueInfo* QJMissileController::working() {
    for (auto& [qid, queue] : queueState().queueMap)
        if (queueTypes::of(queue.type).building == buildingTypes::kMissileSilo && queue.hasJob()) return &queue;
    return nullptr;
}

CommandBase* QJMissileController::makeMissile(const std::string& id) {
    CommandBase* request = Request::make("missile.make");
    request->with("id", id)->then([](const Dictionary& params) {
        if (const Dictionary* queue = params.getDictionary("queue")) queues().addQueueInfo(*queue);
        data().resourceInfo.setResourceData(params.getDictionary("resource"));
        postNotification(notice::queueAdded);
        postNotification(notice::missileChanged);
    });
    return request->sendAndRelease();
}

// The job stays in its queue until the server has handed the missile out.
void QJMissileController::collectMissile(int qid) {
    const QueueInfo* queue = queues().getQueueInfoById(qid);
    if (!queue) return;
    CommandBase* request = Request::make("missile.collect");
    request->with("uuid", queue->uuid)->then([qid](const Dictionary& params) {
        queues().startFinishQueue(qid, false);
        updateNum(params.getString("id"), params.getInt("count"));
        toastText(lang("109575") + getName(params.getString("id")));
        popups().waitForPause();  // "Make" comes up there
    });
    request->silently()->sendAndRelease();
}
