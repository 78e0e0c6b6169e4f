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
// The nearest boss, jester or present; `event` says which, where several run. A spinner stands on the button.
void goToPrey(Node* button, const std::string& event = "");
PopupBaseView* openGroupPurchase();            // without an alliance: a word about it
int sharesInPurchase(const std::string& uid);  // of a member; 0 while no group purchase runs
PopupBaseView* openLaunchCentre();
void toggleLaunchCentreSign(Node* holder);  // with its name and the way there, for the map of all States
