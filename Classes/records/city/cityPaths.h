#pragma once
// Where troops walk and stand in the city, in points of its map.
#include "engine/base/geometry.h"
#include <vector>

using CityPath = std::vector<Vec2>;

const CityPath* cityPath(int site);  // from that site's building; null: it has none

constexpr int kStandingPoints = 15;  // of the parade ground: five rows of three
inline Vec2 standingPoint(int index) {
    const int row = index / 3, column = index % 3 * 60;
    return Vec2(510 - 120 * row + 2 * column, 2400 - 60 * row - column);
}
