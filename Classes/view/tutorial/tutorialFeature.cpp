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
#include "stepViews.h"
#include "tutorial.h"
#include "tutorialParts.h"

constexpr SceneRow tutorialScenes[] = {
    {kComicScene, makeComic, false, false, nullptr},
    {kHelicopterScene, makeHelicopterScene, false, true, nullptr},
};
constexpr WindowRow tutorialWindows[] = {
    {"GuideTipView", [] { return openGuideTip(1); }},
    {"GuideTipView.science", [] { return openGuideTip(9); }},
};
constexpr LogoutRow tutorialLogout[] = {{5, GuideController::purgeData}};

// Other features reach the tutorial through these hooks, so they needn't include its classes. The
// lambdas ask for guide() at each call instead of keeping the controller, which matters because
// logout runs purgeData.
void registerTutorial() {
    features::add(tutorialScenes);
    features::add(tutorialWindows);
    features::add(tutorialLogout);

    uiHooks().isInTutorial = [] { return guide().isInTutorial(); };
    uiHooks().isInNewGuide = GuideController::needGuide;
    uiHooks().needsTutorial = GuideController::needGuide;
    gameHooks().showLevelUpInTutorial = [](PopupBaseView* window) { guide().holdLevelUp(window); };
    cityHooks().buildingUpdated = [](int id) { guide().buildingUpdate(id); };
    cityHooks().startGuide = startGuide;
    addTipHooks();
}

// --- what others ask

std::string guideStep() { return guide().step(); }
void setGuideStep(const std::string& step) { guide().wantGuide(step); }
void clearGuideStep() { guide().setGuide(""); }
void nextGuideStep() { guide().next(); }
void startTutorial() { guide().start(); }
void startGuide(const std::string& step) { guide().willGuide(step); }
void startNewLessons() { guide().orderNewLessons(); }
bool startFortGuide(const std::string& step) { return guide().startFortGuide(step); }
// A step whose `cartoon` is mailMonster_List_Change doesn't hold the way back even when `filed` is
// 1.
bool isReportHeldBack() { return guide().of("filed") == "1" && guide().of("cartoon") != "mailMonster_List_Change"; }
bool offersRenaming() { return data().newbieMailOptimize && player().chNameCount == 0; }
// A reference, so callers move the stage on by writing to it.
int& renameStage() { return guide().renaming.stage; }
// Takes both sources in one call. At stage 3 the stage goes to 4, so the HUD's hint can't come
// twice. The exchange stands left of the `||` on purpose: with byHud first, a true value would
// skip it, isByHelp would stay set, and the next call would give the hint again.
bool takeRenamingHint() {
    constexpr int kShowsTheWay = 3;
    const bool byHud = renameStage() == kShowsTheWay;
    if (byHud) ++renameStage();
    return std::exchange(guide().renaming.isByHelp, false) || byHud;
}
bool isGuideSite(int site) { return GuideController::isFakePosition(site); }
void reportLostTap(int reason) { guide().checkSpeStepForRecord(reason); }
int guideTrainCount() { return GuideController::getTrainNum(); }
int guideTrainSeconds() { return GuideController::getTrainTime(); }
int buildingWantedByGuide() { return guide().getWillBuildItemId(); }
