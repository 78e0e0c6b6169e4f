#pragma once
// What the wall still holds. A fire takes points by the hour until it ends, and they don't come back by themselves. Moments are
// milliseconds of the world's clock.

int cityDefence(double now);  // never below 0
int cityDefenceMax();
bool isCityBurning(double now);
double fasterFire();      // per cent, in the range of another alliance's main building
double nextFreeRepair();  // allowed after this moment
