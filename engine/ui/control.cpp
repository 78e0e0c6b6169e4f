#include "control.h"
#include "scroll_view.h"

bool Control::init() {
    setAnchorPoint(kAnchorMiddle);
    setTouchEnabled(true);
    return true;
}

void Control::addHandler(ControlEvent events, Handler handler, const void* target) {
    m_targets.push_back({target, events, std::move(handler)});
}

void Control::removeTarget(const void* target, ControlEvent events) {
    for (Target& row : m_targets)
        if (row.target == target) row.events = ControlEvent(unsigned(row.events) & ~unsigned(events));
    std::erase_if(m_targets, [](const Target& row) { return row.events == ControlEvent::none; });
}

void Control::sendActionsForControlEvents(ControlEvent events) {
    CCSafeObject<Control> self(this);  // a handler may close the window
    auto targets = m_targets;
    for (Target& row : targets)
        if (ControlEvent event = row.events & events; event != ControlEvent::none) row.handler(this, event);
}

void Control::setEnabled(bool enabled) {
    m_enabled = enabled;
    m_highlighted &= enabled;
    needsLayout();
}

void Control::setHighlighted(bool highlighted) {
    if (m_highlighted == highlighted) return;
    m_highlighted = highlighted;
    needsLayout();
}

bool Control::holdsTouch(Touch* touch) const {
    Size size = getContentSize();
    return Rect(-m_reach.x, -m_reach.y, size.width + 2 * m_reach.x, size.height + 2 * m_reach.y)
        .containsPoint(convertTouchToNodeSpace(touch));
}

bool Control::yieldToList(Touch* touch) { return ::yieldToList(this, touch, isSwallowsTouches()); }
