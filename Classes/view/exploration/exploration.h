#pragma once
// The helicopter's missions, the prison, the clone lab, lonely places on the map, and zombies in the city.
#include <string>

class MailInfo;
class Node;
class PopupBaseView;
class Touch;

PopupBaseView* openMissions();
Node* missionGuideNode(PopupBaseView* window, const std::string& name);  // what the tutorial points to in it, or null
PopupBaseView* openHeroRescue();                                         // of single heroes; it asks who waits
void askToBringBack();                                                   // the helicopter, at once, for gold

PopupBaseView* openPrison(int building);
PopupBaseView* openClone(int building);
void addDiscoveryPopups();
PopupBaseView* openSampleDiscovery(bool isBig);
PopupBaseView* makeExpeditionReport(MailInfo& mail);

Node* makeCityZombies();
bool tapCityZombie(Touch* touch);  // true: one was hit
Node* guideToZombie();             // the tutorial's hand points to him; null: there is none

Node* makeMusicZombie();  // the HUD's way to the city's defence
bool showMusicZombie();   // the one that waits for supplies, in the city

PopupBaseView* openHordeResult();  // of the last horde that came for the city
void warnOfHorde();                // a banner for its last ten seconds
void endHordeFight();              // the map has shown it

Node* makeHeroTimer(int buildingType);  // over the prison or the clone lab; null: another building
