// How the client state and its controllers plug in.
#include "Ext/GUI/uiHooks.h"
#include "Features.h"
#include "GameController.h"
#include "ModController.h"
#include "TimerController.h"
#include "init/sections.h"
#include "records/GlobalData.h"

constexpr PushRow pushes[] = {
    {"world.effect.push", worldEffectPush},
};

constexpr LogoutRow logouts[] = {
    {100, [] { GameController::purgeData(); GameController::getInstance(); }},  // it must hear of failed connects at once
    {100, ModController::purgeData},
    {100, TimerController::purgeData},
    {1000, [] { GlobalData::restart(); }},  // last: the others may still read it
};

constexpr InitRow initRows[] = {
    {44, "", [](Ref*, Dictionary*) { TimerController::getInstance(); }},
};

void registerGameState() {
    features::add(initRows);
    features::add(logouts);
    features::add(pushes);
    GameController::getInstance();
    uiHooks().initComplete = [] { return GlobalData::shared()->initComplete; };
    uiHooks().isQuitting = IsQuitGame;
    uiHooks().isTouchLocked = [] { return GlobalData::shared()->viewportScrollLocked; };
    uiHooks().worldTime = []() -> double { return GlobalData::shared()->getWorldTime(); };
}
