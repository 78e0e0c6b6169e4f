/*
 * Converts between places on the ground and tiles of the kingdoms, and keeps the ground laid out
 * around the camera. Moves go through setPosition: it holds the camera in the launch centre or
 * changes kingdom, and once the camera has strayed far enough it lays land and waste land anew and
 * requests what belongs there. m_lastCentre is the tile in the middle of the window,
 * m_requestCentre the one that the ground was last laid around. Both are counted in the current
 * kingdom, so crossing a border outdates them.
 */
#include "MapCompass.h"
#include "MapStreaming.h"
#include "MapTerritory.h"
#include "controller/city/FunBuildController.h"
#include "mapKit.h"
#include "records/data.h"
#include "view/hud/UIComponent.h"

constexpr int kBlockTiles = 1204;  // a kingdom and the waste land behind it
constexpr Vec2 kMiddleTile{worldGrid::kMiddle, worldGrid::kMiddle},
    kMiddleView{worldGrid::kSide * kHalfTile.x, worldGrid::kSide* kHalfTile.y};

static Vec2 nearestTile(Vec2 tile) { return {std::round(tile.x), std::round(tile.y)}; }
static Vec2 clampedTile(Vec2 tile) {
    return {std::clamp<float>(tile.x, 0, worldGrid::kSide - 1), std::clamp<float>(tile.y, 0, worldGrid::kSide - 1)};
}

VQMapMaskLayer* VQMapMaskLayer::create(int serverId) {
    auto* mask = autoreleased(new VQMapMaskLayer());
    mask->m_serverId = serverId;
    mask->init(Color4B{0, 0, 0, 80}, 171873.125f, 137498.5f);
    // These make the rectangle a kingdom's diamond, which hangs on its left corner.
    mask->ignoreAnchorPointForPosition(false);
    mask->setAnchorPoint({});
    mask->setSkewX(36.869896f);
    mask->setRotation(26.565052f);
    return mask;
}

DynamicTiledMap* DynamicTiledMap::create(WorldMapView& view, Vec2 centre) {
    auto* map = autoreleased(new DynamicTiledMap(view));
    map->m_lastCentre = map->m_requestCentre = centre;
    auto* waste = map->m_wasteLand = autoreleased(new VQTMXTiledMap());
    if (!map->initWithTMXFile(kFile, centre, map->originOf(-1), kBlockTiles)) return nullptr;
    if (!waste->initWithTMXFile(kWasteLandFile, centre, map->originOf(-1), kBlockTiles)) return nullptr;
    placeOn(map, waste, {-3 * kHalfTile.x, -6 * kHalfTile.y}, 2);
    return map;
}

// --- what lies where

Vec2 DynamicTiledMap::originOf(int serverId) const {
    return world().getServerViewPosByPos(WorldController::getServerPosById(serverId == -1 ? world().getCurrentServerId() : serverId));
}

Vec2 DynamicTiledMap::getViewPointByTilePoint(Vec2 tile, int serverId) const {
    const Vec2 d = tile - kMiddleTile;
    // A step in x goes half a tile right and half a tile down, a step in y half a tile left and
    // half a tile down.
    return originOf(serverId) + kMiddleView + Vec2((d.x - d.y) * kHalfTile.x, -(d.x + d.y) * kHalfTile.y);
}

Vec2 DynamicTiledMap::getTileMapPointByViewPointF(Vec2 point) {
    const float a = (point.x - kMiddleView.x) / kHalfTile.x, b = (point.y - kMiddleView.y) / kHalfTile.y;
    // Measured from the middle, a is x - y and b is -(x + y), so half of a - b gives x and half of
    // -a - b gives y.
    return kMiddleTile + Vec2(a - b, -a - b) / 2;
}

Vec2 DynamicTiledMap::getTileMapPointByViewPoint(Vec2 point) { return nearestTile(getTileMapPointByViewPointF(point)); }

// Kingdoms are counted to the upper right and the upper left; each reaches into half of the waste land around it.
Vec2 DynamicTiledMap::blockAt(Vec2 point) const {
    const Vec2 own = WorldController::getServerPosById(world().getCurrentServerId());
    if (world().currentMapType != kNormalMap) return own;
    constexpr float kReach = kBlockTiles + 0.5f;  // a little more, or the very middle of the waste land would belong to the other each time
    const Vec2 blocks = nearestTile((getTileMapPointByViewPointF(point - originOf(-1)) - kMiddleTile) / kReach);
    // A smaller tile y lies to the upper right, where the first count grows, so the axes swap and
    // the sign turns: 700 tiles less in y gives -700 / 1204.5 = -0.58, rounded to -1, and the
    // first count goes up by one.
    return own - Vec2(blocks.y, blocks.x);
}

int DynamicTiledMap::getServerIdByViewPoint(Vec2 point) const {
    const Vec2 block = blockAt(point);
    const int current = world().getCurrentServerId();
    return block == WorldController::getServerPosById(current) ? current : WorldController::getServerIdByServerPoint(block);
}

Vec2 DynamicTiledMap::getTilePointByViewPoint(Vec2 point) const {
    // The origin is taken from the block and not from a kingdom's id, so this gives a tile even
    // where no kingdom lies.
    return getTileMapPointByViewPoint(point - world().getServerViewPosByPos(blockAt(point)));
}

int DynamicTiledMap::indexAt(Vec2 point) const {
    return getServerIdByViewPoint(point) == -1 ? 0 : WorldController::getIndexByPoint(getTilePointByViewPoint(point));
}

Vec2 DynamicTiledMap::viewCentre() const { return (windowCentre() - getPosition()) / getScale(); }
Vec2 DynamicTiledMap::shownTile() const { return clampedTile(m_lastCentre); }
Vec2 DynamicTiledMap::positionFor(Vec2 viewPoint) const { return windowCentre() - viewPoint * getScale(); }

bool DynamicTiledMap::staysInKingdom(Vec2 slide) const {
    // After the slide, the middle shows what now lies that far the other way, hence the minus.
    return getServerIdByViewPoint(convertToNodeSpace(windowCentre() - slide)) == world().getCurrentServerId();
}

bool DynamicTiledMap::isLaidOut(Vec2 viewPoint, float times) const {
    const Vec2 d = viewPoint - getViewPointByTilePoint(m_requestCentre);
    return std::abs(d.x) <= 12 * kHalfTile.x * times && std::abs(d.y) <= 28 * kHalfTile.y * times;
}

std::vector<Vec2> DynamicTiledMap::laidOutTiles() const {
    std::vector<Vec2> tiles;
    const VQTMXLayer* land = getLayer("tile");
    for (int x = -20; x <= 20; ++x)
        for (int y = -20; y <= 20; ++y)
            if (const Vec2 tile = m_requestCentre + Vec2(x, y); land->isInWindow(tile)) tiles.push_back(tile);
    return tiles;
}

void DynamicTiledMap::coverGround(Vec2 tile, bool covered) {
    constexpr uint32_t kBare = 138;
    VQTMXLayer* things = getLayer("ground");
    if (!covered) things->revertTileGID(tile);
    else if (things->getTileGIDAt(tile)) things->setTileGID(kBare, tile);
}

// --- moving

void DynamicTiledMap::setPosition(const Vec2& position) {
    // The position must be set first, as the steps below read the camera's place back from it.
    Node::setPosition(position);
    if (WorldMap::shown() != &m_view) return;
    // A camera that was held back is still in its kingdom, so crossBorder is skipped. After a
    // crossing, the nested setPosition has already done the rest.
    if (!keepInLaunchCentre() && crossBorder()) return;
    if (!isNeedUpdate()) return;
    updateDynamicMap();
    askBorders();
}

// True: the camera was held back.
bool DynamicTiledMap::keepInLaunchCentre() {
    if (!world().isInGreatLaunchCenter()) return false;
    const float least = world().getGreatLaunchCenterRangeMinX(), most = world().getGreatLaunchCenterRangeMaxX();
    const Vec2 tile = getTileMapPointByViewPointF(viewCentre() - originOf(-1));
    const Vec2 inside{std::clamp(tile.x, least, most), std::clamp(tile.y, least, most)};
    if (inside == tile) return false;
    // This goes to Node directly, as the override would lead back in here.
    Node::setPosition(positionFor(getViewPointByTilePoint(inside)));
    m_view.viewport().unscheduleAll();
    return true;
}

// The new kingdom comes to lie in the middle, and the camera goes with it: the same ground stays under the finger. The launch centre
// is closed in, and isn't reached so.
bool DynamicTiledMap::crossBorder() {
    const int current = world().getCurrentServerId(), reached = getServerIdByViewPoint(viewCentre());
    if (reached == -1 || reached == current || reached == world().getGreatLaunchCenterServerId()) return false;
    // Taken before the kingdom changes, while both origins are still measured from the same
    // middle.
    const Vec2 shift = (originOf(reached) - originOf(current)) * getScale();
    popups().forceClearAll(true);
    m_view.changeServer(reached);
    m_isStale = true;
    // The camera can't be over this tile, so the nested setPosition is sure to find a new one;
    // only then does it look at m_isStale.
    m_lastCentre = {-kBlockTiles, -kBlockTiles};
    m_view.viewport().carryAlong(shift);
    setPosition(getPosition() + shift);
    onShowMapMask();
    return true;
}

// The screen is higher than wide, and so is what is laid out: the camera may stray twice as many tiles up as sideways.
bool DynamicTiledMap::isNeedUpdate() {
    const Vec2 tile = getTileMapPointByViewPoint(viewCentre() - originOf(-1));
    if (tile == m_lastCentre) return false;
    m_lastCentre = tile;
    showCoordinates();
    const Vec2 d = m_requestCentre - tile;
    // x - y counts half tiles sideways, x + y those up or down. A move by (3, -3) is 6 sideways
    // and lays the ground anew; one by (3, 3) is 6 up or down and doesn't.
    if (!m_isStale && std::abs(d.x - d.y) <= 5 && std::abs(d.x + d.y) <= 10) return false;
    m_requestCentre = tile;
    return true;
}

void DynamicTiledMap::updateDynamicMap(Vec2 tile, int type) {
    // A negative tile stands for none given: the ground is laid around m_requestCentre and the
    // request has type 0. With a tile, the ground stays as it is and only a request goes out, with
    // type 1 unless another is given.
    const bool here = tile.x < 0 || tile.y < 0;
    if (here) {
        m_isStale = false;
        for (VQTMXTiledMap* map : {static_cast<VQTMXTiledMap*>(this), m_wasteLand}) map->updateMap(m_requestCentre, originOf(-1));
        m_view.territory().drawEdges();
        m_view.streaming().followGround();
    }
    // Over waste land the centre lies outside the kingdom, so the kingdom's nearest tile is
    // requested.
    m_view.streaming().request(clampedTile(here ? m_requestCentre : tile), type != -1 ? type : here ? 0 : 1, world().getCurrentServerId());
}

// Of the kingdoms that the corners of the ground reach into.
void DynamicTiledMap::askBorders() {
    // Keyed by kingdom, so one that several corners reach is asked for once, with the last
    // corner's tile.
    std::map<int, Vec2> reached;
    for (Vec2 corner : {Vec2(-1, -1), Vec2(-1, 1), Vec2(1, 1), Vec2(1, -1)}) {
        const Vec2 point = viewCentre() + Vec2(corner.x * 8 * kHalfTile.x, corner.y * 20 * kHalfTile.y);
        if (const int server = getServerIdByViewPoint(point); server != -1 && server != world().getCurrentServerId())
            reached[server] = clampedTile(getTilePointByViewPoint(point));
    }
    for (auto [server, tile] : reached) m_view.streaming().updataBoderMap(tile, server);
}

// --- what is shown of it

void DynamicTiledMap::showCoordinates() const {
    UIComponent* hud = UIComponent::getInstance();
    if (!hud) return;
    const Vec2 tile = shownTile();
    hud->m_xCoordText->setString(CC_ITOA(int(tile.x)));
    hud->m_yCoordText->setString(CC_ITOA(int(tile.y)));
    hud->m_zCoordText->setString(CC_ITOA(world().getCurrentServerId()));
    if (!player().isInSelfServer()) hud->setServerText(world().getCurrentServerId());
    hud->setSerchCoordState();
}

void DynamicTiledMap::onShowMapMask() {
    Node* masks = m_view.layers().masks;
    masks->removeAllChildren();
    if (world().currentMapType != kNormalMap) return;
    const bool mayFight = world().kuafuKillOpen == 1 && buildings().getMainCityLv() >= world().switches.kuafuKillLvLimit;
    for (int i = 0; i < 9; ++i) {
        const Vec2 block = WorldController::getServerPosById(world().getCurrentServerId()) + WorldController::getChangePointByTypeNum(i);
        // Number 0 is taken as the middle block, whose kingdom is known without a lookup.
        const int server = i ? WorldController::getServerIdByServerPoint(block) : world().getCurrentServerId();
        if (world().isInSelfServer(server) || (mayFight && server == world().kuafuTargetServer)) continue;
        // A block's view position is the lower left of the box around its diamond; half the box's
        // height above it is the left corner, where the mask hangs.
        placeOn(masks, VQMapMaskLayer::create(server), world().getServerViewPosByPos(block) + Vec2(0, kMiddleView.y));
    }
}
