#pragma once
// A window onto something larger. It claims touches but doesn't swallow them, so rows and the window behind hear the same drag.
// The offset is the place of the content's lower left corner: a list at its top stands at `minContainerOffset`, at its end at 0.
#include "engine/scene/clip.h"
#include "engine/scene/scene.h"

class ScrollViewDelegate {
public:
    virtual ~ScrollViewDelegate() = default;
    virtual void scrollViewDidScroll(ScrollView*) {}
    virtual void scrollViewDidZoom(ScrollView*) {}  // nothing zooms yet
};

class ScrollView : public Layer {
public:
    enum Direction { horizontal = 0, vertical = 1, both = 2 };
    static ScrollView* create() { return create(Size(200, 200)); }
    static ScrollView* create(Size viewSize, Node* container = nullptr) { return createNode<ScrollView>(viewSize, container); }
    bool init() override { return initWithViewSize({200, 200}, nullptr); }
    virtual bool init(Size viewSize, Node* container) { return initWithViewSize(viewSize, container); }
    virtual bool initWithViewSize(Size viewSize, Node* container);
    static float screenHeightRatio();  // of this window to the one that layouts were drawn for, 1136 high

    void setDirection(int direction) { m_direction = Direction(direction); }
    Direction getDirection() const { return m_direction; }
    virtual void setViewSize(Size size);
    Size getViewSize() const { return m_viewSize; }
    // The size is the content's; in the parent the view takes up its view size.
    void setContentSize(const Size& size) override;
    const Size& getContentSize() const override;
    Rect boundingBox() const override;
    void setContainer(Node* container);
    Node* getContainer() const { return m_container; }
    void addChild(Node* child, int z, int tag) override;  // goes into the container, and keeps its anchor
    using Layer::addChild;
    void removeChild(Node* child, bool cleanup = true) override;
    void removeAllChildrenWithCleanup(bool cleanup) override;

    virtual void setContentOffset(Vec2 offset, bool animated = false);
    virtual void setContentOffsetInDuration(Vec2 offset, float seconds);
    Vec2 getContentOffset() const;
    virtual Vec2 minContainerOffset();
    virtual Vec2 maxContainerOffset();
    Vec2 clampedOffset(Vec2 offset);  // what is smaller than the view rests at its top left

    void setBounceable(bool bounceable);                                // off: stops where it is, and from then on dead at its ends
    void setMomentumCapped(bool capped) { m_momentumCapped = capped; }  // past an end, 10 points a step at most
    void setClippingToBounds(bool clip);
    void setDelegate(ScrollViewDelegate* delegate) { m_scrollDelegate = delegate; }

    bool isDragging() const { return m_dragging; }
    bool isGliding() const override;
    // Would a finger that moved so far scroll this?
    virtual bool wantsDrag(Vec2 distance) const;

    bool onTouchBegan(Touch*, Event*) override;
    void onTouchMoved(Touch*, Event*) override;
    void onTouchEnded(Touch*, Event*) override;
    void onTouchCancelled(Touch*, Event*) override;
    void onExit() override;

    // --- for features to come; nobody uses these yet
    bool isNodeVisible(Node* node) const;  // does a part of it lie in the view?

protected:
    virtual void scrolled();  // the offset changed
    bool holdsTouch(Touch* touch) const;
    void stopMoving();         // momentum and animated offsets
    void shiftGlide(float y);  // the offsets of all content have changed by so much: an animated one still ends at the same content

    std::vector<CCSafeObject<Touch>> m_touches;
    bool m_dragging = false, m_touchMoved = false;
    bool m_caught = false;  // the touch stopped a moving list: no tap
    Vec2 m_touchPoint;      // of the last move

private:
    struct Sample {
        double time;
        Vec2 point;
    };  // where the finger was
    void place(Vec2 offset);
    void move(float seconds);
    void coast(float seconds);
    void settle();  // back to the nearest end
    Vec2 alongDirection(Vec2 distance) const;

    Direction m_direction = both;
    Size m_viewSize;
    CCSafeObject<ClipNode> m_clip;  // a child; the container hangs in it
    CCSafeObject<Node> m_container;
    ScrollViewDelegate* m_scrollDelegate = nullptr;
    bool m_bounceable = true, m_momentumCapped = true, m_clips = true;
    std::vector<Sample> m_trail;
    Vec2 m_speed;  // points a second
    struct Glide {
        Vec2 from, to;
        float length = 0, time = 0;
    } m_glide;
};

// A drag that began on the node and wants to scroll the list around it: true once, and from then on the touch belongs to what lies below.
bool yieldToList(Node* node, Touch* touch, bool isSwallowed);  // if not, they have it already
