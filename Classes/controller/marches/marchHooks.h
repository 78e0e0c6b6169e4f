#pragma once
// The window that a march begins in.
#include "Ext/hook.h"

struct MarchSetUp;

struct MarchHooks {
    Hook<void(const MarchSetUp& wanted)> openSetUp{"openSetUp"};  // `world().openMarchDeploy` asks, once there may be a march
};
MarchHooks& marchHooks();
