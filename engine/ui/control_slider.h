#pragma once
// A thumb on a track picks a value. Where the range is empty the bar is full and the thumb stands at its end.
#include "engine/scene/sprite.h"
#include "engine/ui/control.h"

class ControlSlider : public Control {
public:
    static ControlSlider* create(Sprite* background, Sprite* progress, Sprite* thumb) {
        return createNode<ControlSlider>(background, progress, thumb);
    }
    using Control::init;
    virtual bool init(Sprite* background, Sprite* progress, Sprite* thumb, Sprite* selectedThumb = nullptr);

    float getValue() const { return m_value; }
    virtual void setValue(float value);  // within the allowed range; tells the targets, changed or not
    float getMaximumValue() const { return m_maximum; }
    virtual void setMinimumValue(float value);  // the allowed range begins anew with the whole one
    virtual void setMaximumValue(float value);
    void setMaximumAllowedValue(float value) {
        m_maximumAllowed = value;
        setValue(m_value);
    }
    void setLimitMoveValue(float points) {
        m_limitMove = points;
        needsLayout();
    }  // at each end of the track, where the thumb doesn't go

    Sprite* getThumbSprite() const { return m_thumb; }

    // The thumb follows the finger; a tap on the track brings it there, a drag that began on the track moves the list around it.
    void setSwallowsTouches(bool) override {}  // always: the list around it must not move with the thumb
    bool holdsTouch(Touch* touch) const override;
    bool onTouchBegan(Touch*, Event*) override;
    void onTouchMoved(Touch*, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    void onTouchCancelled(Touch*, Event*) override;
    void onExit() override;

protected:
    void needsLayout() override;
    virtual float valueForLocation(Vec2 point) const;  // in the slider's space
    float percent() const { return m_maximum > m_minimum ? (m_value - m_minimum) / (m_maximum - m_minimum) : 1; }
    bool onThumb(Touch* touch) const;
    void setDragging(bool dragging);

    CCSafeObject<Sprite> m_thumb, m_selectedThumb, m_progress, m_background;
    float m_value = 0, m_minimum = 0, m_maximum = 1, m_minimumAllowed = 0, m_maximumAllowed = 1, m_limitMove = 0;
    bool m_dragging = false, m_moved = false;  // of the touch that holds it

private:
    bool m_telling = false;
};
