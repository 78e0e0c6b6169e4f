#include "GuideKaAppearView.h"
#include "Ext/CCSafeNotificationCenter.h"

bool GuideKaAppearView::init() {
    if (!load("GuideKaAppearView")) return false;
    play("Start", [] { postNotification("msg_guide_remove_kaAppearView"); });
    return true;
}
