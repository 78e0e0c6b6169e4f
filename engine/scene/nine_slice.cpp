#include "nine_slice.h"
#include "engine/base/log.h"

Scale9Sprite* Scale9Sprite::create(const std::string& file, const Rect& insets) {
    Texture* texture = TextureCache::getInstance().addImage(file);
    if (!texture) return create();
    return createWithSpriteFrame(SpriteFrame::createWithTexture(texture, {{}, texture->getContentSize()}), insets);
}

Scale9Sprite* Scale9Sprite::createWithSpriteFrameName(const std::string& name, const Rect& insets) {
    SpriteFrame* frame = SpriteFrameCache::getInstance().getSpriteFrameByName(name);
    if (!frame) logWarn("no picture {}", name);
    return createWithSpriteFrame(frame, insets);
}

Scale9Sprite* Scale9Sprite::createWithSpriteFrame(SpriteFrame* frame, const Rect& insets) {
    Scale9Sprite* sprite = create();
    sprite->m_insets = insets;
    sprite->setSpriteFrame(frame);
    return sprite;
}

void Scale9Sprite::setSpriteFrame(SpriteFrame* frame) {
    if (!frame) return;
    Size size = getContentSize();
    Sprite::setSpriteFrame(frame);
    m_original = frame->getOriginalSize() == Size() ? frame->getRect().size : frame->getOriginalSize();
    setContentSize(size == Size() ? m_original : size);
}

void Scale9Sprite::setInsets(float left, float right, float top, float bottom) {
    m_insets = {left, top, std::max(1.f, m_original.width - left - right), std::max(1.f, m_original.height - top - bottom)};
}

void Scale9Sprite::draw(Renderer& renderer, const Affine& t) {
    Size size = getContentSize();
    if (!m_texture || getDisplayedOpacity() == 0 || size.width <= 0 || size.height <= 0) return;
    if (m_culling && !renderer.isVisible(t.bounds({{}, size}))) return;

    // Along each axis: four cuts through the full picture (pixels) and where they lie in the content (points).
    Rect middle =
        m_insets == Rect() ? Rect{m_original.width / 3, m_original.height / 3, m_original.width / 3, m_original.height / 3} : m_insets;
    struct Axis {
        float from[4], to[4];
    };
    auto cut = [](float whole, float first, float last, float length, float trimStart, float trimEnd) {
        float corners = first + (whole - last);
        // Too small for its corners: they shrink.
        float squeeze = corners > length && corners > 0 ? length / corners : 1;
        Axis axis{{0, first, last, whole}, {0, first * squeeze, length - (whole - last) * squeeze, length}};
        // The sheet left out clear borders; what is drawn begins and ends inside them.
        auto placeOf = [&axis, length](float pixel) {
            for (int i = 0; i < 3; ++i)
                if (pixel <= axis.from[i + 1] || i == 2) {
                    float span = axis.from[i + 1] - axis.from[i];
                    return axis.to[i] + (span > 0 ? (pixel - axis.from[i]) / span : 0) * (axis.to[i + 1] - axis.to[i]);
                }
            return length;
        };
        Axis trimmed;
        for (int i = 0; i < 4; ++i) {
            trimmed.from[i] = std::clamp(axis.from[i], trimStart, trimEnd);
            trimmed.to[i] = placeOf(trimmed.from[i]);
        }
        return trimmed;
    };
    float left = (m_original.width - m_rect.size.width) / 2 + m_trim.x, top = (m_original.height - m_rect.size.height) / 2 - m_trim.y;
    Axis x = cut(m_original.width, middle.getMinX(), middle.getMaxX(), size.width, left, left + m_rect.size.width);
    Axis y = cut(m_original.height, middle.getMinY(), middle.getMaxY(), size.height, top, top + m_rect.size.height);

    float w = 1.f / m_texture->getPixelsWide(), h = 1.f / m_texture->getPixelsHigh();
    // Pixels of the full picture, from its upper left corner.
    auto texel = [&](float px, float py) -> Vec2 {
        float dx = px - left, dy = py - top;
        if (m_rotated) return {(m_rect.origin.x + m_rect.size.height - dy) * w, (m_rect.origin.y + dx) * h};
        return {(m_rect.origin.x + dx) * w, (m_rect.origin.y + dy) * h};
    };
    uint32_t color = packColor(getDisplayedColor(), getDisplayedOpacity());
    DrawState state = drawState();
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            if (x.from[column + 1] <= x.from[column] || y.from[row + 1] <= y.from[row]) continue;
            if (x.to[column + 1] <= x.to[column] || y.to[row + 1] <= y.to[row]) continue;
            Vertex* corner = renderer.quads(state);
            for (int i = 0; i < 4; ++i) {
                int cx = column + (i & 1), cy = row + (i < 2);
                float px = m_flipX ? size.width - x.to[cx] : x.to[cx], py = m_flipY ? y.to[cy] : size.height - y.to[cy];
                Vec2 point = t * Vec2(px, py), part = texel(x.from[cx], y.from[cy]);
                corner[i] = {point.x, point.y, part.x, part.y, color};
            }
        }
}
