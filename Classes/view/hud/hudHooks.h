#pragma once
// What the HUD asks of the features that it leads to; each fills its own in at start. A function without a default is empty until then,
// and the button, icon or area that needs it is not there. Sorted by group and name.
#include "engine/base/geometry.h"
#include "engine/fwd.h"
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct HudEvent {
    std::string id;
    double start = 0, end = 0;  // world seconds
    bool endHandled = false;
};

struct HudIcon {  // a type of the list of event icons
    std::function<Node*()> make;
    std::function<void()> tap;
    std::function<bool()> isOn = [] { return true; };
    std::function<bool()> isListed = [] { return true; };  // at first; later `updateData` tells
    std::function<bool()> bounces = [] { return false; };
    float height = 120;
};

struct HudHooks {
    // account
    std::function<void()> openSettings;

    // alliance
    std::function<void()> openAlliance;

    // city views
    std::function<Node*()> makeOverview;

    // equipment
    std::function<void()> openMaterials;
    std::function<void(int forge)> openEquipmentSets;
    std::function<int()> lastForge = [] { return 0; };

    // events and payments
    std::map<int, HudIcon> icons;  // by type
    std::function<Node*()> makeClockIcon;
    std::function<void()> openHalloween, openOffers;
    std::function<std::optional<HudEvent>(int type)> event = [](int) { return std::optional<HudEvent>(); };  // the first of that type
    std::function<void(int kind, int seconds, const HudEvent&)> showScoreNotice = [](int, int, const HudEvent&) {
    };  // 1: it begins, 2: it ends
    std::function<void(const std::string& id)> scoreEventEnded = [](const std::string&) {};  // marks it as handled
    std::function<bool()> isMergeEventOn = [] { return false; };
    std::function<void(Dictionary* push)> leaveCrossServer = [](Dictionary*) {};  // null: the one that waits

    // heroes and the lord
    std::function<void()> openHeroes, openProfile, openSkills;
    std::function<bool()> canImproveHero = [] { return false; };
    std::function<std::optional<std::pair<int, int>>()> lordExperience = [] { return std::optional<std::pair<int, int>>(); };  // has, needs

    // reports
    std::function<void()> openMonsterReport;

    // tower defence
    std::function<void()> openHealth, showDestroyedBuildings;
    std::function<bool()> isDefenceRunning = [] { return false; };
    std::function<bool()> showNewestZombie = [] { return false; };  // false: there is none

    // tutorial
    std::function<void()> openNewUserHelp;
    std::function<Node*()> makeStartScene;
    std::function<void(const std::string& step)> setGuideStep = [](const std::string&) {};
    std::function<void()> nextGuideStep = [] {};
    std::function<bool()> hasStepsLeft = [] { return false; };
    std::function<bool(const std::string& step)> startFortGuide = [](const std::string&) { return false; };
    std::function<std::optional<std::string>()> monsterGuideCartoon = [] {
        return std::optional<std::string>();
    };  // none: that guide doesn't run
    std::function<bool()> offersRenaming = [] { return false; };  // it is switched on, and was never used
    std::function<int()> renameStep = [] { return 0; };
    std::function<void(int)> setRenameStep = [](int) {};

    // world
    std::function<void()> openFavorites, openMiniMap, openMoveTo;
    std::function<void(bool zombies)> openWatchtower;
    std::function<Node*(int qid)> makeMarchRow;
    std::function<bool(Touch*)> mapTakesTouch = [](Touch*) { return false; };
    std::function<void(int point)> goToTile = [](int) {};  // from any scene
    std::function<void()> leaveWorld = [] {};

    // zombies
    std::function<Node*()> makeMusicZombie;
    std::function<void()> flyZombieWarning = [] {};
};

HudHooks& hudHooks();
