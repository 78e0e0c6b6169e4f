/*
 * Draws a cut-out of a sprite with geometry of its own. Per draw, the sprite supplies its four
 * corners under this node's transform, colour and opacity, and drawBar or drawPie picks points
 * between them. Position and texture coordinates are mixed by the same shares, so the picture is
 * cut and not squeezed. The sprite isn't added as a child here; it only lends its corners and its
 * draw state.
 */
#include "progress.h"

ProgressTimer* ProgressTimer::create(Sprite* sprite) {
    auto* timer = autoreleased(new ProgressTimer());
    timer->setAnchorPoint(kAnchorMiddle);
    timer->setSprite(sprite);
    return timer;
}

void ProgressTimer::setSprite(Sprite* sprite) {
    m_sprite = sprite;
    // The size is copied once, so a sprite that changes its size later has to be set again. Null
    // keeps the old size and draws nothing.
    if (sprite) setContentSize(sprite->getContentSize());
}

void ProgressTimer::draw(Renderer& renderer, const Affine& transform) {
    if (!m_sprite || m_percentage <= 0 || getDisplayedOpacity() == 0) return;
    if (m_type == Type::bar) drawBar(renderer, transform);
    else drawPie(renderer, transform);
}

// The picture's corners, and any point between them by its share of width and height.
static Vertex between(const Vertex* c, float x, float y) {
    // Corners come in the order lower left, lower right, upper left, upper right. x = 0.5, y = 0
    // gives the middle of the lower edge.
    auto mix = [x, y](float ll, float lr, float ul, float ur) { return (ll * (1 - x) + lr * x) * (1 - y) + (ul * (1 - x) + ur * x) * y; };
    return {mix(c[0].x, c[1].x, c[2].x, c[3].x),
            mix(c[0].y, c[1].y, c[2].y, c[3].y),
            mix(c[0].u, c[1].u, c[2].u, c[3].u),
            mix(c[0].v, c[1].v, c[2].v, c[3].v),
            c[0].color};
}

void ProgressTimer::drawBar(Renderer& renderer, const Affine& transform) {
    Vertex corners[4];
    Sprite* sprite = m_sprite;
    sprite->fillCorners(corners, transform, packColor(getDisplayedColor(), getDisplayedOpacity()));
    float shown = m_percentage / 100;
    auto span = [shown](float midpoint, float rate, float& from, float& to) {
        // A rate of 0 keeps the full length on that axis, a rate of 1 makes it follow the
        // percentage. At 25 percent, rate 1 and midpoint 0.5, the length is 0.25 and the span runs
        // from 0.375 to 0.625; midpoint 0 gives 0 to 0.25.
        float length = 1 - rate + rate * shown;
        from = std::clamp(midpoint - midpoint * length, 0.f, 1.f);
        to = std::min(from + length, 1.f);
    };
    float left, right, low, high;
    span(m_midpoint.x, m_rate.x, left, right);
    span(m_midpoint.y, m_rate.y, low, high);
    Vertex* out = renderer.quads(sprite->drawState());
    out[0] = between(corners, left, low);
    out[1] = between(corners, right, low);
    out[2] = between(corners, left, high);
    out[3] = between(corners, right, high);
}

void ProgressTimer::drawPie(Renderer& renderer, const Affine& transform) {
    Vertex corners[4];
    Sprite* sprite = m_sprite;
    sprite->fillCorners(corners, transform, packColor(getDisplayedColor(), getDisplayedOpacity()));

    // A fan from the midpoint over the border, clockwise from the top.
    float end = m_percentage / 100 * 2 * kPi;
    // Where the ray leaves the unit square.
    auto border = [this](float angle) {
        float dx = std::sin(angle) * (m_reverse ? -1 : 1), dy = std::cos(angle);
        // How far the ray goes until it meets the left or right side. A ray almost parallel to
        // them gets a huge distance, so the other axis decides below.
        float tx = dx > 1e-6f ? (1 - m_midpoint.x) / dx : dx < -1e-6f ? -m_midpoint.x / dx : 1e9f;
        float ty = dy > 1e-6f ? (1 - m_midpoint.y) / dy : dy < -1e-6f ? -m_midpoint.y / dy : 1e9f;
        float t = std::min(tx, ty);
        return Vec2(std::clamp(m_midpoint.x + dx * t, 0.f, 1.f), std::clamp(m_midpoint.y + dy * t, 0.f, 1.f));
    };
    // Corners inside the angle must be points of the fan too, or its outline would cut them off.
    // At 50 percent from the middle the angles are 0, 45, 135 and 180 degrees, which makes three
    // triangles.
    std::vector<float> angles{0, end};
    for (Vec2 corner : {Vec2(1, 1), Vec2(1, 0), Vec2(0, 0), Vec2(0, 1)}) {
        float angle = std::atan2((corner.x - m_midpoint.x) * (m_reverse ? -1 : 1), corner.y - m_midpoint.y);
        if (angle < 0) angle += 2 * kPi;
        if (angle < end) angles.push_back(angle);
    }
    // The end was put in before the corners, and reversing or moving the midpoint changes the
    // corners' order.
    std::sort(angles.begin(), angles.end());
    std::vector<Vertex> vertices{between(corners, m_midpoint.x, m_midpoint.y)};
    std::vector<uint16_t> indices;
    for (float angle : angles) {
        Vec2 point = border(angle);
        vertices.push_back(between(corners, point.x, point.y));
        // Vertex 0 is the midpoint, so the first triangle needs two border points after it.
        if (vertices.size() > 2) {
            uint16_t last = uint16_t(vertices.size() - 1);
            indices.insert(indices.end(), {0, uint16_t(last - 1), last});
        }
    }
    renderer.triangles(sprite->drawState(), vertices, indices);
}
