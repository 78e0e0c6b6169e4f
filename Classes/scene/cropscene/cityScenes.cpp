// How the city on screen plugs in.
#include "DozizedoScene.h"
#include "DozizedoSceneEx.h"
#include "Ext/GUI/uiHooks.h"
#include "FunBuild.h"
#include "citySites.h"
#include "controller/FunBuildController.h"
#include "controller/SceneController.h"
#include "engine/base/convert.h"
#include "sceneHooks.h"
#include "special/CitySpecials.h"

SceneHooks& sceneHooks() {
    static SceneHooks hooks;
    return hooks;
}

bool citySites::isOpen(int site) {
    const auto& tiles = FunBuildController::getInstance()->tiles;
    const auto tile = tiles.find(site);
    return tile != tiles.end() && tile->second.state == 2 && !tile->second.platformClosed;
}

int citySites::zoneState(int site) {
    const FunBuildController& buildings = *FunBuildController::getInstance();
    if (buildings.blockingTileSwitch)
        for (auto& [id, unit] : buildings.zoneUnits)
            if (unit.position == site) return unit.status;
    return 0;
}

static Node* makeCity(const SceneRequest&) { return DozizedoScene::create(); }
static Node* makeIsland(const SceneRequest&) { return DozizedoSceneEx::create(); }

constexpr SceneRow scenes[] = {
    {1, makeCity, true, true, SceneController::askToQuit},
    {10, makeCity, true, true, SceneController::askToQuit},
    {DozizedoSceneEx::kSceneId, makeIsland, true, true, SceneController::askToQuit},
};

static Node* findSpecial(const DozizedoBaseScene& city, int id) {
    if (auto* main = dynamic_cast<const DozizedoScene*>(&city)) return main->part<CitySpecials>().touchAreaOf(id);
    const SpeBuild* sign = static_cast<const DozizedoSceneEx&>(city).getSignBoard();
    return sign && sign->getItemId() == id ? sign->getGuideNode() : nullptr;
}

// "415000033", "site33"; a special building or land by its id, "9990015"
static Node* findPlace(const std::string& name) {
    const DozizedoBaseScene* city = DozizedoBaseScene::shown();
    if (!city) return nullptr;
    FunBuild* actor = name.starts_with("site") ? city->getBuildNodeByPos(toInt(name.substr(4))) : city->getFunBuildByBuild(toInt(name));
    return actor ? actor->touchArea() : findSpecial(*city, toInt(name));
}

void registerCityScenes() {
    features::add(scenes);
    uiHooks().findPlace = findPlace;
    uiHooks().zoomSceneAway = [](Layer* scene) {
        auto* city = dynamic_cast<DozizedoBaseScene*>(scene);
        if (city) city->getHFViewport()->changeSceneZoom();
        return city != nullptr;
    };
}
