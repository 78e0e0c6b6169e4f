// Gives the toolkit and the controllers the services of the device: sounds, and the notices that the player tapped.
#include "SoundController.h"
#include "commands/PushCommands.h"
#include "Ext/GUI/uiHooks.h"
#include "engine/ui/control_button.h"
#include "records/gameHooks.h"

void registerPlatform() {
    auto play = [](const std::string& name) { SoundController::sharedSound()->playEffects(name); };
    ControlButton::playSound = play;
    uiHooks().playSound = play;
    gameHooks().recordPush = [](const std::string& payload) { (new PushRecordCommand("", payload))->sendAndRelease(); };
}
