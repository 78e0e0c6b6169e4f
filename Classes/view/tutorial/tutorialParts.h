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
bool isPointless(const std::string& lesson);         // it teaches to build what stands already, or to join whom he has joined

void addTipHooks();
void addHelpHooks();
