#include "MapTaps.h"
#include "MapEffects.h"
#include "MapGuide.h"
#include "MapMarches.h"
#include "mapKit.h"
#include "view/world/NewBaseTileInfo.h"
#include "view/world/world.h"

void MapTaps::onTouchDown() {
    m_closedByTouch = false;
    if (m_popupPoint || !popup()) return stopFollowing();
    popup()->closeThis();
    m_closedByTouch = true;
}

void MapTaps::tap(Vec2 point) {
    if (std::exchange(m_closedByTouch, false) || isLocked || m_view.effects().isTeleporting()) return;
    if (worldLesson().fieldMonster) return openTilePanel(m_view.guide().scriptedMonsterIndex());
    const int index = m_view.ground().indexAt(point);
    const bool tileWins = isOneOf(world().tileOrLand(index).type, {kCityTile, kThroneTile}) &&
                          !settings().getBoolForKey("ISetting_CastleClickPriority", false);
    if (const std::string march = tileWins ? "" : m_view.marches().marchAt(point); !march.empty()) return showTroopInfo(march, true);
    // Land of a neighbour has the same indexes as the far end of this kingdom.
    if (world().getWorldCityInfo(index) || m_view.ground().getServerIdByViewPoint(point) == world().getCurrentServerId())
        openTilePanel(index);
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
    keepPopupAtTile();
}

void MapTaps::flashThen(const WorldCityInfo& tile, std::function<void()> opening) {
    Node* flash = addHighlight(tile);
    m_flash = flash;
    flash->runAction(Sequence::create(FadeOut::create(0.5f), CallAction::create([this, opening = std::move(opening)] {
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

// The popup is never tilted or zoomed. Near the window's edge it stands beside its tile, so that all its buttons can be reached.
void MapTaps::keepPopupAtTile() {
    if (Node* highlight = popup() ? nullptr : m_highlight.get()) highlight->removeFromParent();
    if (!popup() || !m_popupPoint) return;
    const Vec2 point = m_view.ground().convertToWorldSpace(*m_popupPoint);
    if (!Rect({}, window()).containsPoint(point)) return popup()->closeThis();
    constexpr float kBars = 245;  // of the HUD, at the bottom
    const Rect room = popup()->room();
    popup()->setPosition(std::clamp(point.x, -room.origin.x, window().width - room.origin.x - room.size.width),
                         std::clamp(point.y, kBars - room.origin.y,
                                    std::max(kBars - room.origin.y, window().height - 150 - room.origin.y - room.size.height)));
}

// --- marches

void MapTaps::showTroopInfo(const std::string& uuid, bool open) {
    const MarchInfo* march = world().getMarchInfo(uuid);
    if (!march || march->serverId != world().getCurrentServerId() || (uuid == m_followed && (popup() || !open))) return;
    NewBaseTileInfo* panel = open ? createTroopInfoPanel(uuid) : nullptr;
    if (open && !panel) return;
    onCloseTilePopup();
    m_view.viewport().unscheduleAll();
    m_followed = uuid;
    if (panel) m_popup = placeOn(m_view.layers().screen, panel, windowCentre(), 1);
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
