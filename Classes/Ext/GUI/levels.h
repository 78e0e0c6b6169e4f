#pragma once
// The levels of the scene container, where windows, hints and tips hang.
#include "engine/fwd.h"

constexpr int kPanelLevel = 2, kHudLevel = 3, kDialogLevel = 4, kHintLevel = 5, kCoverLevel = 8, kTipLevel = 9;

Node* levelNode(int level);
