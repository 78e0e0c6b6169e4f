/*
 * Draws a part of a texture as one quad. The setters keep the texture, the part's rectangle,
 * whether it lies turned on the sheet, and how far trimming moved it. For drawing, picturePlace
 * says where the part lies in the node and picturePart which texture coordinates it takes; fill
 * joins the two into four vertices. ProgressTimer gets the same vertices through fillCorners and
 * cuts them further.
 */
#include "sprite.h"
#include "engine/base/log.h"

Sprite* Sprite::create(const std::string& file) { return createWithTexture(TextureCache::getInstance().addImage(file)); }

Sprite* Sprite::createWithSpriteFrameName(const std::string& name) {
    SpriteFrame* frame = SpriteFrameCache::getInstance().getSpriteFrameByName(name);
    if (!frame) logWarn("no picture {}", name);
    // A missing frame still gives a sprite, just one without a texture, so callers needn't check
    // for null on that account.
    return createWithSpriteFrame(frame);
}

Sprite* Sprite::createWithSpriteFrame(SpriteFrame* frame) {
    Sprite* sprite = autoreleased(new Sprite());
    return (frame ? sprite->initWithSpriteFrame(frame) : sprite->init()) ? sprite : nullptr;
}

Sprite* Sprite::createWithTexture(Texture* texture) {
    return texture ? createWithTexture(texture, {{}, texture->getContentSize()}) : create();
}

Sprite* Sprite::createWithTexture(Texture* texture, const Rect& rect) {
    Sprite* sprite = autoreleased(new Sprite());
    return sprite->initWithTexture(texture, rect) ? sprite : nullptr;
}

bool Sprite::init() {
    setAnchorPoint(kAnchorMiddle);
    return true;
}

bool Sprite::initWithTexture(Texture* texture, const Rect& rect, bool rotated) {
    setAnchorPoint(kAnchorMiddle);
    m_texture = texture;
    setTextureRect(rect, rotated);
    return true;
}

bool Sprite::initWithSpriteFrame(SpriteFrame* frame) {
    if (!initWithTexture(frame->getTexture(), frame->getRect(), frame->isRotated())) return false;
    // Sets the rectangle again, now with the untrimmed size and the offset that initWithTexture
    // doesn't know.
    setSpriteFrame(frame);
    return true;
}

void Sprite::setTexture(Texture* texture) {
    // The frame no longer describes what is shown. The rectangle stays, so a texture with another
    // layout needs setTextureRect as well.
    m_frame = nullptr;
    m_texture = texture;
}

void Sprite::setTextureRect(const Rect& rect, bool rotated, Size untrimmed) {
    m_rect = rect;
    m_rotated = rotated;
    m_trim = {};
    // Without an untrimmed size the content is as large as the part itself.
    setContentSize(untrimmed == Size() ? rect.size : untrimmed);
}

void Sprite::setSpriteFrame(SpriteFrame* frame) {
    if (!frame) return;
    m_texture = frame->getTexture();
    setTextureRect(frame->getRect(), frame->isRotated(), frame->getOriginalSize());
    // Must come after setTextureRect, which resets the offset.
    m_trim = frame->getOffset();
    m_frame = frame;
}

void Sprite::setSpriteFrame(const std::string& name) {
    if (SpriteFrame* frame = SpriteFrameCache::getInstance().getSpriteFrameByName(name)) setSpriteFrame(frame);
    else logWarn("no picture {}", name);
}

void Sprite::setGray(bool gray) {
    m_gray = gray;
    // Chosen for the texture of this moment: after a change to one with or without a separate
    // alpha texture, call this again. It also replaces a program set by setProgram, and false goes
    // back to the usual one.
    m_program = !gray ? nullptr : m_texture && m_texture->getAlphaTexture() ? programs::grayWithAlpha() : programs::gray();
}

Rect Sprite::picturePlace() const {
    const Size& content = Node::getContentSize();
    // Flipping mirrors the offset too. Content 100 x 60, part 80 x 40 and offset (5, 0) put the
    // corner at (15, 10), flipped in x at (5, 10).
    Vec2 trim{m_flipX ? -m_trim.x : m_trim.x, m_flipY ? -m_trim.y : m_trim.y};
    return {Vec2((content.width - m_rect.size.width) / 2, (content.height - m_rect.size.height) / 2) + trim, m_rect.size};
}

Rect Sprite::picturePart() const {
    if (!m_texture) return {0, 0, 1, 1};
    auto [w, h] = m_texture->getTexel();
    // The rectangle holds the upright size; a turned 80 x 40 picture covers 40 x 80 on the sheet.
    Size size = m_rotated ? Size(m_rect.size.height, m_rect.size.width) : m_rect.size;
    Rect part{m_rect.origin.x * w, m_rect.origin.y * h, size.width * w, size.height * h};
    // On a turned frame the picture's width runs down the texture.
    if (m_rotated ? m_flipY : m_flipX) part = {part.getMaxX(), part.getMinY(), -part.size.width, part.size.height};
    // A flip starts at the far edge with a negative size: 0.2 to 0.5 becomes 0.5 with -0.3. That
    // way fill reads the two edges swapped and needs no case for flips.
    if (m_rotated ? m_flipX : m_flipY) part = {part.getMinX(), part.getMaxY(), part.size.width, -part.size.height};
    return part;
}

// Where the picture's lower left corner and its two edges lie.
struct Sprite::Edges {
    Vec2 origin, right, up;
    Edges(const Affine& t, const Rect& place)
        : origin(t * place.origin), right(t.a * place.size.width, t.b * place.size.width),
          up(t.c * place.size.height, t.d * place.size.height) {}
    // The upright box around the possibly turned picture. An edge that points left or down moves
    // the corner by its negative part: origin x 20 with a right edge of -10 gives a box from 10 to
    // 20.
    Rect bounds() const {
        return {origin.x + std::min(0.f, right.x) + std::min(0.f, up.x),
                origin.y + std::min(0.f, right.y) + std::min(0.f, up.y),
                std::abs(right.x) + std::abs(up.x),
                std::abs(right.y) + std::abs(up.y)};
    }
};

inline void Sprite::fill(Vertex* corner, const Edges& edges, uint32_t color) const {
    Rect part = picturePart();
    // Texture rows count downwards, so the picture's lower corners take the larger v.
    float left = part.getMinX(), top = part.getMinY(), far = part.getMaxX(), low = part.getMaxY();
    auto [origin, right, up] = edges;
    corner[0] = {origin.x, origin.y, left, low, color};
    corner[1] = {origin.x + right.x, origin.y + right.y, far, low, color};
    corner[2] = {origin.x + up.x, origin.y + up.y, left, top, color};
    corner[3] = {origin.x + right.x + up.x, origin.y + right.y + up.y, far, top, color};
    if (!m_rotated) return;
    // Turned clockwise on the sheet: the picture's top looks to the right there.
    auto show = [](Vertex& vertex, float u, float v) {
        vertex.u = u;
        vertex.v = v;
    };
    // Going right in the picture goes down on the sheet, and going up goes right.
    show(corner[0], left, top);
    show(corner[1], left, low);
    show(corner[2], far, top);
    show(corner[3], far, low);
}

void Sprite::fillCorners(Vertex* corners, const Affine& t, uint32_t color) const { fill(corners, {t, picturePlace()}, color); }

// Most of what is drawn comes through here.
[[gnu::flatten]] void Sprite::draw(Renderer& renderer, const Affine& transform) {
    if (m_rect.size == Size() || getDisplayedOpacity() == 0) return;
    Edges edges(transform, picturePlace());
    // Tested before the renderer is asked for vertices, because those have to be filled once they
    // are taken.
    if (m_culling && !renderer.isVisible(edges.bounds())) return;
    fill(renderer.quads(drawState()), edges, packColor(getDisplayedColor(), getDisplayedOpacity()));
}
