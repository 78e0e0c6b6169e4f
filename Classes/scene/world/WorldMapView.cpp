#include "WorldMapView.h"
#include "DynamicTiledMap.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/notices.h"
#include "Ext/sceneSheets.h"
#include "Ext/shorthands.h"
#include "MapCompass.h"
#include "MapEffects.h"
#include "MapGuide.h"
#include "MapMarches.h"
#include "MapStreaming.h"
#include "MapTaps.h"
#include "MapTerritory.h"
#include "MapTiles.h"
#include "commands/world/WorldCommands.h"
#include "controller/Features.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/marches/lateMarches.h"
#include "controller/net/NetControllerAdvanced.h"
#include "engine/scene/actions.h"
#include "mapKit.h"
#include "records/alliance/notices.h"
#include "records/chat/notices.h"
#include "records/data.h"
#include "records/download/notices.h"
#include "records/hud/notices.h"
#include "records/world/notices.h"
#include "records/world/worldState.h"
#include "scene/SceneTransition.h"
#include "view/stages/zones.h"
#include "view/world/world.h"

constexpr int kGlideTag = 1;

WorldMapView::WorldMapView() = default;

WorldMapView::~WorldMapView() {
    if (s_shown == this) s_shown = nullptr;
    if (m_viewport) m_viewport->touchDelegate = nullptr;
}

bool WorldMapView::init(Vec2 centre, MapType type, int serverId) {
    if (!Layer::init()) return false;
    for (const std::string& sheet : sheetsOfWorldMap()) CCLoadSprite::autoDoResourceByPath(sheet, this);
    ParticleController::initParticle();
    addEndCallback(ParticleController::releasePool);

    player().currentServerId = world().getSelfServerId();
    world().enterMap(type);
    world().clearCityInfo();
    lateMarches().resetRetryTime();
    if (!WorldController::isInMap(centre)) centre = world().getSelfPoint();
    if (!WorldController::isInMap(centre)) centre = {worldGrid::kMiddle, worldGrid::kMiddle};  // the city has fallen
    if (!(m_ground = DynamicTiledMap::create(*this, centre))) return false;
    addLayers();
    addViewport();
    m_streaming = std::make_unique<MapStreaming>(*this);
    m_tiles = std::make_unique<MapTiles>(*this);
    m_territory = std::make_unique<MapTerritory>(*this);
    m_marches = std::make_unique<MapMarches>(*this);
    m_effects = std::make_unique<MapEffects>(*this);
    m_taps = std::make_unique<MapTaps>(*this);
    m_guide = std::make_unique<MapGuide>(*this);
    if (settings().getBoolForKey("ISetting_3DWorld", true)) lean();

    s_shown = this;
    world().isMapActive = true;
    if (world().serverList.empty()) world().getServerList();
    world().initFavoriteInfo();
    gotoTilePoint(centre, true, serverId);

    m_observers.on(notice::fakeCampTalks, [this](Integer* index) { m_guide->addPopDialog(index->getValue()); });
    m_observers.on(notice::backFromChat, [this] { m_ground->getLayer("tile")->reset(); });
    m_observers.on(notice::serversCame, [this] { m_ground->showCoordinates(); });  // with the State's name
    m_observers.on(notice::artPacksCame, [this] {  // it may be the skin of a city or of soldiers; fights go on
        for (auto& [uuid, march] : world().marches) march.redraw = true;
        m_tiles->redrawAtAnswer();
        updateDynamicMap();
    });
    m_observers.on({notice::allianceJoined, notice::allianceLeft}, [this] {
        recognizeOwners();
        redrawAll();  // the server says whose marches are allies' now
    });
    m_observers.on(notice::windowOpened, [this] { m_taps->onCloseTilePopup(); });
    m_observers.on(notice::goHome, [this] { goHome(); });
    return true;
}

void WorldMapView::addLayers() {
    addChild(m_table = Node::create());
    m_table->setContentSize(window());
    m_table->setAnchorPoint({0.5f, 0.5f});
    m_table->setPosition(windowCentre());
    m_table->addChild(m_ground);
    using L = MapLayers;
    for (auto layer : {&L::floor,
                       &L::edges,
                       &L::lines,
                       &L::objects,
                       &L::items,
                       &L::plates,
                       &L::labels,
                       &L::particles,
                       &L::figures,
                       &L::effects,
                       &L::masks,
                       &L::bars})
        m_ground->addChild(m_layers.*layer = Node::create(), 3);
    addChild(m_layers.screen = Node::create(), 2);
    m_layers.screen->addChild(m_compass = MapCompass::create(*this));
}

void WorldMapView::addViewport() {
    const bool tablet = CCCommonUtils::isAdriodPad(), manyKingdoms = world().currentMapType == kNormalMap;
    const Size scene = manyKingdoms ? Size(3 * WorldController::kBlockWidth, 3 * WorldController::kBlockHeight)
                                    : Size(worldGrid::kSide * WorldController::kTileWidth, worldGrid::kSide * WorldController::kTileHeight);
    addChild(m_viewport = HFViewport::create(), -1);
    m_ground->setScale(world().mapScale = tablet ? 0.66f : 1);
    m_viewport->setViewPortTarget(m_ground);
    m_viewport->setSceneSize(int(scene.width), int(scene.height));
    m_viewport->setWorldBound({{}, scene});
    m_viewport->isDiamondBound = true;
    m_viewport->setZoomLimitationMin(tablet ? 0.6f : 0.8f);
    m_viewport->setZoomLimitationMax(tablet ? 1 : 1.5f);
    m_viewport->maxInertiaSpeedX = 25;
    m_viewport->maxInertiaSpeedY = 12;
    m_viewport->touchDelegate = this;
}

// The map lies like a table before the eye, and haze covers its far end.
void WorldMapView::lean() {
    m_viewport->is3DMode = true;
    m_table->setRotation3D({-15, 0, 0});
    addChild(m_fog = Sprite::create("world_fog_original.png"), 1);
    m_fog->setAnchorPoint({0, 1});
    m_fog->setPosition(0, window().height);
    m_fog->setScaleX(window().width / m_fog->getContentSize().width);
    fitFog();
}

void WorldMapView::fitFog() {
    if (!m_fog) return;
    const float full = window().height / m_fog->getContentSize().height / 3;
    m_fog->setScaleY(full - full * 2 / 3 * (m_ground->getScale() - 0.8f) / 0.7f);
}

void WorldMapView::onEnter() {
    Layer::onEnter();
    sounds().playBGMusic(worldLesson().firstEntry ? "zombie_siege" : "m_field");
    scheduleUpdate();
    // The HUD of this scene comes after it.
    scheduleOnce([this](float) { m_ground->showCoordinates(); }, 0, "coordinates");
    explainLand();
}

constexpr const char* kExplained = "world_btn_touch_times";
bool WorldMapView::isExplained() { return settings().getIntegerForKey(kExplained); }

// The first time in his own State, an ally says what the land is good for. What the map was opened for follows her words, however they
// end, and if he leaves the map before that, at his next visit.
void WorldMapView::explainLand() {
    if (!player().isInSelfServer()) return;
    constexpr const char* kGatheringLesson = "6031200";  // which tells him the same
    const bool learnsIt = worldLesson().step == kGatheringLesson;
    if (isExplained() || buildings().getMainCityLv() <= 1 || (!worldLesson().step.empty() && !learnsIt)) return;
    settings().setIntegerForKey(kExplained, 1);
    settings().flush();
    if (learnsIt) return;
    m_words.once(0.5f, [this] {
        openZoneTip(ZoneTip::kWorld, false);
        m_words.every(0.2f, [this] {
            if (popups().getCurrentPopupView()) return;
            m_words.stop();
            updateDynamicMap();
        });
    });
}

void WorldMapView::onExit() {
    if (s_shown == this) {
        m_taps->onCloseTilePopup();
        m_marches->finishAllBattles();
        m_marches->clearAllMarch();
        worldLesson().holdsData = false;
        if (player().isPlayerUid() && data().loggedIn) (new WorldLeaveCommand())->sendAndRelease();
        visitKingdom(player().currentServerId = world().getSelfServerId());
        world().purge();
        s_shown = nullptr;
    }
    VQSkeletonDataManager::purge();
    Layer::onExit();
}

void WorldMapView::update(float) {
    m_streaming->drawPending();
    m_streaming->askForNews();
    m_tiles->endWhatIsOver();
    m_marches->dropOrphans();
    m_taps->keepPopupAtTile();
    m_compass->updateDirection();
    m_guide->releaseAfterLesson();
}

void WorldMapView::leaveWorld() { sceneSwitch().gotoScene(sceneSwitch().getPreSceneId() == kIslandScene ? kIslandScene : kCityScene); }

void WorldMapView::clearPopupView() {
    if (!m_taps->onCloseTilePopup()) leaveWorld();
}

// --- kingdoms

// News of another kingdom come by a connection of their own.
void WorldMapView::visitKingdom(int serverId) {
    if (!CCCommonUtils::checkIsOpenByKey("live_between_state")) return;
    NetControllerAdvanced* road = NetControllerAdvanced::shared();
    if (road->isConnected()) (new WorldLeaveCrossServerCommand())->sendAndRelease();
    road->setIsLogin(false);
    road->disconnect();
    road->clearRequestQueue();
    road->clearSpecialCommand();
    if (world().isInSelfServer(serverId)) return;
    settings().setScrambledForKey("na_uid", "cr_" + player().uid);
    settings().setScrambledForKey("na_sid", std::to_string(serverId));
    settings().setScrambledForKey("na_loginType", "1");
    road->setZone(fmt::format("MUV{}", serverId));
    road->initConnectionList();
    auto* login = new LoginCrossServerCommand();
    login->setDefaultUserName();
    login->sendAndRelease();
}

void WorldMapView::changeServer(int serverId) {
    player().currentServerId = serverId;
    data().returnedToForeground = false;
    m_taps->onCloseTilePopup();
    m_streaming->forgetAll();
    m_effects->clear();
    m_marches->finishAllBattles();
    m_marches->clearAllMarch();
    m_tiles->releaseAll();
    world().clearCityInfo();
    visitKingdom(serverId);
    if (Node* cover = createChangeServerCover(serverId)) m_layers.screen->addChild(cover);
    postNotification("world.server.changed", Integer::create(serverId));
}

void WorldMapView::redrawAll() {
    m_marches->finishAllBattles();
    m_marches->clearAllMarch();
    m_tiles->releaseAll();
    m_ground->showCoordinates();  // after a move that nobody heard of, this State is home
    updateDynamicMap();
}

// --- going places

void WorldMapView::gotoTilePoint(Vec2 tile, bool forceRequest, int server) {
    if (!WorldController::isInMap(tile)) return;
    const bool abroad = server > 0 && server != world().getCurrentServerId();
    if (abroad) changeServer(server);
    popups().restUnderFinger();  // other land comes up there
    m_ground->stopActionByTag(kGlideTag);
    m_viewport->unscheduleAll();
    setScrolling(false);
    const int asked = m_streaming->requestCount();
    // The own city is four tiles, and stands in the middle as a whole.
    const bool home = tile == world().getSelfPoint() && player().isInSelfServer();
    m_ground->centreOn(m_ground->getViewPointByTilePoint(tile) + Vec2(0, home ? kHalfTile.y - 1 : 0));
    m_ground->showCoordinates();
    m_ground->onShowMapMask();
    const bool isAwaited = awaitedOnMap() != AwaitedOnMap();
    if ((forceRequest || abroad || isAwaited) && asked == m_streaming->requestCount()) updateDynamicMap();
}

void WorldMapView::glideTo(Vec2 tile, std::function<void()> then) {
    m_ground->stopActionByTag(kGlideTag);
    m_viewport->unscheduleAll();
    Action* glide = Sequence::create(EaseSineOut::create(MoveTo::create(1, m_ground->positionFor(getViewPointByTilePoint(tile)))),
                                     CallAction::create([then = std::move(then)] {
                                         if (then) then();
                                     }));
    glide->setTag(kGlideTag);
    m_ground->runAction(glide);
}

void WorldMapView::onFocusMyCity() { gotoTilePoint(world().getSelfPoint(), false, world().getSelfServerId()); }

void WorldMapView::goHome() {
    playSound("ui_confirm");
    m_taps->onCloseTilePopup();
    onFocusMyCity();
    m_viewport->moveLocked = false;
}

void WorldMapView::gotoMonsterAndOpen(Vec2 tile) {
    const Vec2 way = tile - m_ground->centreTile();
    const bool near = std::abs(way.x) < 5 && std::abs(way.y) < 8;
    if (near) glideTo(tile);
    m_opening.once(near ? 1.2f : 0.5f, [this, tile] {
        awaitOnMap({.tile = WorldController::getIndexByPoint(tile)});
        gotoTilePoint(tile);
    });
}

// --- fingers

// Particles stand still while the map moves under the finger, but for the smoke over burning cities.
static void freezeParticles(Node* node, bool frozen) {
    if (node->getName() == kCitySmokeName) return;
    if (auto* particles = dynamic_cast<ParticleSystemQuad*>(node)) frozen ? particles->unscheduleUpdate() : particles->scheduleUpdate();
    for (const auto& child : node->getChildren()) freezeParticles(child, frozen);
}

void WorldMapView::setScrolling(bool scrolling) {
    if (m_scrolls != scrolling) {
        m_scrolls = scrolling;
        freezeParticles(m_layers.particles, scrolling);
    }
    if (data().gameUiVisible) postNotification(scrolling ? notice::hideHudButtons : notice::showHudButtons);
}

bool WorldMapView::onBeginScroll(const Vec2&) {
    m_ground->stopActionByTag(kGlideTag);
    m_buttonsBack.stop();
    m_taps->closeMarchPanel();
    setScrolling(true);
    return true;
}

void WorldMapView::onEndScroll(const Vec2&) {
    m_territory->onShowAAreaLb(false);
    m_buttonsBack.once(0.5f, [this] {
        setScrolling(false);
        m_taps->makeRoom();
    });
}

void WorldMapView::onEndZoom(float scale) {
    world().mapScale = scale < 0.2f ? 1 : scale;
    setScrolling(false);
}

void WorldMapView::onSingleTouchBegin(const Vec2&) {
    worldLesson().huntsMonster = false;
    m_territory->onShowAAreaLb(true);
    m_taps->onTouchDown();
}

void WorldMapView::onSingleTouchEnd(const Vec2& point) {
    setScrolling(false);
    m_territory->onShowAAreaLb(false);
    m_taps->tap(point);
}

bool WorldMapView::isCityType(Touch* touch) const {
    return world().tileOrLand(m_ground->indexAt(m_ground->convertTouchToNodeSpace(touch))).type == kCityTile;
}

void WorldMapView::setLocked(bool locked) {
    m_viewport->moveLocked = locked;
    m_taps->isLocked = locked;
}

// --- what is asked of its parts

void WorldMapView::updateDynamicMap(Vec2 tile, int type) { m_ground->updateDynamicMap(tile, type); }
void WorldMapView::followNews(Vec2 tile, int type) { m_streaming->followNews(tile, type); }
void WorldMapView::createCity(WorldCityInfo& tile) { m_tiles->createCity(tile); }
bool WorldMapView::updateMarchTarget(MarchInfo& march, double now, float seconds) {
    return m_marches->updateMarchTarget(march, now, seconds);
}
void WorldMapView::showTroopInfo(const std::string& uuid, bool open) { m_taps->showTroopInfo(uuid, open); }
void WorldMapView::autoFollowZombieMarch() { m_taps->autoFollowZombieMarch(); }
void WorldMapView::afterMonsterDead(int index) { m_tiles->afterMonsterDead(index); }
void WorldMapView::addBombAction(int index) { m_effects->addBombAction(index); }
void WorldMapView::trebuchetAttack(int index) { m_effects->trebuchetAttack(index); }
void WorldMapView::doTeleport(int arrives, int index, const std::string& ownerName) {
    m_effects->doTeleport(arrives == 1, index, ownerName);
}
void WorldMapView::doAllianceArea(int placed, int index, int tileType) { m_territory->doAllianceArea(placed == 1, index, tileType); }
void WorldMapView::doAddResTile(int index, int, int resourceType) { m_effects->doAddResTile(index, resourceType); }
void WorldMapView::resetAAreaInfo(int centre, int size) { m_territory->resetAAreaInfo(centre, size); }
void WorldMapView::onRefreshAAreaBuilding(int index, int state, bool isResourcePoint) {
    m_territory->onRefreshAAreaBuilding(index, state, isResourcePoint);
}
worldGrid::Place WorldMapView::middle() const {
    return {world().getCurrentServerId(), WorldController::getIndexByPoint(m_ground->shownTile())};
}
Vec2 WorldMapView::getViewPointByTilePoint(Vec2 tile, int server) const { return m_ground->getViewPointByTilePoint(tile, server); }
void WorldMapView::onExperienceAni(int stamina) { MapEffects::onExperienceAni(stamina); }
