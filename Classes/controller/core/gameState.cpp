// How the client state and its controllers plug in.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/uiHooks.h"
#include "GameController.h"
#include "TimerController.h"
#include "controller/Features.h"
#include "controller/account/TestFeedBackController.h"
#include "controller/chat/ModController.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/AppLibHelper.h"
#include "records/GlobalData.h"

constexpr LogoutRow logouts[] = {
    {100,
     [] {
         GameController::purgeData();
         GameController::getInstance();
     }},  // it must hear of failed connects at once
    {100, ModController::purgeData},
    {100, TestFeedBackController::purge},
    {100, TimerController::purgeData},
    {100, [] { GlobalData::shared()->clearStageInfo(); }},
    {1000, [] { GlobalData::restart(); }},  // last: the others may still read it
};

static void reportMainLevel(Ref*, Dictionary*) {
    const int level = buildings().getMainCityLv();
    AppLibHelper::fbEventMainBuildingLevel(level);
    AppLibHelper::updatePlatformScore(level);
}

constexpr InitRow initRows[] = {
    {43, "", reportMainLevel},  // once the buildings are known
    {44, "", [](Ref*, Dictionary*) { TimerController::getInstance(); }},
};

void registerAlliancePushes();
void registerArmyPushes();
void registerPlayerPushes();

void registerGameState() {
    features::add(initRows);
    features::add(logouts);
    registerAlliancePushes();
    registerArmyPushes();
    registerPlayerPushes();
    GameController::getInstance();
    uiHooks().isQuitting = IsQuitGame;
}
