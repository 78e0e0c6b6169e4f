#include "buildingJobs.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/screenOwner.h"
#include "cityVisit.h"
#include "controller/platform/SoundController.h"
#include "controller/queue/QueueController.h"
#include "records/GlobalData.h"
#include "records/battle/notices.h"
#include "records/city/buildingTypes.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/troops/TroopState.h"

using namespace buildingTypes;

int runningJob(int buildingType) {
    const int type = queueTypes::ofBuilding(buildingType);
    const int qid = type > 0 ? queues().getMinTimeQidByType(type) : QUEUE_NONE;
    return qid == QUEUE_NONE && buildingType == kArmory ? queues().getMinTimeQidByType(queueTypes::kMaterials) : qid;
}

int finishedJob(int buildingType) {
    const int type = queueTypes::ofBuilding(buildingType);
    // Materials come one by one, and can be taken while more are made.
    if (buildingType == kArmory) {
        if (const int qid = queues().getCanRecQidByType(queueTypes::kMaterials); qid != QUEUE_NONE) return qid;
        if (QueueInfo* queue = queues().getQueueInfoById(queues().getMinTimeQidByType(queueTypes::kMaterials)); queue && queue->para > 0)
            return queue->qid;
    } else if (buildingType != kWorkshop && queueTypes::of(type).end != QueueEnd::waits) {
        return QUEUE_NONE;  // its jobs end by themselves
    }
    return queues().getCanRecQidByType(type);
}

static ArmyInfo* unitOf(const QueueInfo& queue) {
    auto& units = queueTypes::trains(queue.type) ? troopState().armyMap : troopState().fortMap;
    const auto unit = units.find(std::to_string(QueueController::getItemId(queue.key)));
    return unit != units.end() ? &unit->second : nullptr;
}

// The HUD counts up at once; the server's next word on power replaces it. `sign` -1 takes it back.
static void bookPower(const QueueInfo& queue, int sign) {
    player().previousTotalPower = player().getTotalPower();
    if (const ArmyInfo* unit = unitOf(queue))
        (queueTypes::trains(queue.type) ? player().armyPower : player().fortPower) += sign * int(unit->train * unit->power);
    player().totalPower = player().getTotalPower();
    postNotification(notice::powerGained);
}

bool collectTraining(int buildId, bool inGuide) {
    const int building = buildingIds::typeOf(buildId);
    const QueueInfo* queue = queues().getQueueInfoById(finishedJob(building));
    if (!queue) return false;
    const int qid = queue->qid;
    if (queue->type == queueTypes::kMaterials) return queues().autoHavestMateTool(qid, buildId);
    if (queue->type == queueTypes::kForging) {
        sounds().playEffects("harvest_equipment");
        return queues().autoHavestEquip(qid, buildId);
    }
    if (building != kMissileSilo) bookPower(*queue, 1);
    if (const ArmyInfo* unit = unitOf(*queue); unit && !inGuide) cityVisit().troopCounts[building] = int(unit->train);
    queues().collectSolider(qid, inGuide);
    if (building != kMissileSilo) {
        if (isInTutorial()) postNotification(notice::collectTroops);
        tellGuide("BU_" + std::to_string(building) + "_troop");
    }
    postNotification(notice::bubbleCollected, Integer::create(buildId));
    return true;
}

void takeBackCollection(const QueueInfo& job) {
    QueueInfo* queue = queues().getQueueInfoById(job.qid);
    if (!queue || queue->hasJob()) return;
    *queue = job;
    if (ArmyInfo* unit = unitOf(job)) unit->finishTime = int(job.finishTime);
    bookPower(job, -1);
}
