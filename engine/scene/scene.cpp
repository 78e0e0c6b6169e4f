/*
 * Sets up window-sized scenes and layers, connects layers to touch events, and draws plain and
 * graded rectangles. The touch setters only store their values and call listenAgain, which builds
 * a fresh listener from all of them. The coloured layers keep their size, colour and opacity in
 * the node itself, and read them back when they draw.
 */
#include "scene.h"
#include "director.h"

bool Scene::init() {
    setContentSize(Director::getInstance()->getWinSize());
    setAnchorPoint(kAnchorMiddle);
    ignoreAnchorPointForPosition(true);
    return true;
}

bool Layer::init() {
    setContentSize(Director::getInstance()->getWinSize());
    setAnchorPoint(kAnchorMiddle);
    ignoreAnchorPointForPosition(true);
    return true;
}

void Layer::setTouchEnabled(bool enabled) {
    // Without a change the listener stays registered as it is.
    if (m_touchEnabled == enabled) return;
    m_touchEnabled = enabled;
    listenAgain();
}

void Layer::setTouchMode(TouchMode mode) {
    m_touchMode = mode;
    // While touches are off the mode is just remembered; setTouchEnabled(true) picks it up.
    if (m_touchEnabled) listenAgain();
}

void Layer::setSwallowsTouches(bool swallow) {
    m_swallow = swallow;
    if (m_touchEnabled) listenAgain();
}

void Layer::listenAgain() {
    auto& dispatcher = EventDispatcher::getInstance();
    // The old listener has to go first, or the layer would hear each touch through both.
    if (m_touchListener) dispatcher.removeEventListener(m_touchListener);
    m_touchListener = nullptr;
    if (!m_touchEnabled) return;
    if (m_touchMode == TouchMode::oneByOne) {
        auto* listener = TouchListener::create();
        listener->setSwallowTouches(m_swallow);
        // The lambdas call the layer's virtual handlers, so overrides in subclasses are reached.
        // They hold a bare pointer to the layer and must not be called after it ends.
        listener->onTouchBegan = [this](Touch* touch, Event* event) { return onTouchBegan(touch, event); };
        listener->onTouchMoved = [this](Touch* touch, Event* event) { onTouchMoved(touch, event); };
        listener->onTouchEnded = [this](Touch* touch, Event* event) { onTouchEnded(touch, event); };
        listener->onTouchCancelled = [this](Touch* touch, Event* event) { onTouchCancelled(touch, event); };
        m_touchListener = listener;
    } else {
        // The swallow setting isn't passed on here; it counts in the one-by-one mode only.
        auto* listener = TouchesListener::create();
        listener->onTouchesBegan = [this](auto& touches, Event* event) { onTouchesBegan(touches, event); };
        listener->onTouchesMoved = [this](auto& touches, Event* event) { onTouchesMoved(touches, event); };
        listener->onTouchesEnded = [this](auto& touches, Event* event) { onTouchesEnded(touches, event); };
        listener->onTouchesCancelled = [this](auto& touches, Event* event) { onTouchesCancelled(touches, event); };
        m_touchListener = listener;
    }
    dispatcher.addEventListenerWithSceneGraphPriority(m_touchListener, this);
}

void Layer::setKeyboardEnabled(bool enabled) { listenForKeys(this, m_keyListener, enabled); }

bool LayerColor::init(Color4B color) {
    Size window = Director::getInstance()->getWinSize();
    return init(color, window.width, window.height);
}

bool LayerColor::init(Color4B color, float width, float height) {
    if (!Layer::init()) return false;
    // Has to follow Layer::init, which sets the window's size.
    setContentSize({width, height});
    setColor({color.r, color.g, color.b});
    // The alpha is kept as the node's opacity, apart from the colour, and the two are packed
    // together again in draw.
    setOpacity(color.a);
    return true;
}

void LayerColor::draw(Renderer& renderer, const Affine& transform) {
    if (getDisplayedOpacity() == 0) return;
    renderer.quad({nullptr, nullptr, m_blend},
                  transform,
                  {{}, getContentSize()},
                  {0, 0, 1, 1},
                  packColor(getDisplayedColor(), getDisplayedOpacity()));
}

LayerGradient* LayerGradient::create(Color4B start, Color4B end, Vec2 along) {
    auto* layer = createNode<LayerGradient>(Color4B());
    layer->m_start = start;
    layer->m_end = end;
    // The length of the direction doesn't matter, only where it points.
    layer->m_along = along.normalized();
    return layer;
}

void LayerGradient::draw(Renderer& renderer, const Affine& transform) {
    Vertex* corners = renderer.quads({nullptr, nullptr, m_blend});
    // Corners lie at most half of this from the middle along the direction, so dividing by it
    // makes the blend run exactly from 0 to 1. For (0, -1) the upper corners get 0, the start
    // colour, and the lower ones 1. On a diagonal the two corners off the line get 0.5. With no
    // direction all corners take the start colour.
    float reach = std::abs(m_along.x) + std::abs(m_along.y);
    for (int i = 0; i < 4; ++i) {
        // Bit 0 of i picks the right side, bit 1 the upper one.
        Vec2 fromMiddle{(i & 1) - 0.5f, (i >> 1) - 0.5f};
        Vec2 point = transform * Vec2(getContentSize().width * (i & 1), getContentSize().height * (i >> 1));
        float t = reach > 0 ? fromMiddle.dot(m_along) / reach + 0.5f : 0;
        auto part = [t](uint8_t from, uint8_t to) { return uint8_t(from + (to - from) * t); };
        // The graded alpha is scaled by the node's opacity: 128 at opacity 128 gives 64. The
        // node's own colour takes no part.
        uint8_t alpha = uint8_t(part(m_start.a, m_end.a) * getDisplayedOpacity() / 255);
        corners[i] = {
            point.x, point.y, 0.5f, 0.5f, packColor({part(m_start.r, m_end.r), part(m_start.g, m_end.g), part(m_start.b, m_end.b)}, alpha)};
    }
}
