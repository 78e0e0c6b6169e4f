// Making and fusing items.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "ToolController.h"
#include "commands/items/ItemCommands.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/queue/QueueController.h"
#include "itemHooks.h"
#include "records/equipment/notices.h"
#include "records/items/notices.h"
#include "records/queue/QueueState.h"

void ToolController::startMakeTool(int id) { (new ToolCreateCommand(id))->sendAndRelease(); }

void ToolController::retMakeTool(const Dictionary& reply) {
    if (const Dictionary* queue = reply.getDictionary("queue")) queues().addQueueInfo(*queue);
    postNotification(notice::materialMade);
}

void ToolController::endCancelMakeTool(const Dictionary& reply) {
    queues().addQueueInfo(reply);
    postNotification(notice::materialMade);
}

void ToolController::retGetMakeTool(const Dictionary& reply) {
    constexpr int kMaking = 27;  // type of queue
    if (const Dictionary* made = reply.getDictionary("add"); made && m_tools.contains(made->getInt("itemId"))) {
        const std::string id = made->getString("itemId");
        pushAddTool(*made);
        itemHooks().flyMadeItem(made->getInt("itemId"), std::ranges::count(makeList, made->getInt("itemId")) > 0);
        CCCommonUtils::flyHint(CCCommonUtils::getIcon(id), "", lang("77100064", CCCommonUtils::getNameById(id)), 1);
    }
    auto& jobs = queueState().queueMap;
    const Dictionary* queue = reply.getDictionary("queue");
    if (queue && queue->getDouble("updateTime") > 0) {
        queues().addQueueInfo(*queue);
        const auto waiting = std::ranges::find_if(jobs, [](auto& entry) { return entry.second.type == kMaking && entry.second.para > 0; });
        if (waiting != jobs.end()) {
            equipment().collectMaterial(waiting->second.uuid);  // first: refused, the job as it is now comes back
            queues().startFinishQueue(waiting->first, false);
        }
    } else if (queue && queue->has("updateTime")) {
        if (const auto idle = jobs.find(queue->getInt("qid") + QueueController::getQID(queue->getInt("type"))); idle != jobs.end()) {
            idle->second.itemId = 0;
            idle->second.key.clear();
            idle->second.finishTime = 0;
        }
    }
    postNotification(notice::materialMade);
}

CommandBase* ToolController::useToolForFuse(int id, int pernum, int allneed, const std::string& targetId, int recipe) {
    return (new ItemComposeCommand(id, pernum, allneed, targetId, recipe))->sendAndRelease();
}

void ToolController::retFuse(const Dictionary& reply, int id, int pernum, int recipe) {
    const auto recipes = getToolInfoById(id).getRecipes();
    if (recipe < 0 || recipe >= int(recipes.size())) return;
    addTool(recipes[recipe].target, reply.getInt("count"), reply.getString("uuid"));
    for (auto [material, count] : recipes[recipe].materials) takeLocally(material, count * pernum);
    postNotification(notice::toolUseEnded);
    postNotification(notice::toolsComposed, Integer::create(pernum));
}
