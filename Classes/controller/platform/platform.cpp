// Gives the toolkit the device's sounds.
#include "SoundController.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/ui/control_button.h"

void registerPlatform() {
    auto play = [](const std::string& name) { SoundController::sharedSound()->playEffects(name); };
    ControlButton::playSound = play;
    uiHooks().playSound = play;
}
