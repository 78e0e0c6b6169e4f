#pragma once
// Whether the tutorial or the Java part has the screen. Asked everywhere, and so apart from the hooks that answer it.
#include <string>

bool isChatShowing();  // it covers the game
bool isInNewGuide();
bool isInTutorial();
bool needsTutorial();  // a new player, who first reads the comic

void tellGuide(const std::string& what);  // was done or is over, as "BC_403000_up": the tutorial's step may wait for it
