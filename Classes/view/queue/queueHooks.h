#pragma once
// What builders, speed-ups and the buildings' own windows ask of features beside them. An empty function: there is no such feature, and
// what would lead to it isn't shown. Sorted by group and name.
#include "engine/fwd.h"
#include <functional>

struct QueueHooks {
    // alliance
    std::function<void()> offerAlliance;  // to a player who is in none
};

QueueHooks& queueHooks();
