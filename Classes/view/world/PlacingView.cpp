#include "PlacingView.h"
#include "records/world/notices.h"
#include "scene/world/MapTiles.h"

WorldMapView* PlacingView::view() { return WorldMapView::instance(); }

void PlacingView::makeLikeness(Sprite* picture, int index, int side) {
    setModelLayerOpacity(0);
    m_side = side;
    m_likeness = Node::create();
    m_likeness->setName("cityLikeness");
    for (int i = 0; i < side * side; ++i) m_blocks.push_back(placeOn(m_likeness.get(), CCLoadSprite::createSprite("green_block.png"), {}));
    for (Sprite* block : m_blocks) block->runAction(pulse(110, 230, 1));
    m_lift = side > 1 ? kHalfTile.y : 0;
    m_picture = placeOn(m_likeness.get(), picture, {0, m_lift});
    m_picture->setOpacity(190);
    m_target = worldGrid::tileOf(index);
    m_mapChanges.on(notice::mapChanged, [this] { reDraw(); });
}

void PlacingView::startWhereItFits() {
    constexpr int kReach = 14;
    const worldGrid::Tile wanted = m_target;
    for (int ring = 0; ring <= kReach; ++ring)
        for (int y = -ring; y <= ring; ++y)
            for (int x = -ring; x <= ring; x += std::abs(y) == ring ? 1 : 2 * std::max(1, ring)) {
                m_target = {wanted.x + x, wanted.y + y};
                if (std::ranges::all_of(footprint(), [this](worldGrid::Tile place) { return isOpen(place); })) return;
            }
    m_target = wanted;
}

void PlacingView::onEnter() {
    PopupBaseView::onEnter();
    view()->layers().bars->addChild(m_likeness);
    setTouchEnabled(true);
    scheduleUpdate();
    reDraw();
    update(0);
}

void PlacingView::onExit() {
    m_likeness->removeFromParent();
    PopupBaseView::onExit();
}

bool PlacingView::onTouchBegan(Touch* touch, Event*) {
    const Vec2 away = view()->ground().convertTouchToNodeSpace(touch) - foot();
    m_grip = std::abs(away.x) < 2 * kHalfTile.x && away.y > -kHalfTile.y && away.y < 4 * kHalfTile.y ? std::optional(away) : std::nullopt;
    m_finger = touch->getLocation();
    return true;
}

void PlacingView::onTouchMoved(Touch* touch, Event*) {
    m_finger = touch->getLocation();
    followFinger();
}

void PlacingView::onTouchEnded(Touch* touch, Event*) {
    const bool wasMoved = m_grip.has_value();
    settle();
    if (!wasMoved && !isTouchInside(m_buttonNode, touch)) closeSelf();
}

void PlacingView::settle() {
    m_grip.reset();
    m_picture->setPosition(0, m_lift);  // onto its ground
}

// The map gives way when the likeness comes near the window's edge, but not into the next kingdom: there at most along the border.
void PlacingView::update(float) {
    if (!view()) return;
    DynamicTiledMap& ground = view()->ground();
    const Vec2 foot = ground.convertToWorldSpace(this->foot());
    const Vec2 allowed{std::clamp(foot.x, m_fromEdge, window().width - m_fromEdge), std::clamp(foot.y, 360.f, window().height - 300)};
    if (Vec2 push = allowed - foot; push.length() > 1) {
        push *= std::min(1.f, 15 / push.length());
        const Vec2 ways[] = {push, {push.x, 0}, {0, push.y}};
        const Vec2* way = std::ranges::find_if(ways, [&](Vec2 each) { return ground.staysInKingdom(each); });
        if (way != std::end(ways)) ground.setPosition(ground.getPosition() + *way);
    }
    followFinger();
    m_buttonNode->setPosition(convertToNodeSpace({std::clamp(foot.x, 200.f, window().width - 200), allowed.y - 110}));
}

void PlacingView::followFinger() {
    if (!m_grip) return;
    const DynamicTiledMap& ground = view()->ground();
    const Vec2 point = ground.convertToNodeSpace(m_finger) - *m_grip;
    const int index = ground.getServerIdByViewPoint(point) == world().getCurrentServerId() ? ground.indexAt(point) : 0;
    if (!index) return;
    if (index != worldGrid::indexOf(m_target)) {
        m_target = worldGrid::tileOf(index);
        reDraw();
    }
    // It follows the finger, its ground the tiles.
    m_picture->setPosition(point - m_likeness->getPosition() + Vec2(0, m_lift));
}

void PlacingView::reDraw() {
    const Vec2 foot = view()->getViewPointByTilePoint(Vec2(m_target.x, m_target.y));
    m_likeness->setPosition(foot);
    bool fits = true;
    for (size_t i = 0; worldGrid::Tile place : footprint()) {
        const bool isFree = isOpen(place);
        Sprite* block = m_blocks[i++];
        block->setSpriteFrame(CCLoadSprite::loadResource(isFree ? "green_block.png" : "red_block.png"));
        block->setName(isFree ? "free" : "taken");
        block->setPosition(view()->getViewPointByTilePoint(Vec2(place.x, place.y)) - foot);
        fits &= isFree;
    }
    moved(fits);
}
