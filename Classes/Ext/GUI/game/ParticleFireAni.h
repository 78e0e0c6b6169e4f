#pragma once
// A camp fire that flares up when it is tapped, or flickers and goes out.
#include "Ext/GUI/CCVQTouchNode.h"

class ParticleFireAni : public CCVQTouchNode {
public:
    static ParticleFireAni* create() { return createNode<ParticleFireAni>(); }
    bool init() override;
    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event* event) override;
    void onTouchMoved(Touch*, Event*) override {}
    void onTouchEnded(Touch* touch, Event* event) override;

private:
    CCSafeObject<Node> m_fireNode, m_effectNode, m_touchArea;
    bool m_firstTouch = true;
    double m_lastTouch = -1;  // seconds of the game's clock
};
