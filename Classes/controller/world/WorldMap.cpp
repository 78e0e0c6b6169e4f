/*
 * Leads from any scene to a tile of the world map, with a note of what to open there. A map that
 * is shown moves at once; otherwise the scene changes. The note lies in global state because it
 * must outlast that change, until the map takes it.
 */
#include "WorldMap.h"
#include "Ext/GUI/PopupViewController.h"
#include "WorldController.h"
#include "controller/core/SceneController.h"
#include "records/data.h"

static AwaitedOnMap& awaited() { return GlobalData::state<AwaitedOnMap>(); }
void awaitOnMap(AwaitedOnMap wanted) { awaited() = std::move(wanted); }
const AwaitedOnMap& awaitedOnMap() { return awaited(); }
// Leaves an empty note behind, so that nothing is opened twice.
AwaitedOnMap takeAwaited() { return std::exchange(awaited(), {}); }

void showOnWorldMap(worldGrid::Place place, AwaitedOnMap wanted) {
    if (!worldGrid::isIndex(place.index)) return;
    closeAllWindows();
    // An empty wish leaves an earlier note standing.
    if (wanted != AwaitedOnMap()) awaitOnMap(std::move(wanted));
    if (WorldMap* map = WorldMap::shown()) map->gotoTilePoint(WorldController::getPointByIndex(place.index), false, place.kingdom);
    else sceneSwitch().gotoScene(kWorldScene, false, true, place.index, place.kingdom);
}

void showState(int kingdom) {
    const int city = world().isInSelfServer(kingdom) ? world().getSelfCityIndex() : 0;
    showOnWorldMap(placeAt(city ? city : worldGrid::kThroneIndex, kingdom));
}

void showOwnState() {
    closeAllWindows();
    if (!WorldMap::shown()) goToWorld();
    else if (!player().isInSelfServer()) showState(world().getSelfServerId());
}

void showOnWorldMap(worldGrid::Place place, bool open) { showOnWorldMap(place, open ? AwaitedOnMap{.tile = place.index} : AwaitedOnMap()); }
