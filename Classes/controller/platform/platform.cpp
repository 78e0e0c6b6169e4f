// Gives the toolkit the device's sounds.
#include "SoundController.h"
#include "engine/ui/control_button.h"

void registerPlatform() {
    ControlButton::playSound = [](const std::string& name) { sounds().playEffects(name); };
}
