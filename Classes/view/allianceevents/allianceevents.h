#pragma once
// The windows of events that an alliance plays as one. Each answers the window, or null.
#include <string>

class ActivityEventObj;
class Node;
class PopupBaseView;

PopupBaseView* openSiege();
PopupBaseView* openSiegeRewards();
PopupBaseView* openWorldBoss(ActivityEventObj& event);
PopupBaseView* openJesterHunt(ActivityEventObj& event);  // fools' day
void goToPrey(Node* button);                             // the nearest boss, jester or present; a spinner stands on the button
PopupBaseView* openGroupPurchase();                      // without an alliance: a word about it
int sharesInPurchase(const std::string& uid);            // of a member; 0 while no group purchase runs
PopupBaseView* openLaunchCentre();
void toggleLaunchCentreSign(Node* holder);  // with its name and the way there, for the map of all States
