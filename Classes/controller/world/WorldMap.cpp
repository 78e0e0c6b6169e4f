#include "WorldMap.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/core/SceneController.h"
#include "controller/marches/WorldController.h"

void showOnWorldMap(int index, int server, bool open) {
    if (!worldGrid::isIndex(index)) return;
    closeAllWindows();
    if (open) world().tileToOpen = index;
    if (WorldMap* map = WorldMap::shown()) map->gotoTilePoint(WorldController::getPointByIndex(index), false, server);
    else SceneController::getInstance()->gotoScene(kWorldScene, false, true, index, server);
}
