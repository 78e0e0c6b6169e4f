#pragma once
// Lines of footprints and arrows that flow from a start to a target: marches on the world map.
#include "engine/scene/sprite.h"
#include <cfloat>

constexpr float kNotSet = FLT_MIN;  // as height: the texture's; as speed: stands still

// A repeating texture laid from one point to another.
class FlowingLine : public Sprite {
public:
    void onEnter() override;
    void onExit() override;

protected:
    bool initLine(const std::string& texture);
    void lay(const Vec2& from, const Vec2& to);  // position, rotation, and as much of the texture as fits
    Vec2 m_start, m_end;
    float m_height = kNotSet, m_speed = kNotSet, m_scale = 1, m_halfWidth = 0, m_length = 0;
};

class CCPathSprite : public FlowingLine {
public:
    static CCPathSprite* create(const Vec2& start, const Vec2& end, const std::string& texture = {}, float speed = kNotSet,
                                float height = kNotSet);
    void update(float seconds) override;
};

// A line may be thousands of points long: only what the screen shows of it is drawn.
class CCLineBatchedSprite : public FlowingLine {
public:
    static constexpr int kTag = 121212;
    static CCLineBatchedSprite* create(const Vec2& start, const Vec2& end, float height = kNotSet, float speed = 40,
                                       const std::string& texture = {});
    void update(float seconds) override;
    static bool getCrossPoint(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, Vec2& out);
    static bool getSegmentIntersectPoint(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, Vec2& out);

private:
    float m_phase = 0;  // 0 to 1
};

class CCLineBatchedSpriteCell : public Sprite {  // a short strip
public:
    static CCLineBatchedSpriteCell* create(float speed, float stripWidth, const Rect& rect);
    void onEnter() override;
    void onExit() override;
    void update(float seconds) override;

    // --- for features to come; nobody uses these yet
    void setSpeed(float speed) { m_speed = speed; }

private:
    float m_speed = kNotSet, m_stripWidth = 1, m_phase = 0;
};

// The same flow with a frame of a sheet, whose texture can't repeat: a row of quads.
class CCLineSprite : public Node {
public:
    static CCLineSprite* create(SpriteFrame* frame, const Vec2& start, const Vec2& end, float height = kNotSet, float speed = kNotSet,
                                bool fade = false);
    void onEnter() override;
    void onExit() override;
    void update(float seconds) override;
    void draw(Renderer& renderer, const Affine& transform) override;

    // --- for features to come; nobody uses these yet
    bool changeUpdatingSpeed(float speed);  // true: it was that already

private:
    CCSafeObject<SpriteFrame> m_frame;
    float m_length = 0, m_speed = kNotSet, m_phase = 0, m_halfWidth = 0;  // length in points of the frame
    bool m_fade = false;
};

class CCLineBatchedLayer : public Node {
public:
    static CCLineBatchedLayer* create() { return createNode<CCLineBatchedLayer>(); }
};
