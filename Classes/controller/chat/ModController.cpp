#include "ModController.h"

static std::unique_ptr<ModController> s_moderator;

ModController* ModController::getInstance() {
    if (!s_moderator) s_moderator = std::make_unique<ModController>();
    return s_moderator.get();
}
void ModController::purgeData() { s_moderator = nullptr; }
