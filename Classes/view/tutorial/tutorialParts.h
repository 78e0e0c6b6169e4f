#pragma once
// What the tutorial's sources share.
#include "engine/fwd.h"
#include <string>

class TDDozizedoScene;

Node* findGuideTarget(const std::string& key);  // what a step's key means now; null: it isn't on screen yet
bool isKnownCartoon(std::string_view name);
bool isPartOf(const Node* node, const Node* whole);  // at any depth
TDDozizedoScene* towerBattle();                      // of the last line; null: there is none
void tellMapOfLesson();                              // it keeps tiles of its own while a lesson wants them
bool hasWhatItAwaits(const std::string& lesson);     // before, it can't be done
bool isPointless(const std::string& lesson);         // he has done what it teaches, or lacks what it is about
bool hasMarchLeft();
void prepareLesson(const std::string& lesson);
std::vector<std::string> lessonsSoFar();  // that buildings, the chapter and its tasks, and what the city has gained, have brought

void addTipHooks();
