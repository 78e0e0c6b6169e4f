#include "DeeplinkController.h"
#include "records/GlobalData.h"

// An invitation names its sender; the HUD tells the server.
void DeeplinkController::postDeeplink(const std::string& link) {
    constexpr std::string_view kInvitation = "nimb://deeplink/new/";
    if (link.empty()) return;
    GlobalData::shared()->deeplinkParams = link;
    const std::string uid = link.starts_with(kInvitation) ? link.substr(kInvitation.size()) : "";
    if (!uid.empty() && uid.find_first_not_of("0123456789") == std::string::npos) GlobalData::shared()->newInvite = uid;
}
