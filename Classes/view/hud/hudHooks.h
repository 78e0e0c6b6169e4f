#pragma once
// What the HUD asks of the features that it leads to. A button or icon whose hook is empty is not there. Sorted by group and name.
#include "Ext/hook.h"
#include "engine/base/geometry.h"
#include "engine/fwd.h"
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
    Hook<void()> openSettings{"openSettings"};

    // alliance
    Hook<void()> openAlliance{"openAlliance"};

    // city views
    Hook<Node*()> makeOverview{"makeOverview"};

    // equipment
    Hook<void()> openMaterials{"openMaterials"};
    Hook<void(int forge)> openEquipmentSets{"openEquipmentSets"};
    Hook<int()> lastForge{"lastForge"};

    // events and payments
    std::map<int, HudIcon> icons;  // by type
    Hook<Node*()> makeClockIcon{"makeClockIcon"};
    Hook<void()> openHalloween{"openHalloween"};
    Hook<void()> openOffers{"openOffers"};
    Hook<std::optional<HudEvent>(int type)> event{"event"};                                 // the first of that type
    Hook<void(int kind, int seconds, const HudEvent&)> showScoreNotice{"showScoreNotice"};  // 1: it begins, 2: it ends
    Hook<void(const std::string& id)> scoreEventEnded{"scoreEventEnded"};                   // marks it as handled
    Hook<bool()> isMergeEventOn{"isMergeEventOn"};
    Hook<void(Dictionary* push)> leaveCrossServer{"leaveCrossServer"};  // null: the one that waits

    // heroes and the lord
    Hook<void()> openHeroes{"openHeroes"};
    Hook<void()> openProfile{"openProfile"};
    Hook<void()> openSkills{"openSkills"};
    Hook<bool()> canImproveHero{"canImproveHero"};
    Hook<std::optional<std::pair<int, int>>()> lordExperience{"lordExperience"};  // has, needs

    // reports
    Hook<void()> openMonsterReport{"openMonsterReport"};

    // tower defence
    Hook<void()> openHealth{"openHealth"};
    Hook<void()> showDestroyedBuildings{"showDestroyedBuildings"};
    Hook<bool()> isDefenceRunning{"isDefenceRunning"};
    Hook<bool()> showNewestZombie{"showNewestZombie"};  // false: there is none

    // tutorial
    Hook<void()> openNewUserHelp{"openNewUserHelp"};
    Hook<Node*()> makeStartScene{"makeStartScene"};
    Hook<bool()> hasStepsLeft{"hasStepsLeft"};
    Hook<bool(const std::string& step)> startFortGuide{"startFortGuide"};
    Hook<std::optional<std::string>()> monsterGuideCartoon{"monsterGuideCartoon"};  // none: that guide doesn't run
    Hook<bool()> offersRenaming{"offersRenaming"};                                  // it is switched on, and was never used
    Hook<int()> renameStep{"renameStep"};
    Hook<void(int)> setRenameStep{"setRenameStep"};

    // world
    Hook<void()> openFavorites{"openFavorites"};
    Hook<void()> openMiniMap{"openMiniMap"};
    Hook<void()> openMoveTo{"openMoveTo"};
    Hook<void(bool zombies)> openWatchtower{"openWatchtower"};
    Hook<Node*(int qid)> makeMarchRow{"makeMarchRow"};
    Hook<bool(Touch*)> mapTakesTouch{"mapTakesTouch"};
    Hook<void(int point)> goToTile{"goToTile"};  // from any scene
    Hook<void()> leaveWorld{"leaveWorld"};

    // zombies
    Hook<Node*()> makeMusicZombie{"makeMusicZombie"};
    Hook<void()> flyZombieWarning{"flyZombieWarning"};
};

HudHooks& hudHooks();
