#pragma once
// The numbered sites of the city, and what is drawn in front of what.
#include "engine/fwd.h"
#include "records/city/buildingTypes.h"

namespace citySites {
bool isOpen(int site);    // its land is the player's
int zoneState(int site);  // while the city is opened by zones: 2 won, 1 not yet; else 0
}

bool isBuildingTouched(Node* area, Touch* touch);  // on its ground, or on a box in that node for what rises above

// Of everything that stands in the shared node of buildings: lower on the map is in front. `z` is that of its site, `centreY` the height
// of its middle above the site's corner, `n` counts its pieces from the back.
constexpr int cityDepth(int z, int centreY, int n = 0) { return (z - centreY) * 1000 + n; }
constexpr int depthOfWalker(float y) { return cityDepth(3798 - int(y), 0); }  // in the main city
constexpr int kGroundDepth = 0, kCropsDepth = 10;                             // what lies flat is behind all that stands
