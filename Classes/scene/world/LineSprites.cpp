/*
 * Draws lines whose pattern flows by moving the part of a texture that is shown, while the node
 * itself stays where it is. The sprites rely on a repeating texture: a part wider than the picture
 * tiles it, and a shifted origin moves the pattern. CCLineBatchedSprite also cuts itself to the
 * screen in each update, and CCLineSprite builds its row from quads because its frame shares a
 * sheet. Lengths along a line are in pixels of the texture or frame, before the node's scale, so
 * distances on the map are divided by that scale first.
 */
#include "LineSprites.h"
#include "engine/scene/director.h"

static constexpr float kFadeLength = 300, kFadeFrom = 800;  // points; a longer line shows only near its ends

// An empty name stands for the footprints. Smoothing and repeating are set on the texture from the
// cache, so they hold for whatever else draws with that same texture.
static Texture* flowingTexture(const std::string& name) {
    Texture* texture = TextureCache::getInstance().addImage(name.empty() ? "footprintsingle.png" : name);
    if (!texture) return nullptr;
    texture->setAntiAlias(true);
    texture->setWrap(Texture::repeat);
    return texture;
}

// Clockwise, as nodes turn.
static float directionOf(const Vec2& from, const Vec2& to) { return -toDegrees((to - from).angle()); }

// Adds to a phase that runs from 0 to 1.
static float advanced(float phase, float by) {
    phase += by;
    // Rounding down rather than towards zero keeps a backward flow in range too: 0.1 moved by -0.3
    // gives -0.2, which becomes 0.8.
    return phase - std::floor(phase);
}

void FlowingLine::onEnter() {
    Sprite::onEnter();
    scheduleUpdate();
}

void FlowingLine::onExit() {
    unscheduleUpdate();
    Sprite::onExit();
}

// The create methods set start, end and height before they call this, as it scales and lays the
// line from them. On false the line must not be used, and create returns null.
bool FlowingLine::initLine(const std::string& name) {
    Texture* texture = flowingTexture(name);
    if (!texture || !initWithTexture(texture, {})) return false;
    if (m_height == kNotSet) m_height = float(texture->getPixelsHigh());
    // A texture 32 pixels high with a wanted height of 16 gives a scale of 0.5. With no height
    // set, the scale is 1.
    m_scale = m_height / float(texture->getPixelsHigh());
    m_halfWidth = float(texture->getPixelsWide()) / 2;
    setScale(m_scale);
    setAnchorPoint({0, 0.5f});
    setCulling(false);
    lay(m_start, m_end);
    return true;
}

void FlowingLine::lay(const Vec2& from, const Vec2& to) {
    setPosition(from);
    setRotation(directionOf(from, to));
    // The scale shrinks the length as well as the height, so it is divided out: 100 points at a
    // scale of 0.5 take 200 pixels of texture. This needs m_scale to be set before.
    m_length = std::trunc(from.distance(to) / m_scale);
    setTextureRect({0, 0, m_length, float(getTexture()->getPixelsHigh())});
}

CCPathSprite* CCPathSprite::create(const Vec2& start, const Vec2& end, const std::string& texture, float speed, float height) {
    auto* line = autoreleased(new CCPathSprite());
    line->m_start = start;
    line->m_end = end;
    line->m_speed = speed;
    line->m_height = height;
    return line->initLine(texture) ? line : nullptr;
}

void CCPathSprite::update(float seconds) {
    if (m_speed == kNotSet) return;
    Rect rect = getTextureRect();
    // Moving the origin back carries the pattern towards the end of the line, m_speed texture
    // pixels a second. The remainder by one texture width looks the same and keeps the number from
    // growing.
    rect.origin.x = std::fmod(rect.origin.x - seconds * m_speed, 2 * m_halfWidth);
    setTextureRect(rect);
}

// --- marches

CCLineBatchedSprite* CCLineBatchedSprite::create(const Vec2& start, const Vec2& end, float height, float speed,
                                                 const std::string& texture) {
    auto* line = autoreleased(new CCLineBatchedSprite());
    line->m_start = start;
    line->m_end = end;
    line->m_height = height;
    line->m_speed = speed;
    line->setTag(kTag);
    return line->initLine(texture) ? line : nullptr;
}

// Compares the signs of triangle areas: c and d must lie on different sides of a-b, and a and b on
// different sides of c-d. Mere touching counts as no crossing, and then out is left as it was. For
// a (0,0), b (2,0), c (1,-1), d (1,1) the areas are d1 = -2, d2 = 2, d3 = 2, so the share is 2 / 4
// and out is (1,0).
bool CCLineBatchedSprite::getCrossPoint(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, Vec2& out) {
    float d1 = (a - c).cross(b - c), d2 = (a - d).cross(b - d), d3 = (c - a).cross(d - a);
    if (d1 * d2 >= 0 || d3 * (d3 + d1 - d2) >= 0) return false;
    out = a + (b - a) * (d3 / (d2 - d1));
    return true;
}

// Unlike getCrossPoint this counts touching ends and sets out to zero when there is no crossing. s
// and t are the shares of the way along a-b and c-d. Parallel segments give false, even where they
// overlap.
bool CCLineBatchedSprite::getSegmentIntersectPoint(const Vec2& a, const Vec2& b, const Vec2& c, const Vec2& d, Vec2& out) {
    out = {};
    float across = (b - a).cross(d - c);
    if (across == 0) return false;
    float s = (c - a).cross(d - c) / across, t = (c - a).cross(b - a) / across;
    if (s < 0 || s > 1 || t < 0 || t > 1) return false;
    out = a + (b - a) * s;
    return true;
}

// The screen's corners on the map, in turn. All lines of a frame ask for the same ones.
static const std::array<Vec2, 4>& screenOn(const Node& map) {
    static Mat4 place;
    static Size size;
    static std::array<Vec2, 4> corners;
    const Mat4 now = map.getNodeToWorldTransform3D();
    const Size window = Director::getInstance()->getWinSize();
    // The corners stay valid while neither the map's transform nor the window has changed. The
    // reference leads to shared storage, which a later call may overwrite.
    if (now == place && window == size) return corners;
    place = now;
    size = window;
    const Vec2 onScreen[] = {{0, window.height}, {window.width, window.height}, {window.width, 0}, {0, 0}};
    std::ranges::transform(onScreen, corners.begin(), [&](const Vec2& corner) { return map.convertToNodeSpace(corner); });
    return corners;
}

static bool isWithin(const std::array<Vec2, 4>& corners, const Vec2& point) {
    // A point is inside if it lies on the same side of all four edges. Either side will do, so the
    // turning sense of the corners doesn't matter, and a point on an edge counts as inside.
    bool left = true, right = true;
    for (size_t i = 0; i < corners.size(); ++i) {
        const float side = (corners[(i + 1) % 4] - corners[i]).cross(point - corners[i]);
        left = left && side >= 0;
        right = right && side <= 0;
    }
    return left || right;
}

void CCLineBatchedSprite::update(float seconds) {
    const Node* map = getParent();
    if (!map) return;
    const auto& corners = screenOn(*map);
    const bool startSeen = isWithin(corners, m_start), endSeen = isWithin(corners, m_end);
    std::vector<Vec2> crossings;
    for (size_t i = 0; i < corners.size(); ++i) {
        Vec2 point;
        if (getSegmentIntersectPoint(m_start, m_end, corners[i], corners[(i + 1) % 4], point)) crossings.push_back(point);
    }
    // A long line can cross the screen with both ends outside, so the crossings count as well as
    // the ends.
    setVisible(!crossings.empty() || startSeen || endSeen);
    if (!isVisible()) return;

    Vec2 from = m_start, to = m_end;
    if (crossings.size() == 1) {
        if (startSeen) to = crossings[0];
        else if (endSeen) from = crossings[0];
    } else if (crossings.size() >= 2) {
        auto nearer = [this](Vec2 a, Vec2 b) { return m_start.distance(a) < m_start.distance(b); };
        // The crossings come in the order of the screen's edges, not along the line, so the
        // distance from the start sorts them. A line through a corner meets two edges there and
        // yields that point twice, which does no harm here.
        auto [first, last] = std::minmax_element(crossings.begin(), crossings.end(), nearer);
        if (!startSeen) from = *first;
        if (!endSeen) to = *last;
    }
    lay(from, to);
    // The pattern hangs on the real start, wherever the line is cut.
    float width = 2 * m_halfWidth, cut = std::fmod(m_start.distance(from) / m_scale, width);
    // The phase counts whole texture widths but is advanced by half widths, so the pattern moves 2
    // * m_speed pixels a second.
    if (m_speed != kNotSet) m_phase = advanced(m_phase, seconds * m_speed / m_halfWidth);
    // Replaces the origin of 0 that lay has just set. Without the cut the pattern would slide
    // along as the map is dragged. With a scale of 0.5, a width of 64 and a start cut off by 100
    // points, 200 pixels are missing, and the remainder is 8.
    setTextureRect({cut - std::trunc(m_phase * width), 0, m_length, float(getTexture()->getPixelsHigh())});
}

// --- short strips

CCLineBatchedSpriteCell* CCLineBatchedSpriteCell::create(float speed, float stripWidth, const Rect& rect) {
    Texture* texture = flowingTexture("");
    auto* cell = autoreleased(new CCLineBatchedSpriteCell());
    cell->m_speed = speed;
    // The width is a divisor in update, so it is kept at 1 or more.
    cell->m_stripWidth = std::max(stripWidth, 1.f);
    return texture && cell->initWithTexture(texture, rect) ? cell : nullptr;
}

void CCLineBatchedSpriteCell::onEnter() {
    Sprite::onEnter();
    scheduleUpdate();
}

void CCLineBatchedSpriteCell::onExit() {
    unscheduleUpdate();
    Sprite::onExit();
}

void CCLineBatchedSpriteCell::update(float seconds) {
    if (m_speed != kNotSet) {
        m_phase = advanced(m_phase, seconds * m_speed / m_stripWidth);
        Rect rect = getTextureRect();
        // A full phase spans two strip widths. The texture must repeat after that distance, or the
        // flow jumps when the phase starts anew.
        rect.origin.x = -std::trunc(m_phase * m_stripWidth * 2);
        setTextureRect(rect);
    }
    // On a leaning map the renderer leaves nothing out by itself.
    const Size size = getContentSize(), window = Director::getInstance()->getWinSize();
    // Starts inside out, so that the first corner sets both ends. The box around all four corners
    // is then compared with the window, which may keep a tilted strip visible although just its
    // box touches the screen.
    Vec2 low{FLT_MAX, FLT_MAX}, high = -low;
    for (Vec2 corner : {Vec2(), Vec2(0, size.height), Vec2(size), Vec2(size.width, 0)}) {
        const Vec2 seen = convertToWorldSpace(corner);
        low = {std::min(low.x, seen.x), std::min(low.y, seen.y)};
        high = {std::max(high.x, seen.x), std::max(high.y, seen.y)};
    }
    setVisible(high.x >= 0 && high.y >= 0 && low.x <= window.width && low.y <= window.height);
}

// --- a frame of a sheet

CCLineSprite* CCLineSprite::create(SpriteFrame* frame, const Vec2& start, const Vec2& end, float height, float speed, bool fade) {
    // The frame's size divides in the scale, the phase and the quads, so an empty frame is refused
    // here.
    if (!frame || !frame->getTexture() || frame->getRect().size.width <= 0 || frame->getRect().size.height <= 0) return nullptr;
    auto* line = autoreleased(new CCLineSprite());
    line->m_frame = frame;
    line->m_speed = speed;
    line->m_fade = fade;
    line->m_halfWidth = frame->getRect().size.width / 2;
    line->setScale(height == kNotSet ? 1 : height / frame->getRect().size.height);
    line->m_length = start.distance(end) / line->getScale();
    line->setPosition(start);
    line->setRotation(directionOf(start, end));
    return line;
}

bool CCLineSprite::changeUpdatingSpeed(float speed) {
    // A difference below 0.001 counts as the same speed, and the old value stays.
    if (std::abs(speed - m_speed) < 0.001f) return true;
    m_speed = speed;
    return false;
}

void CCLineSprite::onEnter() {
    Node::onEnter();
    scheduleUpdate();
}

void CCLineSprite::onExit() {
    unscheduleUpdate();
    Node::onExit();
}

void CCLineSprite::update(float seconds) {
    if (m_speed != kNotSet) m_phase = advanced(m_phase, seconds * m_speed / m_halfWidth);
}

void CCLineSprite::draw(Renderer& renderer, const Affine& transform) {
    Rect rect = m_frame->getRect();
    Texture* texture = m_frame->getTexture();
    float wide = 1.f / float(texture->getPixelsWide()), high = 1.f / float(texture->getPixelsHigh()), height = rect.size.height;
    float whole = m_length * getScale();
    auto shade = [&](float x) {
        // Opacity falls with the distance to the nearer end, measured in points of the map: full
        // at the end, half at 150, none from 300 on. Lines of up to 800 points keep their full
        // opacity.
        float share = m_fade && whole > kFadeFrom ? std::clamp(1 - std::min(x, m_length - x) * getScale() / kFadeLength, 0.f, 1.f) : 1;
        return packColor(getDisplayedColor(), uint8_t(float(getDisplayedOpacity()) * share));
    };
    // Half a frame a quad: it shows the half that begins where the flow stands.
    float from = m_halfWidth * (1 - m_phase);
    // The window of half a frame slides from the second half back to the first as the phase grows,
    // and so never leaves the frame. For neighbouring quads to join, and for the phase to wrap
    // unseen, the two halves of the frame must look alike. The last quad is cut to what is left of
    // the line.
    for (float x = 0; x < m_length; x += m_halfWidth) {
        float width = std::min(m_halfWidth, m_length - x);
        Vertex* corner = renderer.quads({texture, nullptr, kBlendNormal, nullptr});
        for (int i = 0; i < 4; ++i) {
            bool right = i & 1, up = i & 2;
            Vec2 place = transform * Vec2(x + (right ? width : 0), up ? height / 2 : -height / 2);
            Vec2 part{from + (right ? width : 0), up ? 0 : height};  // within the frame
            // A frame that lies turned in the sheet is read with its axes swapped: at a height of
            // 20 the part (5, 0) becomes (20, 5).
            if (m_frame->isRotated()) part = {height - part.y, part.x};
            corner[i] = {
                place.x, place.y, (rect.origin.x + part.x) * wide, (rect.origin.y + part.y) * high, shade(x + (right ? width : 0))};
        }
    }
}
