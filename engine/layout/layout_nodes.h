#pragma once
// From the lines of a layout to nodes in their places.
#include "engine/layout/timeline.h"

class Label;

// One node an item, in the same order; the first is the root, and holds the others. Fills in what `moving` asks for, by item.
std::vector<CCSafeObject<Node>> makeLayoutNodes(const LayoutFile& file, std::map<int, AnimationManager::Member>& moving);

// Font, box and words as a text's line says; for label classes that a game adds.
void fillLabel(Label& label, const LayoutItem& item, Size size);
