#pragma once
// What the upgrade windows and their rows ask of other features; whoever owns the thing fills it in at start. Where an opener is empty,
// nothing leads there: the row has no button, the picture takes no tap. Sorted by group and name.
#include <functional>
#include <string>

struct UpgradeHooks {
    // tutorial
    std::function<int()> wantedType = [] { return 0; };  // of the building that the tutorial wants built
};

UpgradeHooks& upgradeHooks();
