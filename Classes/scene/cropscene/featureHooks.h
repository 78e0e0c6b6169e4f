#pragma once
// Features that show themselves in the city, and what the city asks of them. Each has a harmless default, or is empty: then nothing of it
// is shown. Sorted by group and name.
#include "engine/base/values.h"
#include "engine/fwd.h"
#include <functional>

class FunBuild;

struct FeatureHooks {
    using Maker = std::function<Node*()>;

    // alliance
    std::function<Node*(const std::string& icon)> allianceFlag;
    std::function<void(Dictionary& alliance)> openAlliance;

    // clones and the lord
    std::function<bool()> isLordAway = [] { return false; };  // captured, or worse

    // events
    std::function<void()> loadEvents = [] {};
    std::function<void()> showFoolCrash = [] {};  // the city in ruins, as a joke

    // tower defence
    std::function<void(FunBuild& actor)> changePlant = [](FunBuild&) {};  // its building has another hero, or a new actor
    std::function<bool()> isGameRunning = [] { return false; }, isStageRunning = [] { return false; };
    std::function<Node*(const std::string& text, int style)> makeWaveTip;
    std::function<void()> openAlarmTip;                       // for those who have never played it
    std::function<bool()> resumeGame = [] { return false; };  // the player comes back from a battle; true: it goes on
    std::function<void(bool destroyed)> showPlantsDestroyed = [](bool) {};
    std::function<void(int stage, bool reset)> startGame = [](int, bool) {};
    std::function<void()> stopGame = [] {};
    std::function<bool(Touch*)> tapPlant = [](Touch*) { return false; };

    // tutorial
    std::function<void()> startGuide = [] {};

    // zombies
    Maker makeZombies;
    std::function<Node*()> guideZombie = []() -> Node* { return nullptr; };  // starts its guide
    std::function<bool(Touch*)> tapZombie = [](Touch*) { return false; };
};

FeatureHooks& featureHooks();
