#pragma once
// What the city's buildings, their rings and bubbles ask of the features that they lead to; each fills its own in at start. A function
// without a default is empty until then, and the button or bubble that needs it is not there. Sorted by group and name.
#include <functional>
#include <string>

struct BuildingHooks {
    using Opener = std::function<void(int buildId)>;  // of a window

    // alliance
    Opener openAllianceWar, openJoinAlliance, openReinforcements;

    // equipment
    Opener openForge, openMaterialStore, openSynthesis;

    // heroes and prisoners
    Opener openClone, openPrison, openStationed;
    std::function<bool()> hasPrisoner = [] { return false; };                    // somebody else's hero
    std::function<std::string()> takeTrapReward = [] { return std::string(); };  // "trap id|count" of a skill; answers it once

    // reports

    // skins and store
    Opener openPrayer, openSkins;

    // tower defence
    std::function<void(int buildId)> removePlant = [](int) {}, showPlantRange = [](int) {};
    std::function<void()> hidePlantRange = [] {};

    // troops
    Opener openMissiles, openWatchtower;

    // tutorial
    std::function<int()> guideTrainCount = [] { return 0; }, guideTrainSeconds = [] { return 0; };
    std::function<bool()> guideHoldsScreen = [] { return false; };  // no dialog may open: gold is spent without asking
    std::function<bool()> wantsAllianceGuide = [] { return false; };
};

BuildingHooks& buildingHooks();
void openAllianceRewards(int buildId);  // on the first tab that has one; without an alliance, the list to join
void openRescue();
