#pragma once
// A picture that is larger than its area of a window: a finger drags it, or taps a point of it.
#include "Ext/GUI/Touchable.h"
#include "engine/scene/actions.h"

class PanArea : public Touchable<Node> {
public:
    // The picture grows until it fills the area. `tapped` gets a point of the picture.
    static PanArea* in(Node* area, Size picture, std::function<void(Vec2)> tapped);
    Node* picture() const { return m_picture; }
    void centreOn(Vec2 point);
    void glideTo(Vec2 point, std::function<void()> then = nullptr);  // no finger counts meanwhile

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    Vec2 bounded(Vec2 position) const;
    Vec2 positionFor(Vec2 point) const { return bounded(Vec2(getContentSize()) / 2 - point * m_picture->getScale()); }
    Node* m_picture = nullptr;
    std::function<void(Vec2)> m_tapped;
    Vec2 m_start;
    bool m_drags = false, m_glides = false;
};
