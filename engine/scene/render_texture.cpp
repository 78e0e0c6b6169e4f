/*
 * Queues clears and node drawings, then carries them out into a texture that a child sprite shows.
 * visit points the renderer at the texture, runs the queue, and only then visits the children, so
 * new content shows in the same frame. While the node is hidden the queue waits.
 */
#include "render_texture.h"
#include "director.h"

RenderTexture* RenderTexture::create(int width, int height) {
    auto* node = autoreleased(new RenderTexture());
    float scale = Director::getInstance()->getScale();
    // Whole pixels, rounded up: 101 points at scale 1.5 become 152 pixels.
    Texture* texture = Texture::createTarget(int(std::ceil(width * scale)), int(std::ceil(height * scale)));
    node->m_sprite = Sprite::createWithTexture(texture);
    node->m_sprite->setFlippedY(true);  // drawn from the bottom up
    node->m_sprite->setScale(1 / scale);
    node->addChild(node->m_sprite);
    node->clear(0, 0, 0, 0);
    return node;
}

void RenderTexture::clear(float r, float g, float b, float a) {
    // Nothing of what waits would be seen; frames that aren't drawn must not pile up jobs.
    m_jobs.clear();
    // A job without a node is a clear. Its colour is premultiplied: red 1 with alpha 0.5 is stored
    // as 0.5.
    m_jobs.push_back({nullptr, {r * a, g * a, b * a, a}});
}
void RenderTexture::draw(Node* node) { m_jobs.push_back({node, {}}); }

void RenderTexture::visit(Renderer& renderer, const Affine& parent, bool moved) {
    if (isVisible() && !m_jobs.empty()) {
        Texture* target = m_sprite->getTexture();
        float scale = m_sprite->getScale();
        renderer.pushTarget(target, {target->getPixelsWide() * scale, target->getPixelsHigh() * scale});
        // Taken out first, because a visited node may queue new jobs here; those wait for the next
        // visit.
        auto jobs = std::move(m_jobs);
        m_jobs.clear();
        for (auto& job : jobs) {
            if (job.node) job.node->visit(renderer, Affine(), true);
            else renderer.clear(job.color);
        }
        renderer.popTarget();
    }
    Node::visit(renderer, parent, moved);
}

std::shared_ptr<Pixels> RenderTexture::readPixels() const {
    DrawBackend* backend = Director::getInstance()->getBackend();
    return backend ? backend->readTexture(m_sprite->getTexture()) : nullptr;
}
