#pragma once
// What the special buildings ask of the features that they are the doors to; each fills its own in at start. While an opener is empty,
// its building says that it isn't open, and has no bubble or ring button for it. Sorted by group and name.
#include <functional>
#include <string>

struct LotteryState {
    bool runs = false;  // the server holds it today
    bool open = false;  // to this player
    int mainLevel = 0;  // that it needs
    int turnedCards = 0;
    bool inGuide = false;  // he hasn't played yet
    bool rewardsUnseen = false;
    bool openForTavern = false;
    double updateTime = 0;  // world seconds
};

struct SpecialHooks {
    // cargo
    std::function<void()> openCargoBattle;

    // events
    std::function<void()> openAprilFool, openDailyTasks;
    std::function<std::string()> activityTip = [] { return std::string(); };
    std::function<bool()> isAprilFoolOn = [] { return false; };

    // heroes
    std::function<void()> openHeroList, openGenerals, openSkills, openTowerTalents;
    std::function<bool()> canLearnTalent = [] { return false; };
    std::function<std::string()> randomHeroId = [] { return std::string(); };  // "": he has none

    // lottery
    std::function<void(bool atRewards)> openLottery;
    std::function<LotteryState()> lottery = [] { return LotteryState(); };

    // rankings

    // zones; `other`: the player touched another zone than the one that is next
    std::function<void(bool other)> openZone;
    std::function<void(int kind, bool other)> openZoneTip = [](int, bool) {};  // 1: before a fight, 2: after the last one of a block
    std::function<void()> openZoneResult = [] {}, openZoneUnlocked = [] {};
};

SpecialHooks& specialHooks();

void openOrSayClosed(const std::function<void()>& opener);
