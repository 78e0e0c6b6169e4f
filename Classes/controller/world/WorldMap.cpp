#include "WorldMap.h"
#include "Ext/GUI/PopupViewController.h"
#include "WorldController.h"
#include "controller/core/SceneController.h"
#include "records/data.h"

static AwaitedOnMap& awaited() { return GlobalData::state<AwaitedOnMap>(); }
void awaitOnMap(AwaitedOnMap wanted) { awaited() = std::move(wanted); }
const AwaitedOnMap& awaitedOnMap() { return awaited(); }
AwaitedOnMap takeAwaited() { return std::exchange(awaited(), {}); }

void showOnWorldMap(int index, int server, AwaitedOnMap wanted) {
    if (!worldGrid::isIndex(index)) return;
    closeAllWindows();
    if (wanted != AwaitedOnMap()) awaitOnMap(std::move(wanted));
    if (WorldMap* map = WorldMap::shown()) map->gotoTilePoint(WorldController::getPointByIndex(index), false, server);
    else sceneSwitch().gotoScene(kWorldScene, false, true, index, server);
}

void showOnWorldMap(int index, int server, bool open) {
    showOnWorldMap(index, server, open ? AwaitedOnMap{.tile = index} : AwaitedOnMap());
}
