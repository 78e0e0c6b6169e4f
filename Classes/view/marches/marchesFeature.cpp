// How this feature plugs in: its pushes, sections of the init reply, windows and scenes.
#include "controller/Features.h"
#include "controller/city/FunBuildController.h"
#include "controller/research/ScienceController.h"
#include "controller/world/WorldController.h"
#include "marches.h"
#include "records/city/buildingTypes.h"
#include "records/marches/notices.h"
#include "records/world/notices.h"
#include "scene/stages/StageScene.h"
#include "scene/world/mapKit.h"
#include "view/hud/UIComponent.h"
#include "view/quests/quests.h"
#include "view/research/research.h"
#include "view/stages/defence.h"
#include "view/store/store.h"

void registerMarchData();

static void onFirstKill(Ref* posted) {
    const StageScene* stages = StageScene::getInstance();
    // It would cover the fight, which goes on.
    const auto* params = dynamic_cast<Dictionary*>(posted);
    if (!params || isDefenceRunning() || (stages && stages->battle())) return;
    openFirstKill(params->getString("mId"), rewardsOf(params->getArray("killReward")));
}

static void onResearchWanted(Ref* posted) {
    const auto* science = dynamic_cast<Integer*>(posted);
    if (!science) return;
    const FunBuildInfo* institute = buildings().getFunbuildById(ScienceController::instituteId());
    if (institute && institute->state == buildingState::idle) return goToScience(science->getValue());
    if (!institute) goToBuildingOf(buildingTypes::kInstitute);
    toast(institute ? "121988" : "108866");
}

static void onFavoriteAdded(Ref*) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->setFavoriteIconVisible(true);
}

constexpr NoticeRow marchNews[] = {
    {notice::favoriteAdded, onFavoriteAdded},
    {notice::firstKill, onFirstKill},
    {notice::researchWanted, onResearchWanted},
    {notice::vipWanted, [](Ref*) { openVip(true); }},
};

static PopupBaseView* openSampleFirstKill() { return openFirstKill("9404", itemRewardsOf("200310;2|200300;2|200200;2")); }

static PopupBaseView* openSampleField() {
    const MarchInfo* march = ownMarchTo(kResourceTile);
    if (!march) return nullptr;
    WorldCityInfo field;
    field.setInfo(worldGrid::indexOf({512, 384}), world().getSelfServerId());
    field.type = kResourceTile;
    field.resource.type = Reward::kFood;
    field.resource.level = 1;
    return openFieldDetails(field, march->uuid, 28800, 2);
}

static PopupBaseView* openSampleOccupiers() {
    const MarchInfo* march = ownMarchTo(kRuinTile);
    return march ? openOccupiedTroops("", march->targetIndex) : nullptr;
}

static PopupBaseView* openSampleTroops() {
    const MarchInfo* march = ownMarchTo(kResourceTile);
    return march ? openMarchTroops(march->uuid) : nullptr;
}

constexpr const char *kInRuin = "server station ruin; wait 5", *kOnField = "server station field; wait 5";

constexpr WindowRow marchWindows[] = {
    {"FirstKillView", openSampleFirstKill},
    {"QJMissileAttackLayer", [] { return openMissileAttack(worldGrid::indexOf({512, 384}), world().getSelfServerId()); }, "", 22},
    {"QJMissileListLayer", openMissileList, "", 22},
    {"ResourceTileInfoPopUpView", openSampleField, kOnField},
    {"TroopBuildingDetailView", openSampleOccupiers, kInRuin},
    {"TroopInformationView", openSampleTroops, kOnField},
    {"WatchtowerView", openWatchtower, "server attack; server scout", 12, true},
};

void registerMarches() {
    registerMarchData();
    features::add(marchNews);
    features::add(marchWindows);
}
