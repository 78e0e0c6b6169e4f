// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/JsonConverters.h"
#include "Ext/utils/utilHooks.h"
#include "commands/items/ItemCommands.h"
#include "controller/Features.h"
#include "controller/items/ToolController.h"
#include "controller/items/itemHooks.h"
#include "controller/lua/RouteController.h"
#include "itemWindows.h"
#include "records/fillRecord.h"

static void readMerchant(Dictionary* merchant) { tools().initMerchanteInfo(*merchant); }

constexpr InitRow itemInitRows[] = {
    {6, "effectState", [](Ref*, Dictionary*) { tools().checkMaincityCustom(); }},
    {12,
     "businessMan",
     [](Ref*, Dictionary* init) {
         if (Dictionary* merchant = init->getDictionary("businessMan")) readMerchant(merchant);
     }},
    {45, "", [](Ref*, Dictionary*) { (new ShowStatusItemCommand)->sendAndRelease(); }},
};

constexpr PushRow itemPushes[] = {
    {"push.businessman.refresh", readMerchant},
    {"status.push", [](Dictionary* params) { tools().applyStates(*params); }},
};

constexpr const char* kSampleChest = R"({"itemEffectObj": {"reward": [{"type": 5, "value": 200}, {"type": 3, "value": 12500},
    {"type": 7, "value": {"itemId": 200202, "count": 3, "rewardAdd": 3}}, {"type": 7, "value": {"itemId": 200402, "count": 1, "rewardAdd": 1}},
    {"type": 6, "value": 900}]}})";

constexpr WindowRow itemWindowRows[] = {
    {"BackpackView", [] { return openBackpack(2); }},
    {"BatchBuyItemView", [] { return openBatchBuy(itemIds::kBlueprint, 12); }},
    {"CDkeyPopUpView", openGiftCode},
    {"ChestRDView",
     [] { return openRewardPreview({{Reward::kGold, 0, 2000}, Reward::item(itemIds::kSpeedUp1d, 2), {Reward::kWood, 0, 1000000}}); }},
    {"ChestUseView", [] { return openChest(*CCJSONConverter::sharedConverter()->dictionaryFrom(kSampleChest)); }},
    {"ComposeView", [] { return openFusion(itemIds::kToolkit); }},
    {"MerchantView", openMerchant},
};

void registerItems() {
    features::add(itemInitRows);
    features::add(itemPushes);
    features::add(itemWindowRows);
    itemHooks().openChest = openChest;
    itemHooks().flyMadeItem = [](int itemId, bool isMaterial) { isMaterial ? flyMateReward(itemId) : flyToolReward(itemId); };
    utilHooks().speedUpEnd = [](int kind) {
        const ItemState* state = tools().runningState(kind);
        return state ? state->endTime : 0;
    };
    // They answer no question yet, but scripts may ask.
    RouteController::getInst()->ToRegister({"ToolController", [](const std::string&, const std::string&) { return std::string(); }});
}
