// Where a quest leads: a row for each kind of target.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/tell.h"
#include "commands/Request.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingJobs.h"
#include "controller/city/cityVisit.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/quests/QuestController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "quests.h"
#include "records/city/CityState.h"
#include "records/data.h"
#include "records/quests/DailyActiveInfo.h"
#include "records/queue/QueueState.h"
#include "records/queue/queueTypes.h"
#include "records/stages/notices.h"
#include "records/world/worldState.h"
#include "scene/cropscene/DozizedoSceneEx.h"
#include "scene/cropscene/special/CityLand.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "view/account/account.h"
#include "view/alliance/alliance.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/hud/UIComponent.h"
#include "view/payment/paymentWindows.h"
#include "view/research/research.h"
#include "view/social/social.h"
#include "view/stages/defence.h"
#include "view/tutorial/tutorial.h"

namespace {

// The city, or null: then the quest goes on there.
DozizedoScene* cityFor(const QuestInfo& quest) {
    if (DozizedoScene* city = DozizedoScene::shown()) return city;
    leadInCity([id = quest.id](DozizedoScene&) { goToQuestTarget(quests().find(id)); });
    return nullptr;
}

// --- the city

void showLand(DozizedoScene& city) {
    if (buildings().blockingTileSwitch) return city.part<CityLand>().pointAtNext();
    const SpeBuild* next = nullptr;
    int least = INT_MAX;
    for (auto& [id, land] : buildings().bigTiles)
        if (const SpeBuild* ruins = city.part<CityLand>().tile(id); ruins && land.lv < least) {
            next = ruins;
            least = land.lv;
        }
    if (!next) return;
    const Vec2 point = next->corner() + Vec2(next->getContentSize()) / 2;
    city.onMoveToPos(point.x, point.y, kMoveKeepScale, 1, 1, true);
    city.pointAt(point, false);
}

bool goToDistrict(const QuestInfo& quest) {
    if (DozizedoScene* city = cityFor(quest)) showLand(*city);
    return true;
}

bool hasLandToWin() {
    if (buildings().blockingTileSwitch) return buildings().currentZoneOrder != FunBuildController::kAllZonesDone;
    return std::ranges::any_of(buildings().bigTiles, [](auto& entry) { return entry.second.state == 1; });
}

// Does anything that can be demolished stand where such a building may? Type 0: any building.
bool canMakeRoom(int type) {
    return std::ranges::any_of(cityState().buildingMap, [type](auto& entry) {
        return entry.second.num > 1 && (!type || buildings().canStand(type, entry.second.pos));
    });
}

void offerDistrict(int type) {
    const std::string text = lang("3040003", wayToRoom(type));
    if (!hasLandToWin()) return tellText(text);
    auto clear = [] {
        if (DozizedoScene* city = DozizedoScene::shown()) showLand(*city);
    };
    YesNoDialog::open({.text = text, .ok = lang("108531"), .cancel = lang("108532"), .hasCancel = true, .onOk = clear});
}

// The site itself when it is free, else any on which such a building may stand; type 0: any building.
bool goToFreeSite(DozizedoScene& city, int type, int wanted = 0) {
    const bool isKept = type == buildingTypes::kVehicleFactory && city.getCheBuildTileId() >= 0;
    const int site = isKept ? city.getCheBuildTileId() : city.findCanBuildTile(wanted, type ? std::to_string(type) : "");
    if (site < 0) {
        offerDistrict(type);
        return false;
    }
    quests().buildingToChoose = type;
    if (city.isCanMove()) city.onMoveToBuildAndPlay(site, false);
    return true;
}

bool goToSite(const QuestInfo& quest) {
    constexpr int kFirstType = 1000;
    const int wanted = quest.go % 1000;
    if (DozizedoSceneEx::typeOfSite(wanted)) {
        showBuilding(wanted);
        return true;
    }
    DozizedoScene* city = cityFor(quest);
    return !city || goToFreeSite(*city, quest.go > kFirstType ? quest.go / 1000 : 0, wanted);
}

bool goToBuilding(const QuestInfo& quest) {
    DozizedoScene* city = cityFor(quest);
    if (!city) return true;
    if (!buildings().isCreatedBuilding(quest.go)) return goToFreeSite(*city, quest.go);
    constexpr int kAnyLevel = 999;
    const int building = buildings().getMaxLvBuildByType(quest.go, quest.para1.empty() ? kAnyLevel : toInt(quest.para1) % 100);
    if (building <= 0 || !city->isCanMove()) return false;
    city->onMoveToBuildAndPlay(building, false);
    return true;
}

bool goToLastLine(const QuestInfo& quest) {
    if (isInNewGuide()) return false;
    if (DozizedoScene* city = cityFor(quest)) {
        closeAllWindows();
        city->onMoveToSpeBuildAndPlay(specialIds::kLastLine, false);
    }
    postNotification(notice::defenceEntered);
    return true;
}

// --- elsewhere

bool startLesson(const QuestInfo& quest) {
    startGuide(std::to_string(quest.go));
    return true;
}

bool goToField(const QuestInfo& quest) {
    worldLesson().gathersResource = quest.go;
    showOwnState();
    if (WorldMap* map = WorldMap::shown()) map->updateDynamicMap();
    return true;
}

// To the next horde that he can beat, or just to the map.
bool huntHordes(const QuestInfo& quest) {
    constexpr int kHordes = 1;
    worldLesson().huntsMonster = quest.go == kHordes;
    showOwnState();
    if (WorldMap* map = WorldMap::shown()) map->updateDynamicMap();
    return true;
}
bool chooseName(const QuestInfo&) {
    openRenaming();
    return true;
}

bool research(const QuestInfo& quest) {
    constexpr int kInstitute = buildingTypes::kInstitute;
    if (buildings().getMaxLvBuildByType(kInstitute) > 0) {
        goToScience(quest.go);
        return true;
    }
    DozizedoScene* city = cityFor(quest);
    return !city || goToFreeSite(*city, kInstitute);
}

bool goToHelicopter(const QuestInfo& quest) {
    if (DozizedoScene* city = cityFor(quest)) city->onMoveToSpeBuildAndPlay(specialIds::kHelicopter, false);
    return true;
}

bool callZombies(const QuestInfo&) {
    goToDefence();
    return true;
}
bool goToAlliance(const QuestInfo&) {
    openAlliance();
    return true;
}

template <int button> bool pointAtHud(const QuestInfo&) {
    if (UIComponent* hud = UIComponent::getInstance()) hud->onMoveAndPlay(button);
    return true;
}

// The building whose ring shortens a job; 0: there is none.
int buildingAtWork() {
    const double now = data().getWorldTime();
    for (auto& [qid, queue] : queueState().queueMap) {
        if (!queue.isBusy(now)) continue;
        if (queue.type == queueTypes::kBuilding) {
            if (queue.finishTime - now > QJCommonUtils::getBuildingFreeTime()) return toInt(queue.key);
            continue;
        }
        for (const QueueType& row : queueTypes::rows)
            if (row.building && row.building != buildingTypes::kRescueStation && runningJob(row.building) == qid)
                return buildings().getMaxLvBuildByType(row.building);
    }
    return 0;
}

// Its ring has the button; while nobody works, the first step is a job for a builder.
bool goToWork(const QuestInfo& quest) {
    if (const int building = buildingAtWork()) showBuilding(building);
    else if (cityFor(quest)) pointAtHud<14>(quest);
    return true;
}

constexpr struct {
    int gotype;
    bool (*go)(const QuestInfo& quest);
} targets[] = {
    {1, goToSite},
    {2, goToBuilding},
    {3, startLesson},
    {4, goToField},
    {5, chooseName},
    {6, research},
    {7, goToDistrict},
    {8, goToLastLine},
    {9, huntHordes},
    {10, goToAlliance},
    {11, pointAtHud<11>},
    {12, pointAtHud<12>},
    {13, callZombies},
    {14, goToWork},
    {15, goToHelicopter},
};
}

constexpr const char *kRatingQuest = "2900101", *kLikeQuest = "2900102", *kPurchaseQuest = "2900103";

bool leadsOutside(const QuestInfo& quest) { return quest.id == kRatingQuest || quest.id == kLikeQuest || quest.id == kPurchaseQuest; }

static void goOutside(const std::string& questId) {
    if (questId == kPurchaseQuest) openGoldStore();
    else visitForTask(questId == kLikeQuest);
}

bool goToQuestTarget(const QuestInfo* quest) {
    if (!quest) return false;
    const auto* row = std::ranges::find(targets, quest->gotype, [](auto& each) { return each.gotype; });
    bool isThere = row != std::end(targets) && row->go(*quest);
    if (quest->gotype == 4 || (quest->gotype == 1 && !isThere)) return isThere;
    if (quest->target == "2000150") {  // the first horde
        worldLesson().findsMonster = true;
        worldLesson().huntsMonster = false;
        showOwnState();
        if (WorldMap* map = WorldMap::shown()) map->updateDynamicMap();
        tellGuide("UI_world_go");
        isThere = true;
    }
    if (leadsOutside(*quest)) {
        goOutside(quest->id);
        isThere = true;
    }
    return isThere;
}

void leadInCity(std::function<void(DozizedoScene& city)> lead) {
    closeAllWindows();
    DozizedoScene* city = DozizedoScene::shown();
    if (city && city->isCanMove()) return lead(*city);
    cityVisit().lead = std::move(lead);
    if (!city) goToCity();
}

void showBuilding(int idOrSite) {
    if (!DozizedoSceneEx::typeOfSite(buildingIds::placeOf(idOrSite)))
        return leadInCity([idOrSite](DozizedoScene& city) { city.onMoveToBuildAndOpen(idOrSite, kMoveAndOpen, 0.25f, true); });
    closeAllWindows();
    DozizedoBaseScene* shown = DozizedoBaseScene::shown();
    if (shown && shown->actorOf(idOrSite)) return shown->onMoveToBuildAndOpen(idOrSite, kMoveAndOpen, 0.25f, true);
    cityVisit().islandBuilding = idOrSite;
    DozizedoScene::signboardCallBack();
}

void goToDailyTask(const DailyActiveItemInfo& task) {
    enum Target { kBuilding = 1, kHudButton, kOtherHudButton, kSpecialBuilding, kDailyReward };
    constexpr int kSigningIn = 1, kWorldButton = 2;
    if (task.gotype == kHudButton || task.gotype == kOtherHudButton) {
        UIComponent* hud = UIComponent::getInstance();
        const bool isThere = task.go == kWorldButton && WorldMap::shown();  // where that button leads home
        if (hud && !isThere) hud->onMoveAndPlay(task.go);
    } else if (task.gotype == kDailyReward) {
        if (task.go == kSigningIn) openSignIn();
    } else if (task.gotype == kSpecialBuilding) {
        leadInCity([go = task.go](DozizedoScene& city) { city.onMoveToSpeBuildAndPlay(go, false); });
    } else if (task.gotype == kBuilding) {
        if (buildings().getMaxLvBuildByType(task.go) > 0) goToBuildingOf(task.go);
        else toast("133250");
    }
}

void goToBuildingOf(int type) {
    leadInCity([type](DozizedoScene& city) {
        const int building = buildings().getMaxLvBuildByType(type);
        if (building > 0) city.onMoveToBuildAndPlay(building, false);
        else goToFreeSite(city, type);
    });
}

bool goToNextBuilding() {
    for (const bool second : {false, true})  // the other builder may work for the first
        if (const QuestInfo* quest = quests().getRecommendQuest(false, true, second, false);
            quest && QuestController::queuesFor(*quest).empty())
            return goToQuestTarget(quest);
    return false;
}

std::string wayToRoom(int type) {
    if (!canMakeRoom(type)) return lang("room_by_land");
    return lang(hasLandToWin() ? "room_by_either" : "room_by_demolition");
}

void goToFreeSite(int type) {
    if (DozizedoScene* city = DozizedoScene::shown()) goToFreeSite(*city, type);
}
