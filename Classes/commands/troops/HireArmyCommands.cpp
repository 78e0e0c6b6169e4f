#include "HireArmyCommands.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/resourceUtils.h"
#include "controller/items/ToolController.h"
#include "controller/lua/LuaController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/ArmyController.h"
#include "records/GlobalData.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/troops/HireArmyShop.h"
#include "records/troops/TroopState.h"
#include "records/troops/notices.h"

static void readGold(const Dictionary& reply) {
    if (!reply.has("diamond")) return;
    CCCommonUtils::goldChange(reply.getInt("diamond"));
    player().gold = reply.getInt("diamond");
    postNotification(notice::resourcesChanged);
}

void readHireShop(const Dictionary& shop) {
    hireArmyShop().parseInfo(shop);
    scripting().tellScripts("hire.army.refresh");
}

void readHirePrices(const Dictionary& reply) {
    HireArmyShop& shop = hireArmyShop();
    shop.refreshTimes = reply.getInt("refreshTimes", shop.refreshTimes);
    shop.refreshGold = reply.getInt("refreshGold", shop.refreshGold);
    postNotification("msg_hire_army_info_update");
}

// A clock sends it, too. What is free here costs nothing, though a login may have renewed the offers just before.
HireArmyRefreshCommand::HireArmyRefreshCommand() : CommandBase("hire.army.refresh") {
    m_errors = Errors::hint;
    putParam("free", hireArmyShop().nextFreeReFresh <= 0);
}

void HireArmyRefreshCommand::onReply(const Dictionary& params) {
    readGold(params);
    readHireShop(params);
}

void HireArmyCommand::onReply(const Dictionary& params) {
    readGold(params);
    if (const Dictionary* resources = params.getDictionary("res")) data().resourceInfo.setResourceData(resources);
    if (const Dictionary* queue = params.getDictionary("queue")) {
        queues().addQueueInfo(*queue);
        QueueInfo* added = queues().getQueueInfoById(queue->getInt("qid") + QueueController::getQID(queue->getInt("type")));
        if (added && added->finishTime <= data().getWorldTime()) added->autoFinish = true;
    }
    if (const Dictionary* shop = params.getDictionary("hireArmyShop")) readHireShop(*shop);
    if (const Dictionary* cost = params.getDictionary("itemCost"))
        tools().takeLocally(cost->getInt("costItemId"), cost->getInt("costItemNum"));
    scripting().tellScripts("hire.army", "123");
}

void HireArmyCommand::undo() { scripting().tellScripts("hire.army", "123"); }

void HireArmyCompleteCommand::onReply(const Dictionary& reply) {
    if (reply.getInt("result") == 1 && reply.has("armyId")) {
        hireArmyShop().setStateByArmyId(reply.getString("configId"), true);
        const std::string id = reply.getString("armyId");
        const auto army = troopState().armyMap.find(id);
        const bool isKnown = army != troopState().armyMap.end();
        const int gain = isKnown ? reply.getInt("free") - army->second.free : 0;
        if (isKnown) army->second.free = reply.getInt("free");
        for (const char* name : {notice::armyDataChanged, notice::troopsHarvested, notice::resourcesChanged}) postNotification(name);
        postTroopsChanged();
        if (isKnown) showSoldiersCame(id, gain);
    }
    scripting().tellScripts("hire.army.complete", "");
}
