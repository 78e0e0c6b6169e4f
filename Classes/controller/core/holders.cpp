#include "controller/platform/DeeplinkController.h"
#include "controller/chat/ModController.h"
#include "records/GlobalData.h"

static std::unique_ptr<ModController> s_moderator;

ModController* ModController::getInstance() {
    if (!s_moderator) s_moderator = std::make_unique<ModController>();
    return s_moderator.get();
}
void ModController::purgeData() { s_moderator = nullptr; }

void DeeplinkController::postDeeplink(const std::string& link) {
    if (!link.empty()) GlobalData::shared()->deeplinkParams = link;
}
