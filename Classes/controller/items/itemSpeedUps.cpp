// Speed-ups that were tapped and wait to be sent together.
#include "ToolController.h"
#include "controller/city/cityHooks.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/queue/QueueState.h"

bool ToolController::useSpeedUp(int qid, int itemId, bool buy) {
    GlobalData& data = *GlobalData::shared();
    auto queue = queueState().queueMap.find(qid);
    auto tool = m_tools.find(itemId);
    if (queue == queueState().queueMap.end() || tool == m_tools.end() || queue->second.finishTime <= data.getWorldTime()) return false;
    if (buy) {
        if (!tool->second.isForSale() || data.playerInfo->gold < tool->second.price) return false;
        data.playerInfo->gold -= int(tool->second.price);
        cityHooks().amountsChanged();
    } else if (!takeLocally(itemId, 1)) return false;
    PendingUse& pending = accPropMap[std::to_string(itemId)];
    ++pending.count;
    pending.bought += buy;
    lastTapTime = data.getWorldTime();
    queue->second.finishTime -= tool->second.getSpeedUpSeconds();
    queue->second.autoFinish = queue->second.finishTime > data.getWorldTime();
    return true;
}

std::string ToolController::pendingItems() const {
    std::string text;
    for (auto& [id, pending] : accPropMap) text += (text.empty() ? "" : "|") + id + ";" + std::to_string(pending.count);
    return text;
}

double ToolController::secondsOf(const PendingUses& uses) {
    double seconds = 0;
    for (auto& [id, pending] : uses) seconds += double(pending.count) * getInstance()->getToolInfoById(toInt(id)).getSpeedUpSeconds();
    return seconds;
}

void ToolController::takeBack(const PendingUses& uses, int qid) {
    GlobalData& data = *GlobalData::shared();
    for (auto& [id, pending] : uses) {
        const float price = getInstance()->getToolInfoById(toInt(id)).price;
        if (pending.count > pending.bought) getInstance()->giveBack(toInt(id), pending.count - pending.bought);
        if (pending.bought) data.playerInfo->gold += pending.bought * int(price);
    }
    cityHooks().amountsChanged();
    auto queue = queueState().queueMap.find(qid);
    if (queue == queueState().queueMap.end()) return;
    queue->second.finishTime += secondsOf(uses);
    queue->second.autoFinish = true;
}
