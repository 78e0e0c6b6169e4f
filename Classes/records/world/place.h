#pragma once
// A place as messages and windows name it. Where they tell no State, the player's own is meant.
#include "worldGrid.h"

class Dictionary;

worldGrid::Place placeAt(int index, int server = -1);
worldGrid::Place placeOfAlliance(int index);                            // what it owns stands in its State, which a guest has left
worldGrid::Place placeOfNews(const Dictionary& push, const char* key);  // without a State it is about the map that is shown
bool liesAbroad(const worldGrid::Place& place);
std::string placeText(const worldGrid::Place& place);  // "X:1075 Y:584"; abroad "K:2 X:1075 Y:584"
std::string throneName(int kingdom);                   // "Capitol", or "Launch centre"
