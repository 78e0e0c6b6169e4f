// The map's windows with sample data, and what nothing on the map shows by itself.
#include "controller/Features.h"
#include "controller/Shows.h"
#include "controller/marches/EnemyInfoController.h"
#include "scene/world/BlackCloud.h"
#include "scene/world/MapTerritory.h"
#include "scene/world/mapKit.h"
#include "scene/world/marchSprites.h"
#include "view/marches/marches.h"
#include "world.h"

static WorldCityInfo sampleTile(WorldCityType type, const char* monster = "") {
    WorldCityInfo tile;
    tile.setInfo(worldGrid::indexOf({512, 384}), world().getSelfServerId());
    tile.type = type;
    tile.windowEnd = worldNow() + 150 * 60000;
    tile.monster = {monster, 1000, 250};
    return tile;
}

static PopupBaseView* openSampleClouds(bool drifting) {
    PopupBaseView* view = PopupBaseView::create();
    if (!view->init()) return nullptr;
    view->setContentSize(window());
    view->setModelLayerTouchCallback([view](Touch*) { view->closeSelf(); });
    placeOn(view, CCLoadSprite::createSprite("levelMap.png"), windowCentre());
    if (drifting) {
        Node* map = placeOn(view, Node::create(), windowCentre());
        CloudLayer* clouds = placeOn(placeOn(map, Node::create(), {}), CloudLayer::create(), {});
        CCLoadSprite::autoDoResourceByDozizedoIndex(28, view);
        for (int i = 0; i < 5; ++i)
            clouds->addCloud(CCLoadSprite::createSprite("gary_cloud_4.png"), Vec2(0.2f, 0.2f) * i, {i * 70.f - 200, i % 2 * 200.f - 100});
        map->runAction(forever(Sequence::create(MoveBy::create(2, {-120, 0}), MoveBy::create(2, {120, 0}))));
    } else if (BlackCloud* fog = BlackCloud::create("sampleFog", 0, 128)) {
        placeOn(view, fog, {})->openFog(windowCentre(), 3);
    }
    return asDialog(view);
}

Node* findWorldPlace(const std::string& name) {
    WorldMapView* view = WorldMapView::instance();
    if (!view) return nullptr;
    if (name.starts_with("march:")) return view->layers().figures->findByName(name);
    int x = 0, y = 0;
    if (sscanf(name.c_str(), "tile:%d,%d", &x, &y) != 2) return nullptr;
    Node* place = view->layers().floor->findByName("tappedTile");
    if (!place) (place = placeOn(view->layers().floor, Node::create(), {}))->setName("tappedTile");
    place->setPosition(view->getViewPointByTilePoint(Vec2(x, y)));
    return place;
}

static PopupBaseView* openSampleScout() {
    WorldCityInfo city = sampleTile(kCityTile);
    city.setCityIndex(world().getSelfCityIndex());
    city.ownerName = "Briarfox";
    city.allianceTag = "ASH";
    return openScout(city);
}

static PopupBaseView* openSampleHordeAttack() {
    EnemyInfo horde(*Dictionary::create());
    horde.type = kZombieMarch;
    horde.uuid = "sample";
    horde.uid = "9405";
    horde.allianceId = "12000";
    horde.attackText = "X:512 Y:384";
    horde.arrival = data().getWorldTime() + 600;
    enemyInfo().enemies.push_back(horde);
    PopupBaseView* view = openMonsterAttackUp();
    if (view) view->addEndCallback([] { std::erase_if(enemyInfo().enemies, [](const EnemyInfo& each) { return each.uuid == "sample"; }); });
    return view;
}

template <class Draw> static bool drawOnMap(Draw draw) {
    if (WorldMapView::instance()) draw(*WorldMapView::instance());
    return WorldMapView::instance();
}

static void drawSampleKnight(WorldMapView& map) {
    MarchInfo march;
    march.monsterLevel = 6;
    march.startIndex = march.targetIndex = world().getSelfCityIndex();
    if (Node* knight = createHeiqishiSoldier(march)) placeOn(map.layers().figures, knight, map.ground().viewCentre() - Vec2(0, 220));
}

static PopupBaseView* openSampleSearch() {
    const MarchInfo* march = ownMarchTo(kRuinTile);
    return march ? openRuinSearch(march->targetIndex) : nullptr;
}

static PopupBaseView* openSampleFavorite() { return openAddFavorite({{512, 384}, lang("108579"), 1, world().getSelfServerId()}, true); }

constexpr const char *kInRuin = "server station ruin; wait 5", *kOnMap = "tap m_homeBG; wait 4";

// clang-format off
constexpr WindowRow worldWindows[] = {
    {"ActBossPopUp",               [] { return openActBoss(sampleTile(kBossTile, "9445")); }},
    {"AddFavorite",                openSampleFavorite},
    {"BlackCloud",                 [] { return openSampleClouds(false); }},
    {"BuildingCrashView",          openBuildingCrash},
    {"CloudLayer",                 [] { return openSampleClouds(true); }},
    {"CrossServerAlertPopUpView",  [] { return openCrossServerAlert([] {}); }},
    {"FavoriteList",               openFavorites},
    {"MinimapView",                openMinimap},
    {"MonsterAttackDetailView",    openSampleSearch, kInRuin},
    {"MonsterAttackUp",            openSampleHordeAttack},
    {"MonsterDetailView",          [] { return openRuinDurations(sampleTile(kRuinTile)); }},
    {"MoveToView",                 openMoveTo},
    {"ScoutInfo",                  openSampleScout},
    {"ServerListPopUpView",        openServerList},
    {"TransKingdomAlertPopUpView", [] { return openKingdomMoveQuestion(1); }},
    {"WarNoticeInfoView",          [] { return openWarNotice({.st = worldNow() + 2 * 86400000.}); }},
    {"WildMonsterPopUp",           [] { return openWildMonster(sampleTile(kMonsterTile, "9400")); }},
};
constexpr ShowRow worldShows[] = {
    {"addAllianceArea",       [] { return drawOnMap([](auto& map) { map.territory().addAllianceArea(world().getSelfCityIndex(), true); }); }, kOnMap},
    {"addConflictArea",       [] { return drawOnMap([](auto& map) { map.territory().addConflictArea(); }); }, kOnMap},
    {"createHeiqishiSoldier", [] { return drawOnMap(drawSampleKnight); }, kOnMap},
};
// clang-format on

void registerWorldSamples() {
    features::add(worldWindows);
    features::add(worldShows);
}
