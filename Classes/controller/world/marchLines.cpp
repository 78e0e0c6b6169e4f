// Where marches are drawn on the map.
#include "Ext/CCMathUtils.h"
#include "WorldController.h"
#include "WorldMap.h"

static Vec2 viewPointOfTile(int index, int serverId) {
    // Without a shown map the point is Vec2(), so the methods below still return a value then, but
    // one that says nothing of the march.
    return WorldMap::shown() ? WorldMap::shown()->getViewPointByTilePoint(WorldController::getPointByIndex(index), serverId) : Vec2();
}
constexpr Vec2 kToMiddleOfFour{0, WorldController::kTileHeight / 2.f};

Vec2 WorldController::viewMiddle(int serverId) const { return viewPointOfTile(worldGrid::kThroneIndex, serverId); }

int WorldController::getArmyDirectionByInfo(const MarchInfo& march) const {
    const bool isFar = isFourGrid(march.targetType), returns = march.state == kMarchReturning;
    // The player's city covers four tiles, so its end of the line is moved to their middle: the
    // start on the way out, the end on the way back. The far end is moved too if the target is of
    // four tiles.
    const Vec2 start = viewPointOfTile(march.startIndex, march.serverId) + (!returns || isFar ? kToMiddleOfFour : Vec2());
    const Vec2 end = viewPointOfTile(march.targetIndex, march.serverId) + (returns || isFar ? kToMiddleOfFour : Vec2());
    // Adding 360 before the remainder turns a negative angle into its positive equal, such as -90
    // into 270.
    const int angle = (int(CCMathUtils::getAngle(end, start)) + 360) % 360;
    constexpr int limits[] = {22, 68, 112, 158, 202, 248, 292, 337};
    // The number of limits passed is the sector: 50 passes one and gives 1, 270 passes six and
    // gives 6. An angle of 350 passes all eight, and the remainder joins it to sector 0, where
    // angles up to 22 belong.
    return int(std::ranges::count_if(limits, [angle](int limit) { return angle > limit; })) % 8;
}

Vec2 WorldController::getCrossPointAtCity(const MarchInfo& march, float size) const {
    // On the way back the march's target is the home city, so the two ends change roles.
    const int home = march.state == kMarchReturning ? march.targetIndex : march.startIndex;
    Vec2 target = viewPointOfTile(march.farIndex(), march.serverId);
    if (isOneOf(march.targetType, {kCityTile, kTrebuchetTile, kTerritoryTile, kTerritoryMineTile})) target += kToMiddleOfFour;
    if (size <= 0) size = march.targetType == kThroneTile ? 2 : 1;
    const auto crossings = crossingsOfDiamond(
        viewPointOfTile(home, march.serverId) + kToMiddleOfFour, target, target, {size * kTileWidth + 1, size * kTileHeight + 1});
    // The point (-1, -1) tells the caller that the line does not cross the diamond round the
    // target.
    return crossings.empty() ? Vec2(-1, -1) : crossings[0];
}
