#pragma once
// Features that show themselves in the city, and what the city asks of them. Each has a harmless default, or is empty: then nothing of it
// is shown. Sorted by group and name.
#include "engine/base/values.h"
#include "engine/fwd.h"
#include <functional>

class FunBuild;

struct FeatureHooks {
    using Maker = std::function<Node*()>;

    // alliance
    std::function<Node*(const std::string& icon)> allianceFlag;
    std::function<void(Dictionary& alliance)> openAlliance;

    // clones and the lord
    std::function<bool()> isLordAway = [] { return false; };  // captured, or worse

    // events
    std::function<void()> showFoolCrash = [] {};  // the city in ruins, as a joke

    // tutorial
    std::function<void()> startGuide = [] {};
};

FeatureHooks& featureHooks();
