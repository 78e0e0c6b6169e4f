#pragma once
// The ways into quests, and out of them: to the place where one can be fulfilled.
#include <functional>
#include <string>

class DozizedoScene;
class Node;
class PopupBaseView;
class QuestInfo;
struct DailyActiveItemInfo;

void openQuests();  // the window of all, as the player's server has it
PopupBaseView* openChapter();
PopupBaseView* openChapterPicture();                                   // of the present one
Node* questGuideNode(PopupBaseView* window, const std::string& name);  // what the tutorial points to in any of them; null: nothing
void openDailyTasks();                                                 // in the alliance's rewards; others are led to one
Node* makeDailyActivity();                                             // the page of the day's tasks, for the alliance's rewards
void playPhoneCall(std::function<void()> then);                        // over everything; three lines of a story

bool leadsOutside(const QuestInfo& quest);  // to a page of the store, a network, or the gold store

// --- the ways to where a thing can be done. They close windows and change the scene where that is needed.
void leadInCity(std::function<void(DozizedoScene& city)> lead);  // as soon as its camera is free
void showBuilding(int idOrSite);                                 // in the city or on the island; its ring opens
void goToBuildingOf(int type);                                   // the highest one, or ground where it could stand
bool goToQuestTarget(const QuestInfo* quest);                    // false: there is nowhere to go to
void goToDailyTask(const DailyActiveItemInfo& task);
bool goToNextBuilding();  // for an idle builder; false: no quest wants a building
void goToFreeSite(int buildingType);
std::string wayToRoom(int buildingType);  // what helps who finds no free site for one
