#pragma once
// What a finger works: buttons, sliders, edit boxes. They tell their targets what happened.
#include "engine/scene/clip.h"
#include "engine/scene/scene.h"

enum class ControlState : uint8_t { normal = 1, highlighted = 2, disabled = 4 };
constexpr ControlState kControlStates[] = {ControlState::normal, ControlState::highlighted, ControlState::disabled};

enum class ControlEvent : unsigned { none = 0, touchDown = 1, touchUpInside = 2, valueChanged = 4 };
constexpr ControlEvent operator|(ControlEvent a, ControlEvent b) { return ControlEvent(unsigned(a) | unsigned(b)); }
constexpr ControlEvent operator&(ControlEvent a, ControlEvent b) { return ControlEvent(unsigned(a) & unsigned(b)); }

class Control : public Layer {
public:
    using Handler = std::function<void(Ref* sender, ControlEvent event)>;

    bool init() override;  // without a size, held by its middle, hears touches

    void addHandler(ControlEvent events, Handler handler, const void* target = nullptr);
    template <class T> void addTargetWithActionForControlEvents(T* target, void (T::*action)(Ref*, ControlEvent), ControlEvent events) {
        addHandler(events, [target, action](Ref* sender, ControlEvent event) { (target->*action)(sender, event); }, target);
    }
    void removeTarget(const void* target, ControlEvent events);
    void sendActionsForControlEvents(ControlEvent events);

    virtual void setEnabled(bool enabled);
    bool isEnabled() const { return m_enabled; }
    virtual void setHighlighted(bool highlighted);
    bool isHighlighted() const { return m_highlighted; }
    ControlState getState() const {
        return !m_enabled ? ControlState::disabled : m_highlighted ? ControlState::highlighted : ControlState::normal;
    }

    // More room for the finger than the control shows, on every side.
    void setReach(float points) { setReach(points, points); }
    void setReach(float sideways, float upAndDown) { m_reach = {sideways, upAndDown}; }
    virtual bool holdsTouch(Touch* touch) const;

protected:
    virtual void needsLayout() {}  // state, size or value changed
    bool canBeTouched(Touch* touch) const {
        return m_enabled && hasVisibleParents() && holdsTouch(touch) && !isClippedAway(this, touch->getLocation());
    }
    bool yieldToList(Touch* touch);

private:
    struct Target {
        const void* target;
        ControlEvent events;
        Handler handler;
    };
    std::vector<Target> m_targets;
    Vec2 m_reach;
    bool m_enabled = true, m_highlighted = false;
};
