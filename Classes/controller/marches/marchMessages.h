#pragma once
// What the player is told when a march of his arrives or comes home.
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/platform/SoundController.h"

inline void showMarchMessage(const char* titleKey, const char* textKey, const std::string& name) {
    CCCommonUtils::flyHint("march_icon.png", lang(titleKey), lang(textKey, name));
}
inline void playMarchSound() { sounds().playEffects("world_march"); }
