/*
 * Keeps a pointer at the edge of the free screen, on the line from the view's centre to the
 * player's city. updateDirection decides whether it shows, then turns it, labels the distance and
 * places it. Touches are tested against the same visibility, so a hidden pointer takes none. The
 * spinner is switched separately and turns all the time.
 */
#include "MapCompass.h"
#include "Ext/GUI/touchTests.h"
#include "MapTaps.h"
#include "mapKit.h"
#include "records/data.h"
#include "view/world/NewBaseTileInfo.h"

// What the HUD's bars leave free, and the pointer's own room.
constexpr float kCompassBottom = 230, kCompassTop = 160, kCompassInset = 60, kCompassRight = 210;

MapCompass* MapCompass::create(WorldMapView& view) {
    auto* compass = autoreleased(new MapCompass(view));
    // Arrow, village and distance hang on one node, so they move and hide together while the arrow
    // alone turns.
    Node* pointer = compass->m_pointer = placeOn(compass, Node::create(), {});
    pointer->setVisible(false);
    compass->m_arrow = placeOn(pointer, CCLoadSprite::createSprite("milePointer.png"), {});
    compass->m_arrow->setAnchorPoint({0.5f, 0.575f});
    compass->m_arrow->setName("compass");
    placeOn(pointer, CCLoadSprite::createSprite("hud_village.png"), {0, 14})->setScale(0.5f);
    compass->m_distance = placeOn(pointer, mapLabel("", 20, palette::bone), {0, -15});

    compass->m_spinner = placeOn(compass, CCLoadSprite::createSprite("loading_1.png"), {34, kCompassBottom + 30});
    compass->m_spinner->setName("mapSpinner");
    compass->m_spinner->setScale(0.44f);
    compass->m_spinner->setVisible(false);
    compass->m_spinner->runAction(forever(RotateBy::create(1, 360)));
    compass->setTouchEnabled(true);
    compass->setSwallowsTouches(true);
    return compass;
}

void MapCompass::updateDirection() {
    const Vec2 half = windowCentre(), home = world().getSelfPoint();
    const Vec2 way = m_view.getViewPointByTilePoint(home) - m_view.ground().viewCentre();
    const bool isOff = std::abs(way.x) > half.x || std::abs(way.y) > half.y;
    m_pointer->setVisible(isOff && player().isInSelfServer() && WorldController::isInMap(home));
    if (!m_pointer->isVisible()) return;

    // The picture points down when unturned: a city straight below gives 90 - 90 = 0, one straight
    // above gives 180.
    m_arrow->setRotation(90 - std::atan2(-way.y, -way.x) * 180 / float(M_PI));
    m_distance->setString(CC_ITOA(int(way.length() / 100)) + lang("108653"));
    m_distance->setMaxScaleXByWidth(72);
    const Vec2 room{half.x - (way.x > 0 ? kCompassRight : kCompassInset),
                    half.y - kCompassInset - (way.y < 0 ? kCompassBottom : kCompassTop)};
    // Dividing by the larger ratio brings the pointer to the nearer border without changing its
    // direction. With a room of 290 to the right, a way of (1160, 0) has the ratio 4 and ends at
    // (290, 0).
    m_pointer->setPosition(half + way / std::max(std::abs(way.x) / room.x, std::abs(way.y) / room.y));
    // Must follow setPosition, as the test uses the new place.
    if (isUnderPopup()) m_pointer->setVisible(false);
}

bool MapCompass::isUnderPopup() const {
    const NewBaseTileInfo* popup = m_view.taps().popup();
    if (!popup) return false;
    constexpr float kRadius = 36;
    // The popup's parts are relative to the popup, so its position is taken off the pointer's.
    const Rect own(m_pointer->getPosition() - popup->getPosition() - Vec2(kRadius, kRadius), {2 * kRadius, 2 * kRadius});
    return std::ranges::any_of(popup->parts(), [&](const Rect& part) { return part.intersectsRect(own); });
}

bool MapCompass::takes(Touch* touch) const { return m_pointer->isVisible() && isTouchInside(m_arrow, touch); }

void MapCompass::onTouchEnded(Touch* touch, Event*) {
    // Tested again at the end, because the pointer may have moved or hidden since the touch began.
    if (!touch->isTap() || !takes(touch)) return;
    m_view.goHome();
    tellGuide("WL_mybastion");
}
