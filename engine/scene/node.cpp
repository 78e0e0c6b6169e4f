#include "node.h"
#include "action_manager.h"
#include "director.h"
#include "snapshot.h"
#include <algorithm>

Node::Node() = default;

Node::~Node() {
    for (auto& child : m_children) child->m_parent = nullptr;
    stopAllActions();
    if (m_hasListeners) EventDispatcher::getInstance().removeEventListenersForTarget(this);
    if (!m_rare) return;
    auto callbacks = std::move(m_rare->endCallbacks);
    for (auto& callback : callbacks) callback();
}

// --- place

void Node::setPosition(const Vec2& position) {
    m_position = position;
    m_placeChanged = true;
}

void Node::turn() {
    if (m_turned) return;
    m_turned = true;
    // From now on they count from here.
    for (auto& child : m_children) child->m_worldChanged = true;
}

void Node::setRotation3D(const Vec3& degrees) {
    turn();
    rare().rotation = degrees;
}

Vec3 Node::getRotation3D() const { return m_turned ? m_rare->rotation : Vec3{0, 0, m_rotation}; }

void Node::setPositionZ(float z) {
    if (!m_turned && z == 0) return;
    turn();
    rare().z = z;
}

float Node::getPositionZ() const { return m_turned ? m_rare->z : 0; }

void Node::setSkew(Vec2 degrees) {
    m_skewed = degrees != Vec2();
    if (m_skewed) rare().skew = degrees;
    placed();
}

void Node::updateToParent() const {
    m_placeChanged = false;
    // Somebody may ask before the next drawing does.
    m_worldChanged = true;
    Affine& t = m_toParent;
    if (!m_shapeChanged) {
        // Only moved.
    } else if (m_rotation == 0 && !m_skewed) {
        t.a = m_scaleX;
        t.b = t.c = 0;
        t.d = m_scaleY;
    } else {
        // Rotation goes clockwise; skew moves along x with y, and along y with x.
        float radians = toRadians(m_rotation), s = std::sin(radians), c = std::cos(radians);
        t.a = c * m_scaleX;
        t.b = -s * m_scaleX;
        t.c = s * m_scaleY;
        t.d = c * m_scaleY;
        if (m_skewed) {
            float x = std::tan(toRadians(m_rare->skew.x)), y = std::tan(toRadians(m_rare->skew.y));
            Affine skewed{t.a + t.c * y, t.b + t.d * y, t.c + t.a * x, t.d + t.b * x};
            t.a = skewed.a;
            t.b = skewed.b;
            t.c = skewed.c;
            t.d = skewed.d;
        }
    }
    m_shapeChanged = false;
    Vec2 anchor = getAnchorPointInPoints();
    t.tx = m_position.x - t.a * anchor.x - t.c * anchor.y;
    t.ty = m_position.y - t.b * anchor.x - t.d * anchor.y;
    if (m_ignoreAnchor) {
        t.tx += anchor.x;
        t.ty += anchor.y;
    }
}

Mat4 Node::turnedToParent() const {
    Mat4 flat = Mat4::from(getNodeToParentTransform());
    if (!m_turned) return flat;
    // Turns about the anchor.
    Vec2 anchor = getAnchorPointInPoints();
    const Vec3& r = m_rare->rotation;
    return Mat4::translation({0, 0, m_rare->z}) * flat * Mat4::translation({anchor.x, anchor.y, 0}) * Mat4::rotationX(toRadians(r.x)) *
           Mat4::rotationY(toRadians(r.y)) * Mat4::rotationZ(toRadians(-r.z)) * Mat4::translation({-anchor.x, -anchor.y, 0});
}

Mat4 Node::getNodeToWorldTransform3D() const {
    Mat4 result = turnedToParent();
    for (Node* node = m_parent; node; node = node->m_parent) result = node->turnedToParent() * result;
    return result;
}

Affine Node::getNodeToWorldTransform() const {
    Affine result = getNodeToParentTransform();
    for (Node* node = m_parent; node; node = node->m_parent) result = node->getNodeToParentTransform() * result;
    return result;
}

static bool isTurned(const Node* node) {
    for (; node; node = node->getParent())
        if (node->getPositionZ() != 0 || node->getRotation3D().x != 0 || node->getRotation3D().y != 0) return true;
    return false;
}

Vec2 Node::convertToWorldSpace(const Vec2& point) const {
    if (!isTurned(this)) return getNodeToWorldTransform() * point;
    return Director::getInstance()->getCamera().project(getNodeToWorldTransform3D().transform({point.x, point.y, 0}));
}

Vec2 Node::convertToNodeSpace(const Vec2& point) const {
    if (!isTurned(this)) return getNodeToWorldTransform().inverted() * point;
    // Where the line of sight meets the node's plane.
    Mat4 toNode = getNodeToWorldTransform3D().inverted();
    Camera::Ray ray = Director::getInstance()->getCamera().rayThrough(point);
    Vec3 from = toNode.transform(ray.origin), to = toNode.transform(ray.origin + ray.direction);
    float t = from.z != to.z ? from.z / (from.z - to.z) : 0;
    return {from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t};
}

Vec2 Node::convertTouchToNodeSpace(Touch* touch) const { return convertToNodeSpace(touch->getLocation()); }

// --- tree

void Node::addChild(Node* child) { addChild(child, child->m_z, child->m_tag); }
void Node::addChild(Node* child, int z) { addChild(child, z, child->m_tag); }

void Node::addChild(Node* child, int z, int tag) {
    assert(child && !child->m_parent && child != this);
    child->m_z = z;
    child->m_tag = tag;
    if (!m_children.empty() && m_children.back()->m_z > z) m_childrenSorted = false;
    m_children.emplace_back(child);
    child->setParent(this);
    child->m_worldChanged = true;
    child->refreshShown();
    if (m_running) child->onEnter();
}

void Node::detach(Node* child, bool cleanup) {
    if (child->m_running) child->onExit();
    if (cleanup) child->cleanup();
    child->setParent(nullptr);
}

void Node::removeChild(Node* child, bool cleanup) {
    if (!child || child->m_parent != this) return;
    CCSafeObject<Node> kept = child;
    detach(child, cleanup);
    // After its callbacks, which may have changed the list.
    auto found = std::find(m_children.begin(), m_children.end(), child);
    if (found != m_children.end()) m_children.erase(found);
}

void Node::removeFromParentAndCleanup(bool cleanup) {
    if (m_parent) m_parent->removeChild(this, cleanup);
}

void Node::removeAllChildrenWithCleanup(bool cleanup) {
    auto children = std::move(m_children);
    m_children.clear();
    for (auto& child : children) detach(child, cleanup);
}

Node* Node::getChildByTag(int tag) const {
    for (auto& child : m_children)
        if (child->m_tag == tag) return child;
    return nullptr;
}

Node* Node::getChildByName(const std::string& name) const {
    for (auto& child : m_children)
        if (child->getName() == name) return child;
    return nullptr;
}

Node* Node::findByName(const std::string& name) {
    if (getName() == name) return this;
    for (auto& child : m_children)
        if (Node* found = child->findByName(name)) return found;
    return nullptr;
}

void Node::setLocalZOrder(int z) {
    if (m_z == z) return;
    m_z = z;
    if (!m_parent) return;
    // To the end of its equals, as if it were added now.
    auto& siblings = m_parent->m_children;
    auto self = std::find(siblings.begin(), siblings.end(), this);
    std::rotate(self, self + 1, siblings.end());
    m_parent->m_childrenSorted = false;
}

void Node::sortChildren() {
    if (m_childrenSorted) return;
    m_childrenSorted = true;
    std::stable_sort(m_children.begin(), m_children.end(), [](auto& a, auto& b) { return a->m_z < b->m_z; });
}

// --- looks

bool Node::hasVisibleParents() const {
    for (const Node* node = this; node; node = node->m_parent)
        if (!node->m_visible) return false;
    return true;
}

static Color3B multiplied(Color3B a, Color3B b) { return {uint8_t(a.r * b.r / 255), uint8_t(a.g * b.g / 255), uint8_t(a.b * b.b / 255)}; }

void Node::setColor(const Color3B& color) {
    m_color = color;
    updateDisplayedColor(m_parent && m_parent->m_cascadeColor ? m_parent->m_shownColor : Color3B());
}

void Node::setOpacity(uint8_t opacity) {
    m_opacity = opacity;
    updateDisplayedOpacity(m_parent && m_parent->m_cascadeOpacity ? m_parent->m_shownOpacity : 255);
}

void Node::updateDisplayedColor(const Color3B& parentColor) {
    m_shownColor = multiplied(m_color, parentColor);
    updateColor();
    if (m_cascadeColor)
        for (auto& child : m_children) child->updateDisplayedColor(m_shownColor);
}

void Node::updateDisplayedOpacity(uint8_t parentOpacity) {
    m_shownOpacity = uint8_t(m_opacity * parentOpacity / 255);
    updateColor();
    if (m_cascadeOpacity)
        for (auto& child : m_children) child->updateDisplayedOpacity(m_shownOpacity);
}

void Node::setCascadeColorEnabled(bool on) {
    if (m_cascadeColor == on) return;
    m_cascadeColor = on;
    for (auto& child : m_children) child->updateDisplayedColor(on ? m_shownColor : Color3B());
}

void Node::setCascadeOpacityEnabled(bool on) {
    if (m_cascadeOpacity == on) return;
    m_cascadeOpacity = on;
    for (auto& child : m_children) child->updateDisplayedOpacity(on ? m_shownOpacity : 255);
}

void Node::refreshShown() {
    Color3B color = m_parent->m_cascadeColor ? m_parent->m_shownColor : Color3B();
    uint8_t opacity = m_parent->m_cascadeOpacity ? m_parent->m_shownOpacity : 255;
    if (multiplied(m_color, color) != m_shownColor) updateDisplayedColor(color);
    if (uint8_t(m_opacity * opacity / 255) != m_shownOpacity) updateDisplayedOpacity(opacity);
}

// --- life

void Node::onEnter() {
    m_running = true;
    // A child may add or remove others.
    forEachOfSnapshot(m_children, [this](Node* child) {
        if (child->m_parent == this && !child->m_running) child->onEnter();
    });
    Scheduler::getInstance().resumeTarget(this);
    ActionManager::getInstance().resumeTarget(this);
    if (m_hasListeners) EventDispatcher::getInstance().resumeEventListenersForTarget(this);
}

void Node::onExit() {
    Scheduler::getInstance().pauseTarget(this);
    ActionManager::getInstance().pauseTarget(this);
    if (m_hasListeners) EventDispatcher::getInstance().pauseEventListenersForTarget(this);
    m_running = false;
    forEachOfSnapshot(m_children, [](Node* child) {
        if (child->m_running) child->onExit();
    });
}

void Node::cleanup() {
    stopAllActions();
    unscheduleAllCallbacks();
    forEachOfSnapshot(m_children, [](Node* child) { child->cleanup(); });
}

void Node::scheduleUpdate(int priority) {
    Scheduler::getInstance().scheduleUpdate(this, priority, [this](float time) { update(time); }, !m_running);
}

// --- drawing

void Node::visitChildren(Renderer& renderer, const Affine& transform, bool moved, bool below) {
    // Nodes lie anywhere in memory: the next ones are asked for while this one is drawn.
    // And the sines of the next are worked out early, so that its drawing needn't wait for them.
    for (size_t i = 0; i < m_children.size(); ++i) {
        if (i + 12 < m_children.size()) {
            const char* later = reinterpret_cast<const char*>(m_children[i + 12].get());
#pragma GCC unroll 8
            for (size_t line = 0; line < sizeof(Node) + 128; line += 64) __builtin_prefetch(later + line);  // with the fields of a sprite
            if (const Node* next = m_children[i + 2]; next->m_placeChanged && next->m_visible) next->updateToParent();
        }
        Node* child = m_children[i];
        if ((child->m_z < 0) == below) child->visit(renderer, transform, moved);
    }
}

// Once for each node and frame. Most are plain leaves, which need no call but the last.
void Node::visit(Renderer& renderer, const Affine& parent, bool moved) {
    if (m_placeChanged || !m_visible || m_turned || !m_children.empty() || m_globalZ != 0) return visitAnyhow(renderer, parent, moved);
    if (moved || m_worldChanged) {
        m_toWorld = parent * m_toParent;
        m_worldChanged = false;
    }
    draw(renderer, m_toWorld);
}

[[gnu::noinline]] void Node::visitAnyhow(Renderer& renderer, const Affine& parent, bool moved) {
    if (!m_visible) {
        // Its ancestors may have moved by the time it shows again.
        m_worldChanged |= moved;
        return;
    }
    if (m_turned) return visitTurned(renderer, parent);
    const Affine& transform = worldTransform(parent, moved);
    if (m_children.empty()) return drawSelf(renderer, transform);
    sortChildren();
    if (m_children.front()->m_z < 0) visitChildren(renderer, transform, moved, true);
    drawSelf(renderer, transform);
    visitChildren(renderer, transform, moved, false);
}

inline void Node::drawSelf(Renderer& renderer, const Affine& transform) {
    if (m_globalZ == 0) return draw(renderer, transform);
    renderer.setGlobalZ(m_globalZ);
    draw(renderer, transform);
    renderer.setGlobalZ(0);
}

// All below is drawn flat in a space of its own.
void Node::visitTurned(Renderer& renderer, const Affine& parent) {
    Director* director = Director::getInstance();
    Mat4 toPlane = Mat4::from(parent) * turnedToParent();
    if (renderer.isPlain()) {
        Size window = director->getWinSize();
        toPlane = Mat4::orthographic(window.width, window.height).inverted() * director->getCamera().getViewProjection() * toPlane;
    }
    renderer.pushSpace(toPlane);
    sortChildren();
    visitChildren(renderer, Affine(), false, true);
    drawSelf(renderer, Affine());
    visitChildren(renderer, Affine(), false, false);
    renderer.popSpace();
}

// --- actions

Action* Node::runAction(Action* action) {
    ActionManager::getInstance().addAction(action, this, !m_running);
    return action;
}
void Node::stopAction(Action* action) { ActionManager::getInstance().removeAction(action, this); }
void Node::stopActionByTag(int tag) { ActionManager::getInstance().removeAction(getActionByTag(tag), this); }
void Node::stopAllActions() {
    if (m_actionSlot >= 0) ActionManager::getInstance().removeAllActionsFromTarget(this);
}
Action* Node::getActionByTag(int tag) const { return ActionManager::getInstance().getActionByTag(tag, this); }
size_t Node::getNumberOfRunningActions() const { return ActionManager::getInstance().getNumberOfRunningActions(this); }
