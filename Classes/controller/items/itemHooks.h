#pragma once
// The windows and animations that an item's use or making ends in.
#include "engine/base/values.h"
#include <functional>

struct ItemHooks {
    // `reply` has the "reward" list in its "itemEffectObj"; the window applies it.
    std::function<void(const Dictionary& reply, bool closeNotice)> openChest = [](const Dictionary&, bool) {};
    std::function<void(int itemId, bool isMaterial)> flyMadeItem = [](int, bool) {};
};
ItemHooks& itemHooks();

void showChest(const Dictionary& effects);  // of anything with a "reward" list: a quest, a stage, a card
