#pragma once
// The event icons at the HUD's right edge. A feature adds its type where it registers.
#include "engine/fwd.h"
#include <functional>
#include <map>

struct HudIcon {
    std::function<Node*()> make;
    std::function<void()> tap;
    std::function<bool()> isOn = [] { return true; };
    std::function<bool()> isListed = [] { return true; };  // at first; later `updateData` tells
    std::function<bool()> bounces = [] { return false; };
    float height = 120;
};
std::map<int, HudIcon>& hudIcons();  // by type
