#pragma once
// The windows and animations that an item's use or making ends in.
#include "Ext/hook.h"
#include "engine/base/values.h"

struct ItemHooks {
    // `reply` has the "reward" list in its "itemEffectObj"; the window applies it.
    Hook<void(const Dictionary& reply, bool closeNotice)> openChest{"openChest"};
    Hook<void(int itemId, bool isMaterial)> flyMadeItem{"flyMadeItem"};
};
ItemHooks& itemHooks();

void showChest(const Dictionary& effects);  // of anything with a "reward" list: a quest, a stage, a card
