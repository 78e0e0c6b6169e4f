// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/Features.h"
#include "controller/marches/WorldController.h"
#include "reinforcing.h"

constexpr WindowRow allianceWarWindows[] = {{"YuanJunTipView", [] { return openReinforceTip(world().getSelfCityIndex()); }}};

void registerAllianceWar() {
    features::add(allianceWarWindows);
    struct Ear : Ref {};
    static auto* ear = new Ear;  // until the process ends
    CCSafeNotificationCenter::getInstance()->add(
        ear, [](Ref* tile) { openReinforceTip(static_cast<Integer*>(tile)->getValue()); }, worldNotices::kOpenReinforce);
}
