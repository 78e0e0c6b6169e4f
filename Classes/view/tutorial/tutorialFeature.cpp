// How this feature plugs in: its scenes and windows, and what others ask of the tutorial.
#include "Ext/GUI/uiHooks.h"
#include "GuideController.h"
#include "GuideView.h"
#include "controller/Features.h"
#include "controller/city/cityHooks.h"
#include "controller/core/SceneController.h"
#include "guideTips.h"
#include "introScenes.h"
#include "records/core/gameHooks.h"
#include "records/data.h"
#include "scene/cropscene/buildingHooks.h"
#include "scene/cropscene/featureHooks.h"
#include "scene/cropscene/sceneHooks.h"
#include "stepViews.h"
#include "tutorialParts.h"
#include "view/hud/hudHooks.h"
#include "view/upgrade/upgradeHooks.h"

constexpr SceneRow tutorialScenes[] = {
    {15, makeComic, false, false, nullptr},
    {16, makeHelicopterScene, false, true, nullptr},
};
constexpr WindowRow tutorialWindows[] = {
    {"GuideTipView", [] { return openGuideTip(1); }},
    {"GuideTipView.science", [] { return openGuideTip(9); }},
};
constexpr LogoutRow tutorialLogout[] = {{5, GuideController::purgeData}};

void registerTutorial() {
    features::add(tutorialScenes);
    features::add(tutorialWindows);
    features::add(tutorialLogout);

    uiHooks().isInTutorial = [] { return guide().isInTutorial(); };
    uiHooks().isInNewGuide = GuideController::needGuide;
    uiHooks().needsTutorial = GuideController::needGuide;
    uiHooks().endGuide = [] {
        if (guide().view()) guide().view()->removeCover();
    };
    gameHooks().showLevelUpInTutorial = [](PopupBaseView* window) { guide().holdLevelUp(window); };
    featureHooks().startGuide = [] { guide().start(); };
    sceneHooks().clearGuideStep = [] { guide().setGuide(""); };
    sceneHooks().guideStep = [] { return guide().step(); };
    sceneHooks().isGuideSite = GuideController::isFakePosition;
    sceneHooks().reportLostTap = [](int reason) { guide().checkSpeStepForRecord(reason); };
    buildingHooks().guideTrainCount = GuideController::getTrainNum;
    buildingHooks().guideTrainSeconds = GuideController::getTrainTime;
    upgradeHooks().wantedType = [] { return guide().getWillBuildItemId(); };
    cityHooks().buildingUpdated = [](int id) { guide().buildingUpdate(id); };
    cityHooks().startGuide = [](const std::string& step) { guide().willGuide(step); };
    hudHooks().makeStartScene = makeScan;
    hudHooks().setGuideStep = [](const std::string& step) { guide().wantGuide(step); };
    hudHooks().nextGuideStep = [] { guide().next(); };
    hudHooks().hasStepsLeft = GuideController::needGuide;
    hudHooks().startFortGuide = [](const std::string& step) { return guide().startFortGuide(step); };
    hudHooks().monsterGuideCartoon = [] {
        return guide().of("filed") == "1" ? std::optional(guide().of("cartoon")) : std::optional<std::string>();
    };
    hudHooks().offersRenaming = [] { return GuideController::mayGuide() && data().playerInfo->chNameCount == 0; };
    hudHooks().renameStep = [] { return guide().renameStage; };
    hudHooks().setRenameStep = [](int stage) { guide().renameStage = stage; };
    addTipHooks();
    addHelpHooks();
}
