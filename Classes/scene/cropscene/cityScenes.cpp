// How the city on screen plugs in.
#include "CityAlarms.h"
#include "CityFlag.h"
#include "CityFolk.h"
#include "CityGuide.h"
#include "CitySky.h"
#include "DozizedoSceneEx.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/touchTests.h"
#include "FunBuild.h"
#include "FunBuildBtnsView.h"
#include "cityCalls.h"
#include "cityFlights.h"
#include "citySites.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "special/CityLand.h"
#include "special/CitySpecials.h"
#include "special/SpeBuildBtnsView.h"
#include "view/account/account.h"
#include "view/cityviews/cityviews.h"

bool citySites::isOpen(int site) {
    const auto& tiles = buildings().tiles;
    const auto tile = tiles.find(site);
    return tile != tiles.end() && tile->second.state == 2 && !tile->second.platformClosed;
}

int citySites::zoneState(int site) {
    if (buildings().blockingTileSwitch)
        for (auto& [id, unit] : buildings().zoneUnits)
            if (unit.position == site) return unit.status;
    return 0;
}

bool isBuildingTouched(Node* area, Touch* touch) {
    const auto isInside = [touch](Node* box) { return isTouchInside(box, touch); };
    return area && (isInside(area) || std::ranges::any_of(area->getChildren(), isInside));
}

static Node* makeCity(const SceneRequest&) { return DozizedoScene::create(); }
static Node* makeIsland(const SceneRequest&) { return DozizedoSceneEx::create(); }

// The back key first takes back what the player has begun on the map. False: there is nothing.
static bool stepBack() {
    if (closeOverview()) return true;
    if (buildings().isMoveMode()) {
        buildings().endMoveMode();
        return true;
    }
    if (DozizedoBaseScene* city = DozizedoBaseScene::shown(); city && city->getBtnsView().isOpen()) {
        city->getBtnsView().onHide();
        city->onResetLastBuildId();
        return true;
    }
    DozizedoScene* city = DozizedoScene::shown();
    const SpeBuildBtnsView* ring = city ? city->part<CitySpecials>().ring() : nullptr;
    if (!ring || !ring->isShown()) return false;
    city->part<CitySpecials>().closeRing();
    return true;
}

static void backKey() {
    if (const DozizedoScene* city = DozizedoScene::shown(); city && city->isBattleOn()) return;  // the opening's plays on
    if (stepBack()) return;
    const std::string& store = data().publishRegion;
    const bool quitsByPlatform = store == "uc_ad" || store == "360";
    if (!quitsByPlatform && CCCommonUtils::accountNeedBind()) openQuitGame();
    else SceneController::askToQuit();
}

static void backKeyOnIsland() {
    if (!stepBack()) goToCity();
}

constexpr SceneRow scenes[] = {
    {kCityScene, makeCity, true, true, backKey},
    {kSecondCityScene, makeCity, true, true, backKey},
    {kIslandScene, makeIsland, true, true, backKeyOnIsland},
};

static Node* findSpecial(const DozizedoBaseScene& city, int id) {
    if (auto* main = dynamic_cast<const DozizedoScene*>(&city)) {
        Node* zone = main->part<CityLand>().touchAreaOf(id);
        return zone ? zone : main->part<CitySpecials>().touchAreaOf(id);
    }
    const SpeBuild* sign = static_cast<const DozizedoSceneEx&>(city).getSignBoard();
    return sign && sign->getItemId() == id ? sign->getGuideNode() : nullptr;
}

// "415000033", "site33"; a special building, land or a zone by its id, "9990015"
Node* findCityPlace(const std::string& name) {
    const DozizedoBaseScene* city = DozizedoBaseScene::shown();
    if (!city) return nullptr;
    FunBuild* actor = name.starts_with("site") ? city->getBuildNodeByPos(toInt(name.substr(4))) : city->getFunBuildByBuild(toInt(name));
    return actor ? actor->touchArea() : findSpecial(*city, toInt(name));
}

constexpr WindowRow windows[] = {
    {"NpcTalkView",
     []() -> PopupBaseView* {
         auto* view = NpcTalkView::create(lang("500009604"));
         return openDialog(view) < 0 ? nullptr : view;
     }},
};

void flyPowerInCity(Vec2 from) {
    if (DozizedoScene* city = DozizedoScene::shown()) cityFlights::onFlyTroopParticle(*city, from, cityFlights::powerOnly);
}
void hideCityArrows() {
    DozizedoScene* city = DozizedoScene::shown();
    if (!city) return;
    city->part<CityGuide>().hideArrowOnQuest();
    city->part<CityAlarms>().removeAlarmArrow(true);
}
void setCityQuestArrowCountdown(int seconds) {
    if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityGuide>().setQuestArrowCountdown(seconds);
}
void updateCityQuestArrow() {
    if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityGuide>().updateQuestArrowInfo();
}
void showCityFlag() {
    if (DozizedoScene* city = DozizedoScene::shown()) city->part<CityFlag>().showFlag();
}
bool zoomCityAway(Layer* scene) {
    auto* city = dynamic_cast<DozizedoBaseScene*>(scene);
    if (city) city->getHFViewport()->changeSceneZoom();
    return city != nullptr;
}

void registerCityScenes() {
    features::add(scenes);
    features::add(windows);
}
