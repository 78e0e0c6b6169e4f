#include "ClipNodes.h"

CCClipSprite* CCClipSprite::createWithSpriteFrame(SpriteFrame* frame) {
    if (!frame) return nullptr;
    auto* sprite = autoreleased(new CCClipSprite());
    return sprite->initWithSpriteFrame(frame) ? sprite : nullptr;
}

void CCClipSprite::visit(Renderer& renderer, const Affine& parent, bool moved) {
    if (m_direction == whole || !isVisible()) return Sprite::visit(renderer, parent, moved);
    Rect part{{}, getContentSize()};
    if (std::abs(m_direction) == 1) part.size.width *= m_progressX;
    else part.size.height *= m_progressY;
    if (m_direction == fromRight) part.origin.x = getContentSize().width - part.size.width;
    if (m_direction == fromTop) part.origin.y = getContentSize().height - part.size.height;
    renderer.pushClip((parent * getNodeToParentTransform()).bounds(part));
    Sprite::visit(renderer, parent, moved);
    renderer.popClip();
}

static StencilNode* clipTo(std::vector<Vec2> points, const Size& size, const Vec2& position) {
    StencilNode* node = StencilNode::create(DrawPolygon::create(std::move(points)));
    node->setContentSize(size);
    node->setAnchorPoint(kAnchorMiddle);
    node->setPosition(position);
    return node;
}

StencilNode* ClippingNodeExt::createRect(const Size& size, const Vec2& position) {
    return clipTo({{0, 0}, {size.width, 0}, {size.width, size.height}, {0, size.height}}, size, position);
}

StencilNode* ClippingNodeExt::createCircle(const Size& size, const Vec2& position) {
    std::vector<Vec2> points(100);
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = Vec2(std::cos(float(i) * kPi / 50), std::sin(float(i) * kPi / 50)) * (size.width / 2);
    return clipTo(std::move(points), size, position);
}
