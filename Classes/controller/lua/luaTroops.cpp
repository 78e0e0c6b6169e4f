// What the scripts' windows of the hire camp and the rescue station ask for.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/effectUtils.h"
#include "LuaController.h"
#include "commands/troops/HireArmyCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/GameController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/queue/QueueController.h"
#include "controller/troops/ArmyController.h"
#include "controller/troops/RescueController.h"
#include "engine/host/json.h"
#include "luaHooks.h"
#include "records/troops/HireArmyShop.h"

static int campId() {
    const FunBuildInfo* camp = buildings().getBuildingInforByItemID(buildingTypes::kHireCamp);
    return camp ? camp->buildKey : 0;
}

// What the hire camp asks for now: for new offers, or for one that comes at once.
static int priceAtCamp(const std::string& offer) {
    const HireArmyShop& shop = hireArmyShop();
    if (offer.empty()) return shop.nextFreeReFresh > 0 ? shop.refreshGold : 0;
    const auto item = std::ranges::find(shop.items, offer, &HireArmyShopItem::configId);
    return item != shop.items.end() ? scripting().getDiamondImm(item->armyId, item->num) : 0;
}

void LuaController::showButtonAndGold(const std::string& text, const std::string& buttonText, int gold, const std::string& extraText,
                                      const std::string& kind, const std::string& json, bool direct) {
    const bool isHire = kind == "HireArmy", isRefresh = kind == "hire.army.refresh";
    const std::string offer = isHire ? Value::parse(json)["ItemId"].asString() : "";
    const auto send = [isHire, offer] {
        if (isHire) (new HireArmyCommand(offer, true, false))->sendAndRelease();
        else (new HireArmyRefreshCommand)->sendAndRelease();
    };
    if (direct && isRefresh) return send();
    // A price that has risen meanwhile is asked for anew; squads that have gone by themselves aren't paid for.
    const auto yes = [=, this, renewal = hireArmyShop().freeRefreshTime] {
        if (isRefresh && hireArmyShop().freeRefreshTime != renewal) return;
        if (const int now = priceAtCamp(offer); now > gold) showButtonAndGold(text, buttonText, now, extraText, kind, json, false);
        else send();
    };
    YesNoDialog::showButtonAndGold(
        text, isHire || isRefresh ? CallFunc::create(yes) : nullptr, buttonText.c_str(), gold, extraText.c_str());
}

int LuaController::getDiamondImm(const std::string& armyId, int count) const {
    const ArmyInfo* army = armies().getArmyInfo(armyId);
    if (!army) return 0;
    UnitCost cost = army->plainCost();
    if (const ArmyServerInfo* told = armies().getArmyServerInfo(armyId, costTables::kHiring)) cost = told->cost;
    else cost.seconds = armies().getTrainCost(*army, buildings().getHeroIDByBuildId(campId())).seconds;
    const auto effect = [](int number) { return double(CCCommonUtils::getEffectValueByNum(number)); };
    const UnitBill bill(withCheaperTraining(cost, heroes().isIncludeGeneralEffect(), effect), count);
    return int(std::min<long long>((long long)CCCommonUtils::getGoldByTime(bill.seconds()) + goldForMissing(bill), INT_MAX));
}

void LuaController::showAccView() {
    constexpr int kTraining = 3;
    if (const int qid = queues().getHireArmyStateData()->getInt("qid")) showAcceleratePropsView(kTraining, campId(), qid);
}
void LuaController::showAcceleratePropsView(int kind, int buildingId, int qid) { luaHooks().openSpeedUps(kind, buildingId, qid); }

void LuaController::RescueCommand(int operation) {
    constexpr int kCollect = 2;
    if (operation != kCollect) game().showWaitInterface();
    rescues().toSendCommand(operation);
}

void LuaController::addArmyToRescue(const std::string& armyId, int operation) {
    std::vector<std::string>& selected = rescues().selectedArmyIds;
    if (operation == 0) std::erase(selected, armyId);
    else if (operation == 1 && std::ranges::count(selected, armyId) == 0) selected.push_back(armyId);
}
