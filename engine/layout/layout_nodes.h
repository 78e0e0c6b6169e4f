#pragma once
// From the lines of a layout to nodes in their places.
#include "engine/layout/timeline.h"

// One node an item, in the same order; the first is the root, and holds the others. Fills in what `moving` asks for, by item.
std::vector<CCSafeObject<Node>> makeLayoutNodes(const LayoutFile& file, std::map<int, AnimationManager::Member>& moving);
