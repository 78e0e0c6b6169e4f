#include "itemSpeedUps.h"
#include "ToolController.h"
#include "controller/city/cityHooks.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/queue/QueueState.h"

bool useSpeedUp(int qid, int itemId, bool buy) {
    auto queue = queueState().queueMap.find(qid);
    const double now = data().getWorldTime();
    if (queue == queueState().queueMap.end() || !tools().getTools().contains(itemId) || queue->second.finishTime <= now) return false;
    const ToolInfo& tool = tools().getToolInfoById(itemId);
    if (buy) {
        if (!tool.isForSale() || player().gold < tool.price) return false;
        player().gold -= int(tool.price);
        cityHooks().amountsChanged();
    } else if (!tools().takeLocally(itemId, 1)) return false;
    PendingUse& pending = tools().accPropMap[std::to_string(itemId)];
    ++pending.count;
    pending.bought += buy;
    tools().lastTapTime = now;
    queue->second.finishTime -= tool.getSpeedUpSeconds();
    queue->second.autoFinish = queue->second.finishTime > now;
    return true;
}

std::string pendingSpeedUps() {
    std::string text;
    for (auto& [id, pending] : tools().accPropMap) text += (text.empty() ? "" : "|") + id + ";" + std::to_string(pending.count);
    return text;
}

static double secondsOf(const PendingUses& uses) {
    double seconds = 0;
    for (auto& [id, pending] : uses) seconds += double(pending.count) * tools().getToolInfoById(toInt(id)).getSpeedUpSeconds();
    return seconds;
}
double pendingSeconds() { return secondsOf(tools().accPropMap); }

void takeBackSpeedUps(const PendingUses& uses, int qid) {
    for (auto& [id, pending] : uses) {
        const float price = tools().getToolInfoById(toInt(id)).price;
        if (pending.count > pending.bought) tools().giveBack(toInt(id), pending.count - pending.bought);
        if (pending.bought) player().gold += pending.bought * int(price);
    }
    cityHooks().amountsChanged();
    auto queue = queueState().queueMap.find(qid);
    if (queue == queueState().queueMap.end()) return;
    queue->second.finishTime += secondsOf(uses);
    queue->second.autoFinish = true;
}
