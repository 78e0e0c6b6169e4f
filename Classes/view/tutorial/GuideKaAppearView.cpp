/*
 * Loads the layout, plays "Start", and posts notice::kaGone from that animation's callback.
 */
#include "GuideKaAppearView.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "records/battle/notices.h"

bool GuideKaAppearView::init() {
    if (!load("GuideKaAppearView")) return false;
    play("Start", [] { postNotification(notice::kaGone); });
    return true;
}
