#pragma once
// The windows of the city's defence.
#include <functional>

class PopupBaseView;

PopupBaseView* openDefenceStart();
void goToDefence();  // from any scene: the window above opens in the city, or the battle that runs there is shown
PopupBaseView* openDefencePrize();
void showDefencePrize();                                    // the same, but behind a lesson and what is open
PopupBaseView* openDefenceTip(std::function<void()> then);  // before a new player's first battle
PopupBaseView* openAlarmTip(std::function<void()> then);    // what the alarm's light means
PopupBaseView* openCityHealth();

bool isDefenceRunning();
void pauseDefence(bool paused);  // by a window that one reads at leisure, as it comes and as it goes
bool showNewestZombie();         // false: there is none
