#pragma once
// What buildings and queues ask of features beside them. Each has a harmless default; whoever owns the thing fills it in at start.
// Sorted by group and name.
#include "engine/base/values.h"
#include "engine/fwd.h"
#include <functional>
#include <optional>

struct CityHooks {
    // diner
    std::function<Node*(Node* building)> addFoodShopNode = [](Node*) -> Node* { return nullptr; };  // its button and countdown
    std::function<Node*(Node* mark)> foodShopButton = [](Node*) -> Node* { return nullptr; };

    // equipment and materials
    std::function<void(const Dictionary& reply)> equipmentCancelled = [](const Dictionary&) {};
    std::function<void(const std::string& queueUuid)> finishEquipment = [](const std::string&) {};
    std::function<void(const std::string& queueUuid)> finishMaterial = [](const std::string&) {};
    std::function<bool()> isEquipmentListOpen = [] { return false; };

    // guide
    std::function<void(int id)> buildingUpdated = [](int) {};
    std::function<void()> checkNewGuide = [] {};
    std::function<void()> needGuide = [] {};
    std::function<void(const std::string& step)> startGuide = [](const std::string&) {};

    // HUD
    std::function<void()> amountsChanged = [] {};  // gold has no notification of its own
    std::function<void()> endMoveMode = [] {};
    std::function<void(int level)> mainBuildingRose = [](int) {};  // bars, buttons and gifts that a level brings
    std::function<Node*()> rentWaitParent = []() -> Node* { return nullptr; };

    // reports
    std::function<void(int level)> reportMainLevel = [](int) {};  // the main building is about to reach it

    // windows
    std::function<void(bool first)> askForRating = [](bool) {};
    std::function<void()> askToBindAccount = [] {};
    std::function<void()> confirmMove = [] {};                                          // two places are picked
    std::function<void(const Dictionary& reply)> showGains = [](const Dictionary&) {};  // they fly by
};

CityHooks& cityHooks();
