#include "MapTaps.h"
#include "MapGuide.h"
#include "MapMarches.h"
#include "MapStreaming.h"
#include "mapKit.h"
#include "view/hud/UIComponent.h"
#include "view/marches/marches.h"
#include "view/world/NewBaseTileInfo.h"
#include "view/world/world.h"

void MapTaps::onTouchDown() {
    m_slide = {};
    if (!hasMarchPanel()) stopFollowing();
}

void MapTaps::tap(Vec2 point) {
    if (closeMarchPanel() || isLocked) return;
    if (worldLesson().fieldMonster) return openTilePanel(m_view.guide().scriptedMonsterIndex());
    const int index = m_view.ground().indexAt(point);
    const bool tileWins = isOneOf(world().tileOrLand(index).type, {kCityTile, kThroneTile}) &&
                          !settings().getBoolForKey("ISetting_CastleClickPriority", false);
    if (const std::string march = tileWins ? "" : m_view.marches().marchAt(point); !march.empty()) return showTroopInfo(march, true);
    const bool isKnown = world().getWorldCityInfo(index);
    if (!isKnown && m_view.streaming().isHeld(index)) return;  // a city is just coming down there, or leaves
    // Land of a neighbour has the same indexes as the far end of this kingdom.
    if (isKnown || m_view.ground().getServerIdByViewPoint(point) == world().getCurrentServerId()) openTilePanel(index);
    else if (NewBaseTileInfo* open = popup()) open->closeThis();
}

void MapTaps::openTilePanel(int index) {
    if (!worldGrid::isIndex(index) || m_flash.get() || !world().hasMapData) return;
    WorldCityInfo tile = world().tileOrLand(index);
    if (!world().getWorldCityInfo(index)) tile.serverId = world().getCurrentServerId();
    if (NewBaseTileInfo* open = popup()) {
        open->closeThis();
        if (tile.type == kEmptyTile) return;
    }
    if (worldLesson().fieldMonster && CCCommonUtils::getPropById(worldLesson().step, "noWMPopup") == "1") return;
    openTilePopup(tile);
}

// --- popups

NewBaseTileInfo* MapTaps::popup() const {
    auto* popup = static_cast<NewBaseTileInfo*>(m_popup.get());
    return popup && popup->getParent() && !popup->isFading() ? popup : nullptr;
}

Node* MapTaps::addHighlight(const WorldCityInfo& tile) const {
    Sprite* highlight = placeOn(m_view.layers().edges, CCLoadSprite::createSprite("world_tile_white.png"), middleOfObject(tile));
    highlight->setScale(worldGrid::sideOf(tile.type));
    return highlight;
}

void MapTaps::addPopupView(NewBaseTileInfo* popup, const WorldCityInfo& tile) {
    onCloseTilePopup();
    if (!popup) return;
    m_popup = popup;
    m_popupPoint = middleOfObject(tile);
    m_view.layers().screen->addChild(popup, 1);
    m_highlight = addHighlight(tile);
    m_highlight.get()->runAction(pulse(60, 255, 0.5f));
    makeRoom();
    keepPopupAtTile();
}

void MapTaps::flashThen(const WorldCityInfo& tile, std::function<void()> opening) {
    Node* flash = addHighlight(tile);
    m_flash = flash;
    flash->runAction(Sequence::create(FadeOut::create(0.5f),
                                      CallAction::create([this, opening = std::move(opening)] {
                                          m_flash = nullptr;
                                          opening();
                                      }),
                                      RemoveSelf::create()));
}

bool MapTaps::onCloseTilePopup() {
    const bool wasOpen = popup();
    for (WeakObject<Node>* held : {&m_popup, &m_highlight, &m_flash})
        if (const CCSafeObject<Node> node = std::exchange(*held, nullptr).get()) node->removeFromParent();
    m_popupPoint.reset();
    if (wasOpen) stopFollowing();
    return wasOpen;
}

Vec2 freePlaceNear(Vec2 wanted, const std::vector<Rect>& parts) {
    constexpr float kStep = 16, kMargin = 4, kCovered = 100;  // a point of width that is covered counts like so many of the way
    const std::vector<Rect> taken = UIComponent::getInstance() ? UIComponent::getInstance()->coveredPlaces() : std::vector<Rect>();
    const auto coveredOf = [&](const Rect& box) {
        const Rect seen = box.intersection({{}, window()});
        float covered = box.size.width - seen.size.width + box.size.height - seen.size.height;
        for (const Rect& each : taken) {
            const Rect common = box.intersection(each);
            covered += std::min(common.size.width, common.size.height);
        }
        return covered;
    };
    const auto cost = [&](Vec2 place) {
        float covered = 0;
        for (const Rect& part : parts)
            covered += coveredOf({place.x + part.origin.x - kMargin,
                                  place.y + part.origin.y - kMargin,
                                  part.size.width + 2 * kMargin,
                                  part.size.height + 2 * kMargin});
        return covered * kCovered + (place - wanted).length();
    };
    Vec2 best = wanted;
    float least = cost(wanted);
    for (float y = std::fmod(wanted.y, kStep); y < window().height; y += kStep)
        for (float x = std::fmod(wanted.x, kStep); x < window().width; x += kStep)
            if ((Vec2(x, y) - wanted).length() < least)
                if (const float price = cost({x, y}); price < least) {
                    best = {x, y};
                    least = price;
                }
    return best;
}

// The map moves under the popup. Where it ends, at a border, the popup stands beside its tile.
void MapTaps::makeRoom() {
    if (!popup() || !m_popupPoint) return;
    const Vec2 point = m_view.ground().convertToWorldSpace(*m_popupPoint);
    const Vec2 way = freePlaceNear(point, popup()->parts()) - point;
    m_slide = way;
    for (int tenths = 9; tenths >= 0 && !m_view.ground().staysInKingdom(m_slide); --tenths) m_slide = way * (tenths / 10.f);
    m_beside = way - m_slide;
    if (way != Vec2()) m_view.viewport().unscheduleAll();
}

// The popup is never tilted or zoomed.
void MapTaps::keepPopupAtTile() {
    if (Node* highlight = popup() ? nullptr : m_highlight.get()) highlight->removeFromParent();
    if (!popup() || !m_popupPoint) return;
    if (m_slide != Vec2()) {
        // The table leans, so what the ground moves on it is more than what one sees.
        const Vec2 before = m_view.ground().convertToWorldSpace(*m_popupPoint);
        const bool isLast = m_slide.length() <= 2;
        m_view.ground().setPosition(m_view.ground().getPosition() + (isLast ? m_slide : m_slide * 0.2f));
        if (!popup()) return;
        const Vec2 moved = m_view.ground().convertToWorldSpace(*m_popupPoint) - before;
        m_slide = isLast || moved.length() < 0.1f ? Vec2() : m_slide - moved;
    }
    const Vec2 point = m_view.ground().convertToWorldSpace(*m_popupPoint);
    // An object's middle may still lie outside while the map brings it in.
    if (m_slide == Vec2() && !Rect({}, window()).containsPoint(point)) return popup()->closeThis();
    popup()->setPosition(point + m_beside);
}

// --- marches

bool MapTaps::closeMarchPanel() {
    if (!hasMarchPanel()) return false;
    popup()->closeThis();
    return true;
}

void MapTaps::showTroopInfo(const std::string& uuid, bool open) {
    const MarchInfo* march = world().getMarchInfo(uuid);
    if (!march || march->serverId != world().getCurrentServerId() || (uuid == m_followed && (popup() || !open))) return;
    NewBaseTileInfo* panel = open ? createTroopInfoPanel(uuid) : nullptr;
    if (open && !panel) return;
    onCloseTilePopup();
    m_view.viewport().unscheduleAll();
    m_followed = uuid;
    if (panel) {
        m_popup = placeOn(m_view.layers().screen, panel, windowCentre(), 1);
        popups().waitForPause();
    }
    if (const auto point = m_view.marches().getMarchPoint(*march)) follow(*march, *point);
}

void MapTaps::follow(const MarchInfo& march, Vec2 point) {
    if (march.uuid == m_followed && m_view.ground().getServerIdByViewPoint(point) == march.serverId) m_view.ground().centreOn(point);
}

void MapTaps::autoFollowZombieMarch() {
    if (!m_followed.empty() || !isInTutorial()) return;
    for (auto& [uuid, march] : world().marches)
        if (march.method == kZombieMarch && march.targetIndex == world().getSelfCityIndex()) return showTroopInfo(uuid, true);
}
