#pragma once
// What buildings and queues ask of features beside them. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/base/values.h"
#include "engine/fwd.h"
#include <optional>

struct CityHooks {
    // diner
    Hook<Node*(Node* building)> addFoodShopNode{"addFoodShopNode"};  // its button and countdown
    Hook<Node*(Node* mark)> foodShopButton{"foodShopButton"};

    // equipment
    Hook<bool()> isEquipmentListOpen{"isEquipmentListOpen"};

    // guide
    Hook<void(int id)> buildingUpdated{"buildingUpdated"};
    Hook<void(const std::string& step)> startGuide{"startGuide"};

    // HUD
    Hook<void()> amountsChanged{"amountsChanged"};  // gold has no notification of its own
    Hook<void()> endMoveMode{"endMoveMode"};
    Hook<void(int level)> mainBuildingRose{"mainBuildingRose"};  // bars, buttons and gifts that a level brings
    Hook<Node*()> rentWaitParent{"rentWaitParent"};

    // windows
    Hook<void()> confirmMove{"confirmMove"};                     // two places are picked
    Hook<void(const Dictionary& reply)> showGains{"showGains"};  // they fly by
};

CityHooks& cityHooks();
