#pragma once
// Places and directions on the battle field, and random numbers that are the same in every run, so that a fight replays alike.
#include "engine/base/geometry.h"

class CCMathUtils {
public:
    // `cell` has int x and y; its x is limited to the field in place.
    template <class Grid> static Vec2 getPosByGrid(Grid* cell) {
        cell->x = cell->x < -45 ? -45 : cell->x > 45 ? 45 : cell->x;
        return posOfCell(cell->x, cell->y);
    }
    static float getRandom(float a, float b);
    static int getRandomInt(int a, int b);      // both ends may come
    static float getAngle(Vec2 from, Vec2 to);  // degrees
    static float point2radians(Vec2 from, Vec2 to);
    static float dist(Vec2 a, Vec2 b);
    static float radians2degrees(float x) { return x * 180 / 3.14159265f; }

    // --- for features to come; nobody uses these yet
    static Vec2 pointAtCircle(Vec2 centre, float angle, float radius);  // radians
    static float degrees2radians(float x) { return x * 3.14159265f / 180; }

private:
    static Vec2 posOfCell(int x, int y);
};
