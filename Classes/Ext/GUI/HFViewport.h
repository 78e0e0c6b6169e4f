#pragma once
// The camera of the scrolling scenes: it moves and scales a node as fingers drag and pinch, keeps it inside the scene, and tells the
// scene about each step in the node's own coordinates. A node that leans out of the screen's plane works the same way.
#include "engine/scene/scene.h"
#include <map>

class ITouchDelegate {
public:
    virtual ~ITouchDelegate() = default;
    virtual bool onBeginScroll(const Vec2&) { return true; }
    virtual void onStepScroll(const Vec2&, const Vec2& /*since the drag began*/) {}
    virtual void onEndScroll(const Vec2&) {}
    virtual void onSingleTouchBegin(const Vec2&) {}
    virtual void onSingleTouchEnd(const Vec2&) {}          // a tap
    virtual void onBeginZoom(const Vec2&, const Vec2&) {}  // window points of both fingers
    virtual void onStepZoom(const Vec2&, const Vec2&) {}
    virtual void onSetScale(float) {}
    virtual void onEndZoom(float /*where the scale will rest*/) {}
    virtual void autoMoveEnd() {}
    virtual void onZoomLimit(bool, const Vec2&) {}  // the scenes' own; the camera never calls it
    virtual void onSingleTouchBegin(Touch*) {}
    virtual void onSingleTouchEnd(Touch*) {}
    // A drag begins beyond the end of the scene; true takes the gesture over.
    virtual bool onLeftEdge() { return false; }
    virtual bool onRightEdge() { return false; }
};

enum TouchMode { kTouchIdle = 0, kTouchDrag = 1, kTouchMoving = 3, kTouchPinch = 4, kTouchSettling = 5 };

// Between a node's own points and its parent's.
inline Vec2 getParentNodeSpace(Node* node, const Vec2& point) { return node->getNodeToParentTransform() * point; }
inline Vec2 getNodeSpaceFromParent(Node* node, const Vec2& point) { return node->getNodeToParentTransform().inverted() * point; }

class HFViewport : public Layer {
public:
    static HFViewport* create() { return createNode<HFViewport>(); }
    bool init() override;
    void onEnter() override;
    void onExit() override;
    void update(float) override { updateLinkNode(); }

    // What the scene sets. Scene size and bound are in the target's own points.
    void setViewPortTarget(Node* node) { viewPortTarget = node; }
    void addViewPortTarget(Node* node);  // further ones follow the first as layers of a parallax
    void setSceneSize(int width, int height) { sceneSize = {float(width), float(height)}; }
    void setWorldBound(const Rect& bound) { worldBound = bound; }
    static constexpr double kLowRest = 1.2;  // a pinch bounces back to so many times the least zoom
    void setZoomLimitationMin(float scale) { zoomLimitationMin = scale; }
    void setZoomLimitationMax(float scale) { zoomLimitationMax = scale; }

    // Moves by the program.
    void updatePosition(Vec2 position, bool animated = false, float duration = 0, bool bound = false);
    void scrollTo(Vec2 position, std::function<void()> done = nullptr, bool animated = true);  // a coordinate above 0 stays as it is
    void centOnPoint(const Vec2& point, bool animated);
    void applyZoom(float scale);
    void doAutoZoom(const Vec2& windowPoint);  // back to scale 1 and the corner
    void changeSceneZoom();                    // away from the scene that is left
    void unscheduleAll();
    void carryAlong(const Vec2& shift);  // the scene has moved its target so far, and its ground within it the other way

    bool boundPos(Vec2& position);
    float getMinZoom() const;  // the smallest that still fills the window
    Vec2 getTargetNodeCoordinateByViewCoordinate(const Vec2& point) const;
    Vec2 getCurrentCenterGridPoint() const;

    void onTouchesBegan(const std::vector<Touch*>& touches, Event*) override;
    void onTouchesMoved(const std::vector<Touch*>& touches, Event*) override;
    void onTouchesEnded(const std::vector<Touch*>& touches, Event*) override;
    void onTouchesCancelled(const std::vector<Touch*>& touches, Event* event) override;

    ITouchDelegate* touchDelegate = nullptr;
    float curZoomScale = 1, zoomLimitationMin = 0, zoomLimitationMax = 0;  // it rests between 1.2 x min and 0.8 x max
    int viewTouchMode = kTouchIdle;
    bool forceStopScroll = false, movable = true;  // a camera that can't be dragged zooms about the window's middle
    bool inertiaEnabled = true, zoomBounceEnabled = true, zoomEnabled = true;
    bool moveLocked = false, isDiamondBound = false;             // diamond: the corners of an isometric map are cut off
    bool touchable = true, is3DMode = false, isAutoZoom = true;  // for the scenes to note
    int maxInertiaSpeedX = 0, maxInertiaSpeedY = 0;              // points a frame; 0: any

    // --- for features to come; nobody uses these yet
    Node* getViewPortTarget() const { return viewPortTarget; }
    const Rect& getWorldBound() const { return worldBound; }
    float getZoomLimitationMin() const { return zoomLimitationMin; }
    float getZoomLimitationMax() const { return zoomLimitationMax; }
    void setMovable(bool on) { movable = on; }
    bool getMovable() const { return movable; }
    void setForceStopScroll(bool stop) { forceStopScroll = stop; }
    bool getForceStopScroll() const { return forceStopScroll; }
    void setTouchable(bool on) { touchable = on; }
    bool getTouchable() const { return touchable; }
    void setIsAutoZoom(bool on) { isAutoZoom = on; }
    bool getIsAutoZoom() const { return isAutoZoom; }
    void setCurZoomScale(float scale) { curZoomScale = scale; }
    float getCurZoomScale() const { return curZoomScale; }
    void setMapSize(const Size& size) { mapSize = size; }
    Size getMapSize() const { return mapSize * curZoomScale; }
    ITouchDelegate* getTouchDelegate() const { return touchDelegate; }
    const std::map<int, Vec2>& getFingerMap() const { return fingerMap; }
    void setViewTouchMode(int mode) { viewTouchMode = mode; }
    int getViewTouchMode() const { return viewTouchMode; }
    bool getIsScrollBegan() const { return isScrollBegan; }
    bool getIsProcessingScroll() const { return isScrollBegan; }
    bool getIsProcessingZoom() const { return isProcessingZoom; }
    void scrollBy(const Vec2& delta, std::function<void()> done, float duration);  // below 0 seconds: at once
    void scrollToSmooth(Vec2 position, std::function<void()> done, float duration);
    void alignWithTargetCenter();
    void shakeViewport(float strength, float duration);
    Rect getWindowRect(Node* node) const;  // the window in a linked node's space

private:
    bool canDrag() const { return !forceStopScroll && movable; }
    float lowRest() const { return float(kLowRest * zoomLimitationMin); }
    float highRest() const { return float(0.8 * zoomLimitationMax); }
    Vec2 inTarget(Touch* touch) const;
    Vec2 toParent(const Vec2& windowPoint) const;
    bool isInDeadZone(Touch* touch) const;
    void reInitWindowSize();
    void clampToScene(Vec2& position) const;
    void moveTarget(const Vec2& position, FiniteTimeAction* move, std::function<void()> done);
    void updateLinkNode();
    void forgetFingers();
    void applyPos(const Vec2& delta);
    bool stepScroll(Touch* touch);
    void beginScroll(Touch* touch);
    void endScroll(Touch* touch);
    void beginZoom(const Vec2& a, const Vec2& b);
    void stepZoom(const Vec2& a, const Vec2& b);
    void endZoom();
    bool slowDown();  // true: at rest
    void intervalMove(float);
    void intervalZoom(float);
    void zoomInOut(float);

    CCSafeObject<Node> viewPortTarget;
    Size sceneSize, mapSize;
    Rect worldBound;
    std::map<int, Vec2> fingerMap, m_fingers;  // window points when they went down, and now
    Vec2 scrollStartPoint, operationStartPostition, touchDownPoint, lastTouchPoint, scrollVelocity;
    Vec2 WSZoomCenter, NSZoomCenter;  // the pinch's middle, in the target's parent and in the target
    float zoomFingersDistance = 1, zoomOldScale = 1, bounceZoomStep = 0, autoZoomStep = 0;
    Vec2 autoZoomVelocity, positionHigh, positionLowNeg;
    bool isScrollBegan = false, touchMoved = false, atLeftLimit = false, atRightLimit = false, edgeHandled = false;
    bool isProcessingZoom = false, zoomEndPending = false, autoZoomActive = false, m_pinched = false;
    double lastMoveTime = 0;

    std::vector<CCSafeObject<Node>> linkNodes;
    std::map<Node*, Rect> linkWindowRects;
    float cachedScale = 0;
    Vec2 cachedPosition;
};
