#pragma once
// The wait spinner: stops touches in a rectangle from the start, and shows itself and its dark mask after a delay.
#include "CCModelLayer.h"

class WaitInterface : public Layer {
public:
    // Null without a parent. A darkness below 0 stops no touches; the callers keep it and call `remove`.
    static WaitInterface* show(Node* parent, Vec2 centre, Size size, int darkness, float delay);
    void remove() { removeFromParent(); }
    void createTouchMask(int darkness);
    void createLoadingAni();
    void delayAni(float delay);

private:
    void doShowAni(float);
    Vec2 m_centre;
    Size m_covered;
    int m_darkness = 0;
    CCSafeObject<CCModelLayerColor> m_mask;
    CCSafeObject<Node> m_wheel;
};
