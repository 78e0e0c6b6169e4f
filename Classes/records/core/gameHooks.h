#pragma once
// What records and the core controllers ask of rooms above them or beside them. Each has a harmless default; whoever owns the thing
// fills it in at start. Sorted by group and name.
#include "engine/base/values.h"
#include <functional>
#include <optional>

class PopupBaseView;
struct SceneRequest;

struct GameHooks {
    // features that the return from the background may open
    std::function<PopupBaseView*(bool like)> makeRatingView = [](bool) -> PopupBaseView* { return nullptr; };
    std::function<void()> pauseTowerDefense = [] {};  // when a battle runs without its scene
    std::function<void(int map, bool won)> showStageResult = [](int, bool) {};

    // HUD
    std::function<void()> showFeedbackIcon = [] {};                // the player sent an opinion
    std::function<void(bool powerCame)> showPlayer = [](bool) {};  // level, EXP or power changed

    // level-up
    std::function<bool()> isBattlePlaying = [] { return false; };
    std::function<PopupBaseView*()> makeLevelUpView = []() -> PopupBaseView* { return nullptr; };
    std::function<void(PopupBaseView*)> showLevelUpInTutorial = [](PopupBaseView*) {};

    // notices
    std::function<void(Array* entries)> flyResources = [](Array*) {};  // over the world map, when it is shown

    // scenes
    std::function<void(const SceneRequest&, bool save, bool cleanUp, bool animated, int extra)> startTransition = [](auto&&...) {};
    std::function<void()> abandonTransition = [] {};
};

GameHooks& gameHooks();
