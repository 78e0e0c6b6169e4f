#pragma once
// A picture that nodes are drawn into; it keeps its content. Shown by its sprite.
#include "engine/scene/sprite.h"

class RenderTexture : public Node {
public:
    static RenderTexture* create(int width, int height);  // points; the position is that of the middle
    Sprite* getSprite() const { return m_sprite; }

    // Both are carried out, in order, when the node is next drawn.
    void clear(float r, float g, float b, float a);
    void draw(Node* node);  // as it stands, from the texture's lower left corner
    using Node::draw;
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;
    std::shared_ptr<Pixels> readPixels() const;  // null without a real back end, or before the first frame

private:
    struct Job {
        CCSafeObject<Node> node;
        Color4F color;
    };
    std::vector<Job> m_jobs;
    CCSafeObject<Sprite> m_sprite;
};
