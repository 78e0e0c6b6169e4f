// How this feature plugs in: its windows, and the buildings that lead to them.
#include "cityviews.h"
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/cityviews/AvatarController.h"
#include "controller/items/itemEffects.h"
#include "records/city/notices.h"
#include "records/data.h"

constexpr InitRow cityViewInit[] = {
    {7, "skin_array", [](Ref*, Dictionary* init) { looks().initWardrobeData(*init); }},
};
constexpr NoticeRow cityViewNotices[] = {
    {notice::headquartersUpgraded, [](Ref*) { levelReached(buildings().getMainCityLv()); }},
};
constexpr LogoutRow cityViewLogout[] = {{50, AvatarController::purgeData}};
constexpr UseEffectRow skinEffects[] = {
    {"skin_array", [](const ToolInfo&, const Dictionary& effects) { looks().initWardrobeData(effects); }},
};

constexpr WindowRow cityViewWindows[] = {
    {"AvatarView", openSkins},
    {"FortUpReward", [] { return openLevelNews(8); }},
    {"SacrificePopUpView", openWishingWell},
    {"SkinListView", openSkinList},
};

void registerCityViews() {
    features::add(cityViewInit);
    features::add(cityViewNotices);
    features::add(cityViewLogout);
    features::add(cityViewWindows);
    addUseEffects(skinEffects);
}
