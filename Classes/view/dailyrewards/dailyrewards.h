#pragma once
// What a player gets for being there: the windows of signing in, time online, supplies, the second day and the welcome draw. At the start
// of play openDailyRewards shows what waits, one after the other.
#include "engine/fwd.h"

class PopupBaseView;

PopupBaseView* openSignIn();
PopupBaseView* openSecondDay();
PopupBaseView* openSupplies();  // null: none are on their way
PopupBaseView* openTimeOnline();
PopupBaseView* openPushRewards();  // null: none wait
PopupBaseView* openWelcomeDraw();
bool isWelcomeDrawOpen();  // meanwhile the HUD keeps quiet about what it wins
PopupBaseView* openSevenDays();
PopupBaseView* openSevenDayPrize();                                   // the last one of its ring
PopupBaseView *makeSignIn(), *makeWelcomeDraw(), *makePushRewards();  // not opened yet
void openDailyRewards();                                              // at the start of play: what waits today, one after the other

Node* makeClock();
