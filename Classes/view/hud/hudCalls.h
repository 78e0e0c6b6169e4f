#pragma once
// What others ask of the HUD, without knowing its parts. While there is none, nothing happens.
#include "engine/fwd.h"

void hideLoginPrompt();
Node* hudReturnButton();  // for the tutorial to point to
void moveHud(bool in);    // its bars slide in or out
