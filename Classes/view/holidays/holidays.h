#pragma once
// The holidays' windows. Each answers the window, or null.

class ActivityEventObj;
class PopupBaseView;

PopupBaseView* openHolidayStory(ActivityEventObj& event);  // and the way to what the event's record names under "opens"
PopupBaseView* openFootball(ActivityEventObj& event);
PopupBaseView* openJesterExchange();
PopupBaseView* openSnowballs();
PopupBaseView* openHalloween(ActivityEventObj& event);
PopupBaseView* openGiveSweets();  // the march stands at the gate
void askForSweetsAgain();         // unless it is open
