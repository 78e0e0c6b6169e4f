#pragma once
// The copy that grows in the clone lab: the player's own hero who is being revived.
#include "records/heroes/HeroState.h"

namespace clones {
const HeroInfo* growing();                     // null: the tank is empty
int getCountDownTime();                        // seconds
double partDone();                             // from 0 to 1
int secondsLeft(double start, double length);  // of something that began then; both in milliseconds
}
