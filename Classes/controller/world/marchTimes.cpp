// How long the player's marches take, and how many he may have.
#include "Ext/utils/effectUtils.h"
#include "WorldController.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "records/troops/TroopState.h"
#include <numeric>

static double playerEffect(int number) { return CCCommonUtils::getEffectValueByNum(number); }

float WorldController::getMinSpeed() const {
    // Zero stands for no army seen yet, and is also the result when there are no armies;
    // getWalkTime tests for it before dividing.
    float slowest = 0;
    for (auto& [id, army] : troopState().armyMap)
        if (slowest == 0 || army.speed < slowest) slowest = army.speed;
    return slowest;
}

marchRules::Pace WorldController::pace() const {
    // A positive troopSpeed takes precedence; otherwise the slowest of the armies sets the pace
    // for all.
    return {data().worldConfig.marchTimeFactors, troopSpeed > 0 ? troopSpeed : getMinSpeed(), playerEffect};
}

double WorldController::getMarchTime(double distance, WorldCityType target, MarchMethodType method, float factor) const {
    return marchRules::pieceTime(pace(), distance, target, method, factor);
}

double WorldController::getMarchTime(int from, int to, WorldCityType target, MarchMethodType method, bool targetBig,
                                     bool targetThrone) const {
    // What is known of the tile can add to the caller's flags but not clear them. A tile that is
    // part of a larger object is replaced by the object's main tile, so the time is the same
    // whichever part was chosen.
    if (const auto tile = tiles.find(to); tile != tiles.end()) {
        targetBig |= tile->second.mainIndex > 0;
        targetThrone |= tile->second.type == kThroneTile;
        if (tile->second.mainIndex > 0) to = tile->second.mainIndex;
    }
    // The target's side in tiles is 3 for the throne, even if it is also flagged as big, 2 for
    // other big objects and 1 for the rest.
    const std::vector<double> times = marchRules::pieceTimes(pace(), from, to, targetThrone ? 3 : targetBig ? 2 : 1, target, method);
    // The start value is a double on purpose: with a plain 0 the sum would be an int and lose the
    // fraction of each piece.
    return std::accumulate(times.begin(), times.end(), 0.);
}

int WorldController::getWalkTime(float distance) const {
    const marchRules::Pace walk = pace();
    // The march speed effect is a percentage that divides the time. With factor 1, distance 100,
    // speed 2 and an effect of 25 the result is 100 / 2 / 1.25 = 40. The lower bound of 0.001
    // keeps the divisor positive when the effect is -100 or less, and a speed of zero gives 0.
    return walk.speed > 0 ? int(walk.factors[0] * distance / walk.speed / std::max(0.001, 1 + playerEffect(effectIds::kMarchSpeed) / 100))
                          : 0;
}

double WorldController::getDistance(Vec2 from, Vec2 to, bool fromBig, bool toBig, bool toThrone) {
    // The coordinates are cut to whole tiles, and the throne's side of 3 goes before the side of 2
    // for a big target.
    return worldGrid::distance({int(from.x), int(from.y)}, fromBig ? 2 : 1, {int(to.x), int(to.y)}, toThrone ? 3 : toBig ? 2 : 1);
}

double WorldController::getDistance(const WorldCityInfo& from, const WorldCityInfo& to) {
    return getDistance(getPointByIndex(from.objectIndex()),
                       getPointByIndex(to.objectIndex()),
                       from.mainIndex > 0,
                       to.mainIndex > 0,
                       to.type == kThroneTile);
}

double WorldController::getDistance(const WorldCityInfo& tile) const {
    return getDistance(getPointByIndex(tile.objectIndex()), tile.mainIndex > 0, tile.type == kThroneTile);
}

int WorldController::getMaxMarchCount() const { return marchRules::mostMarches(playerEffect); }
