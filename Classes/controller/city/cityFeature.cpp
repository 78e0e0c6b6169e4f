// How buildings, queues and items plug in.
#include "Ext/GUI/uiHooks.h"
#include "Ext/utils/utilHooks.h"
#include "FoodShopController.h"
#include "FunBuildController.h"
#include "buildingSteps.h"
#include "cityVisit.h"
#include "controller/Features.h"
#include "controller/exploration/HelicopterController.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/queue/QueueController.h"
#include "engine/base/convert.h"
#include "records/GlobalData.h"
#include "records/city/CityState.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/queue/QueueState.h"

// --- sections of the init reply

static void readRules(Ref* section, Dictionary*) {
    auto* config = dynamic_cast<Dictionary*>(section);
    if (!config) return;
    if (Dictionary* base = config->getDictionary("building_base"))
        for (int i = 0; i < FunBuildController::kBaseCount; ++i) buildings().buildingBase[i] = base->getInt("k" + std::to_string(i + 1));
    if (Dictionary* traps = config->getDictionary("trap_make"); traps && traps->has("k1"))
        buildings().setFortBaseCount(traps->getInt("k1"));
    if (config->has("blocking_tile_switch")) buildings().blockingTileSwitch = config->getInt("blocking_tile_switch") == 1;
    buildings().baseFreeSpeedUpTime = config->getInt("freeSpdT");
    buildings().checkFreeTime(false);
}

static void readOpenTiles(Ref* section, Dictionary*) {
    if (auto* user = dynamic_cast<Dictionary*>(section)) buildings().initOpenTile(user->getString("openedPos"));
}

static void readQueues(Ref*, Dictionary* init) {
    if (init->getArray("queue")) cityState().nextLevelMap.clear();  // the running jobs bring them anew
    const bool read = queues().initQueueData(*init);
    queues().initLoginFinishQueues(*init);
    if (!read || !g_useSmallLogin) return;
    for (auto& [qid, queue] : queueState().queueMap) {  // the buildings came before
        FunBuildInfo* record =
            queue.type == queueTypes::kBuilding && queue.finishTime > 0 ? buildings().getFunbuildById(toInt(queue.key)) : nullptr;
        if (!record) continue;
        record->updateTime = queue.finishTime;
        record->state = buildingSteps::working(*record);
    }
}

static void readItems(Ref*, Dictionary* init) { tools().initToolData(*init); }

// These wait for a login that is complete, and buildings are read before.
static void scheduleNotices(Ref*, Dictionary* init) {
    if (const Dictionary* states = init->getDictionary("effectState")) {
        if (const Dictionary* serving = states->getDictionary("20150820")) foodShops().initData(*serving);
        else foodShops().setEndTime(0);
    }
    buildings().updateAllOutPut();
    buildings().updateHavestPush();
    queues().scheduleNotices();
    HelicopterController::pushNotice();
}

// The stages of the tower defence came after the buildings; they say which zone is next.
static void findZone(Ref*, Dictionary*) {
    buildings().updateBlockId();
    buildings().updateUnlockCityZone();
}

constexpr InitRow initRows[] = {
    {15, "user", readOpenTiles},
    {20, "dataConfig", readRules},
    {20, "cdTimeArray", [](Ref* list, Dictionary*) { tools().initItemUseTimeData(list); }},
    {24, "", readQueues},
    {35, "", [](Ref*, Dictionary* init) { buildings().retDataFromServer(init); }},
    {36, "items", readItems},
    {36, "store", [](Ref*, Dictionary* init) { tools().initToolReward(*init); }},
    {44, "", scheduleNotices},
    {55, "stage_select_data", findZone},
};

// --- pushes

static void onCity(Dictionary* push) {
    data().resourceInfo.setResourceData(push);
    if (const Dictionary* train = push->getDictionary("train")) generals().updateGenerals(train->getArray("gens"));
}
static void onCollected(Dictionary* push) { buildings().refreshResTime(*push); }
static void onItem(Dictionary* push) { tools().pushAddTool(*push); }
static void onCoolDown(Dictionary* push) {
    if (Dictionary* coolDown = push->getDictionary("cdTimeBean")) tools().setCoolDown(*coolDown);
}

constexpr PushRow pushes[] = {
    {"push.cdTime.bean", onCoolDown},
    {"push.city.refresh", onCity},
    {"push.item.add", onItem},
    {"push.item.del", onItem},
    {"resource.time.refresh", onCollected},
};

constexpr LogoutRow logouts[] = {
    {100, [] { foodShops().clearFoodShop(); }},
    {100, FunBuildController::purgeData},
    {100, [] { cityVisit() = {}; }},
    {100, QueueController::purgeData},
    {100, ToolController::purgeData},
};

void registerBuildings() {
    features::add(initRows);
    features::add(logouts);
    features::add(pushes);

    utilHooks().setItemCount = [](int id, int count, const std::string& uuid) { tools().addTool(id, count, uuid); };
    uiHooks().itemName = [](const std::string& id) { return tools().getToolInfoById(toInt(id)).getNameWithoutLv(); };
    utilHooks().item = [](int id) {
        const ToolInfo& tool = tools().getToolInfoById(id);
        return tool.itemId ? std::optional(ItemFacts{tool.getName(), tool.description, tool.para, tool.type, tool.color, tool.CNT})
                           : std::nullopt;
    };
}
