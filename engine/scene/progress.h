#pragma once
// Shows a part of a sprite: a pie that opens clockwise from the top, or a bar.
#include "engine/scene/sprite.h"

class ProgressTimer : public Node {
public:
    enum class Type { radial, bar };
    static ProgressTimer* create(Sprite* sprite);
    void setType(Type type) { m_type = type; }
    void setPercentage(float percentage) { m_percentage = std::clamp(percentage, 0.f, 100.f); }
    float getPercentage() const { return m_percentage; }
    void setMidpoint(Vec2 point) { m_midpoint = {std::clamp(point.x, 0.f, 1.f), std::clamp(point.y, 0.f, 1.f)}; }
    void setBarChangeRate(Vec2 rate) { m_rate = rate; }  // (1, 0) grows along x only
    void setReverseDirection(bool reverse) { m_reverse = reverse; }
    void setSprite(Sprite* sprite);
    Sprite* getSprite() const { return m_sprite; }
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    void drawBar(Renderer& renderer, const Affine& transform);
    void drawPie(Renderer& renderer, const Affine& transform);
    Type m_type = Type::radial;
    float m_percentage = 0;
    Vec2 m_midpoint = kAnchorMiddle, m_rate{1, 1};
    bool m_reverse = false;
    CCSafeObject<Sprite> m_sprite;
};
