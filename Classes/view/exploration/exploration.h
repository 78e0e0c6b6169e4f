#pragma once
// The helicopter's missions, the prison, the clone lab, lonely places on the map, and zombies in the city.
class MailInfo;
class Node;
class PopupBaseView;
class Touch;

PopupBaseView* openMissions();
PopupBaseView* openHeroRescue();  // of single heroes; it asks who waits
void askToBringBack();            // the helicopter, at once, for gold

PopupBaseView* openPrison(int building);
PopupBaseView* openClone(int building);
void addDiscoveryPopups();
PopupBaseView* openSampleDiscovery(bool isBig);
PopupBaseView* makeExpeditionReport(MailInfo& mail);

Node* makeCityZombies();
bool tapCityZombie(Touch* touch);  // true: one was hit
Node* guideToZombie();             // the tutorial's hand points to him; null: there is none

Node* makeHeroTimer(int buildingType);  // over the prison or the clone lab; null: another building
