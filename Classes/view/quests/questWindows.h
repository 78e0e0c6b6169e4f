#pragma once
// The quests' own windows, for this folder and its list of windows.
#include "records/core/Reward.h"

class PopupBaseView;

PopupBaseView* openQuestGroups();     // with the switch "new_mission_switch"
PopupBaseView* openShortQuestList();  // without it
PopupBaseView* openFinishedQuest(const char* id);
PopupBaseView* openChapterReward(const Rewards& rewards);  // a tap leads on to the next chapter
PopupBaseView *openDailyBox(), *openDailyTask();           // the first ones of the day
