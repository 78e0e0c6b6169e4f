#pragma once
// What buildings and land cost: wood, food, iron and stone, as the record of a building has them.

class FunBuildInfo;

bool canPay(const FunBuildInfo& costs, int gold);  // which buys what is short; else the player is told why not
void deduct(const FunBuildInfo& costs);
