#pragma once
// What the city on screen asks of features that stand beside it. Each has a harmless default, or is empty: then what would open it
// isn't shown. Sorted by group and name.
#include "engine/fwd.h"
#include <functional>
#include <string>

struct SceneHooks {
    // events
    std::function<bool()> areEventsOpen = [] { return false; };

    // tutorial
    std::function<void()> clearGuideStep = [] {};
    std::function<std::string()> guideStep = [] { return std::string(); };
    std::function<bool(int site)> isGuideSite = [](int) { return false; };  // kept for one of its buildings
    std::function<void(int reason)> reportLostTap = [](int) {};

    // world
    std::function<void()> showDestroyedCity = [] {};  // it has no place on the map
    std::function<void(const std::string& list)> setBanList = [](const std::string&) {};
};

SceneHooks& sceneHooks();
