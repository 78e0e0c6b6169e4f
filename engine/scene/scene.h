/*
 * Declares the scene root and a chain of layers: a plain one that can hear touches, a coloured
 * one, and one with a gradient. Subclasses override the empty event handlers and switch touches
 * on; the base class looks after the listener. The coloured layers build on the same window-sized
 * start and replace the size and the drawing.
 */
#pragma once
// The one running scene, and layers: nodes as large as the window that can hear touches.
#include "engine/gfx/blend.h"
#include "engine/scene/event.h"
#include "engine/scene/node.h"

class Scene : public Node {
public:
    static Scene* create() { return createNode<Scene>(); }
    bool init() override;
};

class Layer : public Node {
public:
    static Layer* create() { return createNode<Layer>(); }
    bool init() override;  // the window's size; the corner stands at the position

    // oneByOne hands over a single touch per call, allAtOnce a list of them. Each mode has its own
    // four handlers below, and listenAgain connects just the four of the current mode.
    enum class TouchMode { oneByOne, allAtOnce };
    virtual void setTouchEnabled(bool enabled);
    bool isTouchEnabled() const { return m_touchEnabled; }
    virtual void setTouchMode(TouchMode mode);
    // Changing this or the mode while touches are on registers a new listener.
    virtual void setSwallowsTouches(bool swallow);
    bool isSwallowsTouches() const { return m_swallow; }
    virtual void setTouchPriority(int priority) { m_touchPriority = priority; }  // kept, but order is drawing order
    int getTouchPriority() const { return m_touchPriority; }
    virtual void setKeyboardEnabled(bool enabled);

    virtual bool onTouchBegan(Touch*, Event*) { return true; }
    virtual void onTouchMoved(Touch*, Event*) {}
    virtual void onTouchEnded(Touch*, Event*) {}
    virtual void onTouchCancelled(Touch*, Event*) {}
    virtual void onTouchesBegan(const std::vector<Touch*>&, Event*) {}
    virtual void onTouchesMoved(const std::vector<Touch*>&, Event*) {}
    virtual void onTouchesEnded(const std::vector<Touch*>&, Event*) {}
    virtual void onTouchesCancelled(const std::vector<Touch*>&, Event*) {}
    virtual void onKeyPressed(KeyCode, Event*) {}
    virtual void onKeyReleased(KeyCode, Event*) {}

private:
    void listenAgain();
    bool m_touchEnabled = false, m_swallow = true;
    TouchMode m_touchMode = TouchMode::oneByOne;
    int m_touchPriority = 0;
    // The touch listener is null while touches are off.
    CCSafeObject<EventListener> m_touchListener, m_keyListener;
};

// A filled rectangle; also touch areas and, with a blend, holes.
class LayerColor : public Layer {
public:
    static LayerColor* create(Color4B color) { return createNode<LayerColor>(color); }
    static LayerColor* create(Color4B color, float width, float height) { return createNode<LayerColor>(color, width, height); }
    using Layer::init;
    virtual bool init(Color4B color);
    // The version without a size ends here too, with the window's size, so an override of this one
    // sees both.
    virtual bool init(Color4B color, float width, float height);
    void setBlendFunc(BlendFunc blend) { m_blend = blend; }
    void draw(Renderer& renderer, const Affine& transform) override;

protected:
    BlendFunc m_blend = kBlendNormal;
};

class LayerGradient : public LayerColor {
public:
    // The default direction points down: start is the upper colour, end the lower.
    static LayerGradient* create(Color4B start, Color4B end, Vec2 along = {0, -1});
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    // Filled in by create after the node is made, so init can't use them yet.
    Color4B m_start, m_end;
    Vec2 m_along;
};
