// How this feature plugs in: its windows, and the buildings that lead to them.
#include "cityviews.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "controller/Features.h"
#include "controller/city/cityNotices.h"
#include "controller/city/cityShorthands.h"
#include "records/data.h"
#include "scene/cropscene/buildingHooks.h"

constexpr WindowRow cityViewWindows[] = {
    {"FortUpReward", [] { return openLevelNews(8); }},
    {"SacrificePopUpView", openWishingWell},
};

void registerCityViews() {
    features::add(cityViewWindows);
    buildingHooks().openPrayer = [](int) { openWishingWell(); };

    struct Ear : Ref {};
    static auto* ear = new Ear;  // until the process ends
    CCSafeNotificationCenter& notices = *CCSafeNotificationCenter::getInstance();
    notices.add(ear, [](Ref*) { levelReached(buildings().getMainCityLv()); }, cityNotices::kMainUpgraded);
    notices.add(ear, [](Ref*) { tellLevelNews(); }, "msgSceneChangeFinish");
}
