#pragma once
// The social network's account that belongs to the player's game.
#include "engine/fwd.h"
#include <functional>

// Asks him to sign in there. An account is linked by that; once there is one, he must sign in with the same, or is told that it is
// another. `linked` runs when the right one is signed in, while the window lives.
void linkOutsideAccount(Node* window, std::function<void()> linked);
void refuseOtherAccount();  // tells him, and signs it out
