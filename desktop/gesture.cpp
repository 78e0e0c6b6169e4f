#include "gesture.h"

static constexpr int kFirstFinger = 100;  // apart from those of the mouse and of a real screen

Gesture Gesture::pinch(Vec2 middle, float factor, double seconds) {
    // Both ways along one line, so that the wider pair of places fits on the screen.
    float wide = 120, narrow = factor > 1 ? wide / factor : wide * factor;
    Vec2 from{factor > 1 ? narrow : wide, 0}, to{factor > 1 ? wide : narrow, 0};
    return {{{middle - from, middle - to}, {middle + from, middle + to}}, seconds};
}

bool Gesture::advance(double seconds) {
    bool begins = m_elapsed < 0, ends = m_elapsed >= m_seconds + m_rest;
    m_elapsed = begins ? 0 : m_elapsed + seconds;
    if (!begins && !ends && m_elapsed - seconds >= m_seconds) return true;
    float progress = m_seconds > 0 ? float(std::min(m_elapsed / m_seconds, 1.)) : 1;
    std::vector<EventDispatcher::Finger> fingers;
    for (const Path& path : m_fingers)
        fingers.push_back({kFirstFinger + int(fingers.size()), begins ? path.from : path.from.lerp(path.to, progress)});
    EventDispatcher::getInstance().dispatchTouches(begins ? TouchPhase::began : ends ? TouchPhase::ended : TouchPhase::moved, fingers);
    return !ends;
}
