#pragma once
// Hides what its children draw outside a rectangle or a polygon. Rectangles nest: the inner one shows only what the outer one shows.
#include "engine/scene/node.h"

class ClipNode : public Node {  // to its own content size, turned rectangles to the box around them
public:
    static ClipNode* create(Size size = {});
    void setClippingEnabled(bool on) { m_clipping = on; }
    bool isClippingEnabled() const { return m_clipping; }
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;

private:
    bool m_clipping = true;
};

class StencilNode : public Node {  // to what another node draws; not nested
public:
    static StencilNode* create(Node* stencil);
    void setInverted(bool inverted) { m_inverted = inverted; }
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;

private:
    CCSafeObject<Node> m_stencil;
    bool m_inverted = false;
};

class DrawPolygon : public Node {  // filled, convex
public:
    static DrawPolygon* create(std::vector<Vec2> points, Color4B color = {});
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    std::vector<Vec2> m_points;
};

// Does a clip around the node hide this point of the window? What is scrolled out of a list hears no finger.
bool isClippedAway(const Node* node, Vec2 worldPoint);
