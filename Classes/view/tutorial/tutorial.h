#pragma once
// What the rest of the game asks of the tutorial.
#include <string>

std::string guideStep();  // that runs; "": none
void setGuideStep(const std::string& step);
void clearGuideStep();
void nextGuideStep();
void startTutorial();        // after a login: where it was left
bool isGuideSite(int site);  // kept for one of its buildings
void reportLostTap(int reason);
int guideTrainCount();  // of the batch that it has trained
int guideTrainSeconds();
int buildingWantedByGuide();  // a type; 0: none
