#pragma once
// Whether the tutorial or the Java part has the screen. Asked everywhere, and so apart from the hooks that answer it.

bool isChatShowing();  // it covers the game
bool isInNewGuide();
bool isInTutorial();
bool needsTutorial();  // a new player, who first reads the comic
