#pragma once
// Fingers that move on their own: what a driver's command or the mouse's wheel asks for, spread over frames.
#include "engine/scene/event.h"
#include <vector>

class Gesture {
public:
    struct Path {
        Vec2 from, to;
    };
    Gesture(std::vector<Path> fingers, double seconds, double rest = 0) : m_fingers(std::move(fingers)), m_seconds(seconds), m_rest(rest) {}
    static Gesture pinch(Vec2 middle, float factor, double seconds);
    // The mouse's wheel: drags the list under the pointer, or else pinches the map there. It presses nothing.
    static Gesture wheel(Vec2 pointer, int notches);

    Vec2 start() const { return m_fingers[0].from; }
    // Before each frame. False when all fingers are up.
    bool advance(double seconds);

private:
    std::vector<Path> m_fingers;
    double m_seconds, m_rest;  // moving, then lying still
    double m_elapsed = -1;     // below 0: not begun
    bool m_presses = true;     // false: whatever the fingers lie on takes them back
};
