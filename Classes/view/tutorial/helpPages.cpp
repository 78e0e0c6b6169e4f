// What a new player could do next, as the HUD's question mark lists it, and the way there.
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "HelpViews.h"
#include "commands/alliance/AllianceCommands.h"
#include "commands/world/PlaceCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/queue/QueueController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/random.h"
#include "records/data.h"
#include "records/world/worldState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "tutorial.h"
#include "tutorialParts.h"
#include "view/alliance/alliance.h"
#include "view/kit/kit.h"
#include "view/lord/lord.h"
#include "view/quests/quests.h"
#include "view/upgrade/UpgradeNeeds.h"
#include "view/world/world.h"

namespace {
enum Item { kBuild = 1000, kGather, kTrain, kResearch, kHordes, kAlliance, kRename, kMoveCity };

DozizedoScene* cityNow() { return sceneSwitch().currentSceneId == kCityScene ? DozizedoScene::shown() : nullptr; }

std::vector<int> idleBarracks() {
    std::vector<int> types;
    for (int type :
         {buildingTypes::kInfantryBarracks, buildingTypes::kVehicleFactory, buildingTypes::kGunneryRange, buildingTypes::kZombiePens})
        if (queues().checkIsExistAndCanMake(type) && buildings().isNormalStateBuildByType(type)) types.push_back(type);
    return types;
}
bool hasLeader() { return player().isInAlliance() && ownAlliance().rank < kLeaderRank; }
int leaderTile() { return hasLeader() ? ownAlliance().leaderWorldPoint : -1; }

bool canDo(int item) {
    constexpr int kBuilders = 0, kStudies = 6;
    switch (item) {
        case kBuild: return queues().canMakeItemByType(kBuilders, 1) != QUEUE_NONE;
        case kGather:
        case kHordes: return hasMarchLeft();
        case kTrain: return !idleBarracks().empty();
        case kResearch:
            if (!buildings().getMaxLvBuildByType(buildingTypes::kInstitute)) return lockOf(buildingTypes::kInstitute).empty();
            return queues().canMakeItemByType(kStudies, 1) != QUEUE_NONE && buildings().isNormalStateBuildByType(buildingTypes::kInstitute);
        case kAlliance: return !player().isInAlliance();
        case kRename: return player().chNameCount == 0;
        case kMoveCity: return hasNeverMoved() && leaderTile() >= 0;
        default: return true;
    }
}

// With all ground taken, what a district that is being won will bring.
int comingBuilding() {  // 0: none
    int last = 0;
    for (auto& [id, block] : buildings().zoneBlocks)
        if (buildings().isCityZoneListUnlocking(id) && cityNow()->part<CitySpecials>().find(id)) last = id;
    return last;
}
void goBuild() {
    constexpr int kUsual = 2;
    if (!cityNow()) return;
    const int site = cityNow()->findCanBuildTile(kUsual, "");
    closeAllWindows();
    if (site >= 0) cityNow()->onMoveToBuildAndPlay(site, false, false, false);
    else if (const int coming = comingBuilding()) cityNow()->part<CitySpecials>().onMoveToSpeBuildAndPlay(coming, true);
}

void goToMap(bool WorldLesson::* wish) {
    worldLesson().*wish = true;
    showOwnState();
    tellGuide("UI_world_go");
}
void goTrain() {
    const std::vector<int> types = idleBarracks();
    if (types.empty()) return;
    goToBuildingOf(guide().isInTutorial() && !isInNewGuide() ? buildingTypes::kGunneryRange : types[randomInt(0, int(types.size()) - 1)]);
}
void goResearch() {
    if (const std::string lock = lockOf(buildingTypes::kInstitute); !lock.empty()) return toastText(lock);
    goToBuildingOf(buildingTypes::kInstitute);
}

void goRename() {
    guide().renaming.isByHelp = true;
    closeAllWindows();
    openProfile();
}
}

std::vector<HelpItem> helpItems(int list) {
    constexpr int kSecond = 2;
    const bool asks = list == kSecond && hasNeverMoved() && hasLeader() && leaderTile() < 0;
    if (asks) (new GetLeaderPointCommand)->sendAndRelease();  // known by the next time
    struct Sorted {
        int place;
        HelpItem item;
    };
    std::vector<Sorted> all;
    for (auto& [key, entry] : *LocalController::shared()->getGroupByKey("new_player_guide_content", 6)) {
        const Dictionary& record = *CCCommonUtils::castDict(entry);
        const bool isSecond = record.getInt("order1") == kSecond;
        if (isSecond != (list == kSecond)) continue;
        const int id = record.getInt("id");
        all.push_back({record.getInt(isSecond ? "order2" : "order1"),
                       {id, record.getString("name"), record.getString("icon"), canDo(id), isSecond && record.getInt("first") == 1}});
    }
    std::ranges::stable_sort(all, {}, &Sorted::place);
    // What can be done comes first; the rest stands in reverse.
    std::vector<HelpItem> result;
    for (auto& each : all)
        if (each.item.enabled) result.push_back(each.item);
    for (auto each = all.rbegin(); each != all.rend(); ++each)
        if (!each->item.enabled) result.push_back(each->item);
    return result;
}

void goToHelpItem(int item) {
    if (item != kResearch && !canDo(item)) return;
    switch (item) {
        case kBuild: return goBuild();
        case kGather: return goToMap(&WorldLesson::findsResource);
        case kHordes: return goToMap(&WorldLesson::findsMonster);
        case kTrain: return goTrain();
        case kResearch: return goResearch();
        case kAlliance: closeAllWindows(); return void(openAllianceLobby());
        case kRename: return goRename();
        case kMoveCity: return findLeader([](int tile) { offerMoveTo(tile); });  // she may have moved since
        default: return;
    }
}

bool hasMarchLeft() { return world().getCurrentMarchCount() < world().getMaxMarchCount(); }

PopupBaseView* openNewUserHelp() { return asDialog(HelpPopupView::create()); }
