#pragma once
// Layers that claim every touch that reaches them, so that nothing beneath reacts; optionally only within their own rectangle.
#include "engine/scene/scene.h"

template <class Base> class ModalLayer : public Base {
public:
    virtual bool getRestraintTouchInside() const { return m_restraintTouchInside; }
    virtual void setRestraintTouchInside(bool inside) { m_restraintTouchInside = inside; }
    bool onTouchBegan(Touch* touch, Event*) override;

protected:
    void stopTouches() {
        this->setTouchMode(Layer::TouchMode::oneByOne);
        this->setSwallowsTouches(true);
        this->setTouchEnabled(true);
    }

private:
    bool m_restraintTouchInside = false;
};

class CCModelLayer : public ModalLayer<Layer> {
public:
    static CCModelLayer* create() { return createNode<CCModelLayer>(); }
    bool init() override;
};

// Dims what lies behind, and can tell its owner of taps: so a popup closes when the player taps beside it.
class CCModelLayerColor : public ModalLayer<LayerColor> {
public:
    static CCModelLayerColor* create() { return createNode<CCModelLayerColor>(); }
    bool init() override;
    void setTouchFunction(std::function<void(Touch*)> function) { m_touchFunction = std::move(function); }
    void onTouchEnded(Touch* touch, Event*) override;

private:
    std::function<void(Touch*)> m_touchFunction;
};
