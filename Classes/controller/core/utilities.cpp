// Gives the layouts their texts, and the helpers their way to the tracker.
#include "Ext/utils/textUtils.h"
#include "Ext/utils/utilHooks.h"
#include "controller/platform/GATrackingController.h"
#include "engine/layout/layout.h"

void registerUtilities() {
    layoutSettings().text = [](const std::string& key) { return lang(key); };

    utilHooks().countChange = [](const std::string& category, const std::string& action, int value) {
        CCCommonUtils::addGAEvent(category, action, value, "10001");
    };
}
