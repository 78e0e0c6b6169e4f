#pragma once
// What records and the core controllers ask of rooms above them or beside them. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/base/values.h"
#include <optional>

class PopupBaseView;
struct SceneRequest;

struct GameHooks {
    // features that the return from the background may open
    Hook<PopupBaseView*(bool like)> makeRatingView{"makeRatingView"};
    Hook<void()> pauseTowerDefense{"pauseTowerDefense"};  // when a battle runs without its scene
    Hook<void(int map, bool won)> showStageResult{"showStageResult"};

    // HUD
    Hook<void()> showFeedbackIcon{"showFeedbackIcon"};    // the player sent an opinion
    Hook<void(bool powerCame)> showPlayer{"showPlayer"};  // level, EXP or power changed

    // level-up
    Hook<bool()> isBattlePlaying{"isBattlePlaying"};
    Hook<PopupBaseView*()> makeLevelUpView{"makeLevelUpView"};
    Hook<void(PopupBaseView*)> showLevelUpInTutorial{"showLevelUpInTutorial"};

    // notices
    Hook<void(Array* entries)> flyResources{"flyResources"};  // over the world map, when it is shown

    // scenes
    Hook<void(const SceneRequest&, bool save, bool cleanUp, bool animated, int extra)> startTransition{"startTransition"};
    Hook<void()> abandonTransition{"abandonTransition"};
    Hook<bool()> isInTransition{"isInTransition"};
};

GameHooks& gameHooks();
