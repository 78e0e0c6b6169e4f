#include "itemSpeedUps.h"
#include "ToolController.h"
#include "controller/city/cityHooks.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/queue/QueueState.h"

static QueueInfo* runningQueue(int qid) {
    auto queue = queueState().queueMap.find(qid);
    return queue == queueState().queueMap.end() || queue->second.finishTime <= data().getWorldTime() ? nullptr : &queue->second;
}

static double secondsOf(const PendingUses& uses) {
    double seconds = 0;
    for (auto& [id, pending] : uses) seconds += double(pending.count) * tools().getToolInfoById(toInt(id)).getSpeedUpSeconds();
    return seconds;
}
double pendingSeconds() { return secondsOf(tools().accPropMap); }

static int goldOf(const PendingUses& uses) {
    int gold = 0;
    for (auto& [id, pending] : uses) gold += pending.bought * int(tools().getToolInfoById(toInt(id)).price);
    return gold;
}

// Off the player's gold and the job's time.
static void deduct(const PendingUses& uses, int qid) {
    player().gold -= goldOf(uses);
    cityHooks().amountsChanged();
    QueueInfo* queue = runningQueue(qid);
    if (!queue) return;
    queue->finishTime -= secondsOf(uses);
    queue->autoFinish = queue->finishTime > data().getWorldTime();
}

bool useSpeedUp(int qid, int itemId, bool buy) {
    if (!runningQueue(qid) || !tools().getTools().contains(itemId)) return false;
    ToolInfo& tool = tools().getToolInfoById(itemId);
    if (buy && (!tool.isForSale() || player().gold < tool.price)) return false;
    if (!buy) {
        if (!tools().takeLocally(itemId, 1)) return false;
        ++tool.waiting;
    }
    const std::string id = std::to_string(itemId);
    PendingUse& pending = tools().accPropMap[id];
    ++pending.count;
    pending.bought += buy;
    tools().lastTapTime = data().getWorldTime();
    deduct({{id, {1, buy}}}, qid);
    return true;
}

void deductSpeedUpsAgain(int qid) {
    if (!tools().accPropMap.empty()) deduct(tools().accPropMap, qid);
}

std::string pendingSpeedUps() {
    std::string text;
    for (auto& [id, pending] : tools().accPropMap) text += (text.empty() ? "" : "|") + id + ";" + std::to_string(pending.count);
    return text;
}

void speedUpsAnswered(const PendingUses& uses, bool wereUsed) {
    for (auto& [id, pending] : uses) {
        ToolInfo& tool = tools().getToolInfoById(toInt(id));
        const int held = std::min(pending.count - pending.bought, tool.waiting);
        tool.waiting -= held;
        if (held && !wereUsed) tools().giveBack(tool.itemId, held);
    }
}

void takeBackSpeedUps(const PendingUses& uses, int qid) {
    speedUpsAnswered(uses, false);
    player().gold += goldOf(uses);
    cityHooks().amountsChanged();
    auto queue = queueState().queueMap.find(qid);
    if (queue == queueState().queueMap.end()) return;
    queue->second.finishTime += secondsOf(uses);
    queue->second.autoFinish = true;
}
