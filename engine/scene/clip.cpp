#include "clip.h"
#include "engine/gfx/renderer.h"

ClipNode* ClipNode::create(Size size) {
    auto* node = autoreleased(new ClipNode());
    node->setContentSize(size);
    return node;
}

void ClipNode::visit(Renderer& renderer, const Affine& parent, bool moved) {
    if (!isVisible() || !m_clipping) return Node::visit(renderer, parent, moved);
    Rect box;
    if (renderer.isPlain()) {
        box = (parent * getNodeToParentTransform()).bounds({{}, getContentSize()});
    } else {
        Vec2 a = convertToWorldSpace({}), b = convertToWorldSpace(getContentSize());
        box = {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
    }
    renderer.pushClip(box);
    Node::visit(renderer, parent, moved);
    renderer.popClip();
}

StencilNode* StencilNode::create(Node* stencil) {
    auto* node = autoreleased(new StencilNode());
    node->m_stencil = stencil;
    return node;
}

void StencilNode::visit(Renderer& renderer, const Affine& parent, bool moved) {
    if (!isVisible() || !m_stencil) return Node::visit(renderer, parent, moved);
    renderer.beginStencil(m_inverted);
    m_stencil->visit(renderer, parent * getNodeToParentTransform(), true);
    renderer.beginStencilContent();
    Node::visit(renderer, parent, moved);
    renderer.endStencil();
}

DrawPolygon* DrawPolygon::create(std::vector<Vec2> points, Color4B color) {
    auto* polygon = autoreleased(new DrawPolygon());
    polygon->m_points = std::move(points);
    polygon->setColor({color.r, color.g, color.b});
    polygon->setOpacity(color.a);
    return polygon;
}

void DrawPolygon::draw(Renderer& renderer, const Affine& transform) {
    uint32_t color = packColor(getDisplayedColor(), getDisplayedOpacity());
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    for (Vec2 point : m_points) {
        point = transform * point;
        vertices.push_back({point.x, point.y, 0.5f, 0.5f, color});
        if (vertices.size() > 2) {
            uint16_t last = uint16_t(vertices.size() - 1);
            indices.insert(indices.end(), {0, uint16_t(last - 1), last});
        }
    }
    renderer.triangles({}, vertices, indices);
}

bool isClippedAway(const Node* node, Vec2 worldPoint) {
    for (const Node* above = node->getParent(); above; above = above->getParent())
        if (auto* clip = dynamic_cast<const ClipNode*>(above); clip && clip->isClippingEnabled())
            if (!Rect({}, clip->getContentSize()).containsPoint(clip->convertToNodeSpace(worldPoint))) return true;
    return false;
}
