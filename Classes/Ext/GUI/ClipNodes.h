#pragma once
// Pictures that show only a part of themselves.
#include "engine/scene/clip.h"
#include "engine/scene/sprite.h"

// Clips its children to its own rectangle, and to that of any clip around it.
class CCClipNode : public ClipNode {
public:
    static CCClipNode* create(const Size& size) {
        auto* node = autoreleased(new CCClipNode());
        node->setContentSize(size);
        return node;
    }
    static CCClipNode* create(float width, float height) { return create(Size(width, height)); }
};

// Reveals a share of itself.
class CCClipSprite : public Sprite {
public:
    static CCClipSprite* createWithSpriteFrame(SpriteFrame* frame);  // null for none
    enum Direction { whole = 0, fromLeft = 1, fromRight = -1, fromBottom = 2, fromTop = -2 };
    virtual void setProgressDirection(int direction) { m_direction = direction; }
    virtual int getProgressDirection() const { return m_direction; }
    virtual void setProgressX(float share) { m_progressX = share; }  // for left and right
    virtual float getProgressX() const { return m_progressX; }
    virtual void setProgressY(float share) { m_progressY = share; }  // for bottom and top
    virtual float getProgressY() const { return m_progressY; }
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;

private:
    int m_direction = whole;
    float m_progressX = 0, m_progressY = 0;
};

class ClippingNodeExt {
public:
    static StencilNode* createRect(const Size& size, const Vec2& position);
    static StencilNode* createCircle(const Size& size, const Vec2& position);  // around the node's lower left corner
};
