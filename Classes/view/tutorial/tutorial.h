#pragma once
// What the rest of the game asks of the tutorial.
#include <string>

class PopupBaseView;

std::string guideStep();  // that runs; "": none
void setGuideStep(const std::string& step);
void clearGuideStep();
void nextGuideStep();
void startTutorial();  // after a login: where it was left
void startGuide(
    const std::string& step);  // the chain that begins there, once no other runs and it has what it awaits, unless it is pointless
void startNewLessons();        // that what he has gained brings
bool startFortGuide(const std::string& step);  // at once; false: it can't run now
PopupBaseView* openNewUserHelp();
bool isReportHeldBack();  // the HUD's way to the hunts waits for the running step
bool offersRenaming();    // he has his first name yet
// How far the HUD leads him to another: 1 it asks for it, 2 he agrees, 3 his profile is to point to the button, 4 it has, 5 he has done it.
int& renameStage();
bool takeRenamingHint();     // once: his profile is to point to the button, for the HUD or the help page
bool isGuideSite(int site);  // kept for one of its buildings
void reportLostTap(int reason);
int guideTrainCount();  // of the batch that it has trained
int guideTrainSeconds();
int buildingWantedByGuide();  // a type; 0: none
