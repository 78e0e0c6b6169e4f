#pragma once
// A picture that is larger than its area of a window: a finger drags it or taps a point of it, and two may zoom it.
#include "Ext/GUI/Touchable.h"
#include "engine/scene/actions.h"
#include <map>

class PanArea : public Touchable<Node> {
public:
    // The picture grows until it fills the area. `tapped` gets a point of the picture.
    static PanArea* in(Node* area, Size picture, std::function<void(Vec2)> tapped);
    Node* picture() const { return m_picture; }
    void centreOn(Vec2 point);
    void glideTo(Vec2 point, std::function<void()> then = nullptr);  // no finger counts meanwhile
    // Beyond the picture's edge, where the next picture begins; that is then put in place, with the same ground in the middle.
    void glideOver(Vec2 point, std::function<void()> then);
    void takeUpAt(Vec2 point);
    void allowZoom(float least, float most) {
        m_leastZoom = least;
        m_mostZoom = most;
    }
    // Between the picture as it lies and a close look at what is in the middle of the area.
    void zoomOut(std::function<void()> then);
    void zoomIn(std::function<void()> then);

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onTouchCancelled(Touch* touch, Event*) override { m_fingers.erase(touch->getID()); }

private:
    float fillingScale() const;
    Vec2 closeUpPosition() const;
    void fly(FiniteTimeAction* way, std::function<void()> then);
    void pinch(Vec2 resting, Vec2 from, Vec2 to);
    Vec2 bounded(Vec2 position) const;
    Vec2 positionFor(Vec2 point) const { return bounded(Vec2(getContentSize()) / 2 - point * m_picture->getScale()); }
    Node* m_picture = nullptr;
    std::function<void(Vec2)> m_tapped;
    std::map<int, Vec2> m_fingers;  // where they were last heeded
    float m_leastZoom = 0, m_mostZoom = 0;
    bool m_drags = false, m_glides = false;
};
