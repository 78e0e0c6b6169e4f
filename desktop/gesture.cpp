#include "gesture.h"
#include "engine/scene/director.h"
#include "engine/ui/control_slider.h"
#include "engine/ui/scroll_view.h"
#include <ranges>

static constexpr int kFirstFinger = 100;  // apart from those of the mouse and of a real screen

Gesture Gesture::pinch(Vec2 middle, float factor, double seconds) {
    // Both ways along one line, so that the wider pair of places fits on the screen.
    float wide = 120, narrow = factor > 1 ? wide / factor : wide * factor;
    Vec2 from{factor > 1 ? narrow : wide, 0}, to{factor > 1 ? wide : narrow, 0};
    return {{{middle - from, middle - to}, {middle + from, middle + to}}, seconds};
}

// Is there a list that would follow a finger? What lies in front of it is asked first.
static bool scrolls(Node* node, Vec2 at, Vec2 way) {
    if (!node->isVisible()) return false;
    for (const auto& child : std::views::reverse(node->getChildren()))
        if (scrolls(child, at, way)) return true;
    auto* list = dynamic_cast<ScrollView*>(node);
    return list && Rect({0, 0}, list->getViewSize()).containsPoint(list->convertToNodeSpace(at)) && list->wantsDrag(way);
}

static bool isOnSlider(Node* node, Touch* touch) {
    if (!node->isVisible()) return false;
    auto* slider = dynamic_cast<ControlSlider*>(node);
    return (slider && slider->holdsTouch(touch)) ||
           std::ranges::any_of(node->getChildren(), [touch](const auto& child) { return isOnSlider(child, touch); });
}

// A slider's thumb would keep the finger from the list.
static Vec2 besideSliders(const std::vector<Node*>& roots, Vec2 at) {
    constexpr float kStep = 10;
    for (; at.x > 0; at.x -= kStep) {
        const auto touch = CCSafeObject<Touch>::adopt(new Touch(kFirstFinger, at));
        if (std::ranges::none_of(roots, [&](Node* root) { return isOnSlider(root, touch); })) break;
    }
    return at;
}

Gesture Gesture::wheel(Vec2 pointer, int notches) {
    constexpr float kNotch = 90, kSpread = 15;
    const Vec2 way(0, -kNotch * float(notches));
    const auto roots = Director::getInstance()->roots();
    const Vec2 finger = besideSliders(roots, pointer);
    Gesture gesture({{finger, finger + way}}, 0.08, 0.1);
    if (std::ranges::none_of(roots, [&](Node* root) { return scrolls(root, pointer, way); })) {
        // Close together, or they would touch what lies beside the pointer.
        const Vec2 wide(kSpread, 0), narrow(kSpread * 0.8f, 0), from = notches > 0 ? narrow : wide, to = notches > 0 ? wide : narrow;
        gesture = Gesture({{pointer - from, pointer - to}, {pointer + from, pointer + to}}, 0.1);
    }
    gesture.m_presses = false;
    return gesture;
}

bool Gesture::advance(double seconds) {
    bool begins = m_elapsed < 0, ends = m_elapsed >= m_seconds + m_rest;
    m_elapsed = begins ? 0 : m_elapsed + seconds;
    if (!begins && !ends && m_elapsed - seconds >= m_seconds) return true;
    float progress = m_seconds > 0 ? float(std::min(m_elapsed / m_seconds, 1.)) : 1;
    std::vector<EventDispatcher::Finger> fingers;
    for (const Path& path : m_fingers)
        fingers.push_back({kFirstFinger + int(fingers.size()), begins ? path.from : path.from.lerp(path.to, progress)});
    const TouchPhase last = m_presses ? TouchPhase::ended : TouchPhase::cancelled;
    EventDispatcher::getInstance().dispatchTouches(begins ? TouchPhase::began : ends ? last : TouchPhase::moved, fingers);
    return !ends;
}
