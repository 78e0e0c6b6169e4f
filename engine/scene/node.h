#pragma once
// The tree of what is on screen. A node places itself in its parent; children with a z below 0 are drawn before it, the others after
// it, equal ones in the order in which they were added.
// Removing a node with cleanup (the default) ends its timers and actions; without, it keeps them, paused, until it comes back.
#include "engine/base/geometry.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include "engine/scene/scheduler.h"
#include <functional>
#include <memory>
#include <string>
#include <vector>

class Node : public Ref {
public:
    static Node* create() { return autoreleased(new Node()); }
    Node();
    ~Node() override;
    virtual bool init() { return true; }

    // Place. Angles in degrees, clockwise.
    virtual void setPosition(const Vec2& position);
    void setPosition(float x, float y) { setPosition(Vec2(x, y)); }
    void setPositionX(float x) { setPosition(Vec2(x, m_position.y)); }
    void setPositionY(float y) { setPosition(Vec2(m_position.x, y)); }
    const Vec2& getPosition() const { return m_position; }
    float getPositionX() const { return m_position.x; }
    float getPositionY() const { return m_position.y; }
    virtual void setScale(float scale) {
        setScaleX(scale);
        setScaleY(scale);
    }
    virtual void setScaleX(float scale) {
        m_scaleX = scale;
        placed();
    }
    virtual void setScaleY(float scale) {
        m_scaleY = scale;
        placed();
    }
    float getScale() const { return m_scaleX; }
    float getScaleX() const { return m_scaleX; }
    float getScaleY() const { return m_scaleY; }
    void setRotation(float degrees) {
        m_rotation = degrees;
        placed();
    }
    float getRotation() const { return m_rotation; }
    void setSkewX(float degrees) { setSkew({degrees, getSkewY()}); }
    void setSkewY(float degrees) { setSkew({getSkewX(), degrees}); }
    float getSkewX() const { return m_skewed ? m_rare->skew.x : 0; }
    float getSkewY() const { return m_skewed ? m_rare->skew.y : 0; }
    virtual void setAnchorPoint(const Vec2& anchor) {
        m_anchor = anchor;
        m_placeChanged = true;
    }
    const Vec2& getAnchorPoint() const { return m_anchor; }
    Vec2 getAnchorPointInPoints() const { return {m_size.width * m_anchor.x, m_size.height * m_anchor.y}; }
    // Layers turn and scale about their anchor, but their corner stands at the position.
    void ignoreAnchorPointForPosition(bool ignore) {
        m_ignoreAnchor = ignore;
        placed();
    }
    bool isIgnoreAnchorPointForPosition() const { return m_ignoreAnchor; }
    virtual void setContentSize(const Size& size) {
        m_size = size;
        m_placeChanged = true;
    }
    virtual const Size& getContentSize() const { return m_size; }
    // Out of the plane, in degrees about x, y and z. What hangs below is drawn through the perspective view.
    void setRotation3D(const Vec3& degrees);
    Vec3 getRotation3D() const;
    void setPositionZ(float z);
    float getPositionZ() const;

    // Tree.
    virtual void addChild(Node* child, int z, int tag);
    void addChild(Node* child, int z);
    void addChild(Node* child);
    virtual void removeChild(Node* child, bool cleanup = true);
    void removeChildByTag(int tag, bool cleanup = true) { removeChild(getChildByTag(tag), cleanup); }
    virtual void removeFromParent() { removeFromParentAndCleanup(true); }
    void removeFromParentAndCleanup(bool cleanup);
    virtual void removeAllChildrenWithCleanup(bool cleanup);
    void removeAllChildren() { removeAllChildrenWithCleanup(true); }
    const std::vector<CCSafeObject<Node>>& getChildren() const { return m_children; }
    size_t getChildrenCount() const { return m_children.size(); }
    Node* getChildByTag(int tag) const;
    Node* getChildByName(const std::string& name) const;
    Node* findByName(const std::string& name);  // itself or the first below it, depth first
    Node* getParent() const { return m_parent; }
    virtual void setParent(Node* parent) { m_parent = parent; }
    void setLocalZOrder(int z);
    int getLocalZOrder() const { return m_z; }
    void setGlobalZOrder(float z) { m_globalZ = z; }
    float getGlobalZOrder() const { return m_globalZ; }
    void setTag(int tag) { m_tag = tag; }
    int getTag() const { return m_tag; }
    virtual std::string getName() const { return m_rare ? m_rare->name : std::string(); }
    virtual void setName(const std::string& name) { rare().name = name; }

    // Looks.
    virtual void setVisible(bool visible) { m_visible = visible; }
    bool isVisible() const { return m_visible; }
    bool hasVisibleParents() const;  // itself included
    virtual void setColor(const Color3B& color);
    Color3B getColor() const { return m_color; }
    Color3B getDisplayedColor() const { return m_shownColor; }
    virtual void setOpacity(uint8_t opacity);
    uint8_t getOpacity() const { return m_opacity; }
    uint8_t getDisplayedOpacity() const { return m_shownOpacity; }
    // Opacity goes down the tree unless switched off, so fading a window fades its labels; colour only when switched on.
    virtual void setCascadeOpacityEnabled(bool on);
    virtual void setCascadeColorEnabled(bool on);
    virtual void updateDisplayedColor(const Color3B& parentColor);
    virtual void updateDisplayedOpacity(uint8_t parentOpacity);
    virtual void setOpacityModifyRGB(bool) {}  // colours are premultiplied always
    virtual void updateColor() {}              // after a change of the displayed colour or opacity

    // Life.
    virtual void onEnter();
    virtual void onExit();
    virtual void cleanup();  // ends timers and actions, here and below
    bool isRunning() const { return m_running; }
    virtual bool isGliding() const { return false; }  // a thrown list: the finger that stops it means nothing within
    virtual void update(float) {}
    // Run once each, in order, when the node is destroyed: what was loaded for its lifetime is given back so.
    void addEndCallback(std::function<void()> callback) { rare().endCallbacks.push_back(std::move(callback)); }

    // Drawing.
    virtual void visit(Renderer& renderer, const Affine& parent, bool parentMoved);
    virtual void draw(Renderer&, const Affine&) {}

    // Conversions. World points are window points; they hold for turned nodes as well.
    const Affine& getNodeToParentTransform() const {
        if (m_placeChanged) updateToParent();
        return m_toParent;
    }
    Affine getNodeToWorldTransform() const;  // of the plane; of no use below a node that is turned out of it
    Vec2 convertToWorldSpace(const Vec2& nodePoint) const;
    Vec2 convertToNodeSpace(const Vec2& worldPoint) const;
    Vec2 convertToWorldSpaceAR(const Vec2& nodePoint) const { return convertToWorldSpace(nodePoint + getAnchorPointInPoints()); }
    Vec2 convertTouchToNodeSpace(Touch* touch) const;
    virtual Rect boundingBox() const { return getNodeToParentTransform().bounds({{}, getContentSize()}); }  // in the parent's space
    Mat4 getNodeToWorldTransform3D() const;

    // Actions and timers.
    Action* runAction(Action* action);
    void stopAction(Action* action);
    void stopActionByTag(int tag);
    void stopAllActions();
    Action* getActionByTag(int tag) const;
    size_t getNumberOfRunningActions() const;

    template <class T> void schedule(void (T::*method)(float), float interval = 0, unsigned repeats = Scheduler::kForever,
                                     float delay = 0) {
        Scheduler::getInstance().schedule(static_cast<T*>(this), method, interval, repeats, delay, !m_running);
    }
    template <class T> void scheduleOnce(void (T::*method)(float), float delay) { schedule(method, 0, 0, delay); }
    template <class T> void unschedule(void (T::*method)(float)) { Scheduler::getInstance().unschedule(static_cast<T*>(this), method); }
    void schedule(std::function<void(float)> callback, const std::string& key, float interval = 0, unsigned repeats = Scheduler::kForever,
                  float delay = 0) {
        Scheduler::getInstance().schedule(this, key, std::move(callback), interval, repeats, delay, !m_running);
    }
    void scheduleOnce(std::function<void(float)> callback, float delay, const std::string& key) {
        schedule(std::move(callback), key, 0, 0, delay);
    }
    void unschedule(const std::string& key) { Scheduler::getInstance().unschedule(this, key); }
    void scheduleUpdate(int priority = 0);
    void unscheduleUpdate() { Scheduler::getInstance().unscheduleUpdate(this); }
    void unscheduleAllCallbacks() { Scheduler::getInstance().unscheduleAllForTarget(this); }

    // --- for features to come; nobody uses these yet
    bool isCascadeOpacityEnabled() const { return m_cascadeOpacity; }
    bool isCascadeColorEnabled() const { return m_cascadeColor; }

protected:
    void placed() { m_placeChanged = m_shapeChanged = true; }
    void sortChildren();
    void visitChildren(Renderer& renderer, const Affine& transform, bool moved, bool below);
    const Affine& worldTransform(const Affine& parent, bool& moved) {  // brings it up to date; `moved`: this or an ancestor moved
        if (moved || m_placeChanged || m_worldChanged) {
            m_toWorld = parent * getNodeToParentTransform();
            m_worldChanged = false;
            moved = true;
        }
        return m_toWorld;
    }
    void detach(Node* child, bool cleanup);

private:
    friend class ActionManager;
    friend class EventDispatcher;
    struct Rare {       // what few nodes have
        Vec3 rotation;  // out of the plane, with `m_turned`
        float z = 0;
        Vec2 skew;  // with `m_skewed`
        std::string name;
        std::vector<std::function<void()>> endCallbacks;
    };
    Rare& rare() {
        if (!m_rare) m_rare = std::make_unique<Rare>();
        return *m_rare;
    }
    void setSkew(Vec2 degrees);
    void updateToParent() const;
    Mat4 turnedToParent() const;
    void visitTurned(Renderer& renderer, const Affine& parent);
    void visitAnyhow(Renderer& renderer, const Affine& parent, bool moved);
    void drawSelf(Renderer& renderer, const Affine& transform);
    void turn();
    void refreshShown();

    // In the order of use: thousands of nodes are gone through in each frame, and memory is what that waits for.
    mutable bool m_placeChanged = true;  // m_toParent is old
    mutable bool m_shapeChanged = true;  // all of it, not only where it stands
    mutable bool m_worldChanged = true;  // m_toWorld is old
    bool m_visible = true, m_turned = false, m_skewed = false, m_ignoreAnchor = false, m_childrenSorted = true, m_running = false;
    int m_z = 0;
    float m_globalZ = 0;
    mutable Affine m_toParent;
    Affine m_toWorld;
    std::vector<CCSafeObject<Node>> m_children;
    float m_rotation = 0;
    Vec2 m_position, m_anchor;
    Size m_size;
    float m_scaleX = 1, m_scaleY = 1;
    Color3B m_color, m_shownColor;
    uint8_t m_opacity = 255, m_shownOpacity = 255;
    bool m_cascadeOpacity = true, m_cascadeColor = false, m_hasListeners = false;
    int m_tag = -1, m_actionSlot = -1;
    uint32_t m_touchMark = 0;
    Node* m_parent = nullptr;
    std::unique_ptr<Rare> m_rare;
};
