#include "controller/chat/ModController.h"
#include "controller/platform/DeeplinkController.h"
#include "records/GlobalData.h"

static std::unique_ptr<ModController> s_moderator;

ModController* ModController::getInstance() {
    if (!s_moderator) s_moderator = std::make_unique<ModController>();
    return s_moderator.get();
}
void ModController::purgeData() { s_moderator = nullptr; }

// An invitation names its sender; the HUD tells the server.
void DeeplinkController::postDeeplink(const std::string& link) {
    constexpr std::string_view kInvitation = "nimb://deeplink/new/";
    if (link.empty()) return;
    GlobalData::shared()->deeplinkParams = link;
    const std::string uid = link.starts_with(kInvitation) ? link.substr(kInvitation.size()) : "";
    if (!uid.empty() && uid.find_first_not_of("0123456789") == std::string::npos) GlobalData::shared()->newInvite = uid;
}
