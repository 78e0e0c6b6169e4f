// A whole kingdom in small, with its neighbours around it. Of the launch centre it shows the square that is fought for.
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "PanArea.h"
#include "commands/alliance/AllianceCommands.h"
#include "records/alliance/AllianceInfo.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/notices.h"
#include "scene/world/mapKit.h"
#include "world.h"

namespace {
constexpr Size kMinimapScene{1920, 1160};
constexpr Vec2 kMinimapCentre{960, 580}, kHalfKingdom{960, 480};

enum MarkerKind { kMemberMarker, kLeaderMarker, kTerritoryMarker, kCityMarker, kThroneMarker };
constexpr const char* markerPictures[] = {
    "position_alli.png", "position_lord.png", "position_territory.png", "position_city.png", "relic_city.png"};
constexpr float markerScales[] = {0.5f, 1, 0.6f, 1, 1};
// The neighbours, by the corner of the diamond that they touch.
constexpr Vec2 corners[] = {{1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
Vec2 blockAt(Vec2 corner) { return {(corner.x + corner.y) / 2, (corner.y - corner.x) / 2}; }

class MinimapView : public PopupBaseView {
public:
    static MinimapView* create() { return make<MinimapView>(); }
    bool init() override {
        if (!load("MinimapView", {common(108), common(113)})) return false;
        hudRecord().mode = HudMode::plain;
        m_serverId = world().getCurrentServerId();
        m_pan = PanArea::in(m_mapNode, kMinimapScene, [this](Vec2 point) { onSingleTouchEnd(point); });
        m_memberBtn->setVisible(player().isInAlliance());
        m_allyLegend->setVisible(player().isInAlliance());
        m_territoryLegend->setVisible(world().switches.hasTerritories);
        m_zoneBtn->setVisible(!isLaunchCentre());
        m_settingBtn->setVisible(m_zoneBtn->isVisible() || m_memberBtn->isVisible());
        if (!player().isInAlliance()) {  // one switch, and one kind of marker
            m_switchPlate->setContentSize({92, 116});
            m_legend->setContentSize({156, 46});
            m_cityLegend->setPositionY(0);
        }
        draw();
        m_pan->centreOn(pointOf(shownTile()));
        m_pan->zoomOut([this] {
            if (!isLaunchCentre() && !settings().getBoolForKey("isMiniMapOpened")) showZones(true);
        });
        showLegend();
        m_observers.on(notice::serversCame, [this] {
            draw();
            onShown();
        });
        m_second.every(0.5f, [this] { showThroneTime(); });
        world().getServerList();  // Governors come and go
        if (player().isInAlliance())
            (new GetAllianceMemberPointCommand)
                ->then(this, [this](const Dictionary& params) { onMemberDataBack(params); })
                ->sendAndRelease();
        return true;
    }

    void onShown() override {
        const ServerListInfo* server = world().findServer(m_serverId);
        const bool hasKing = server && !server->kingName.empty();
        m_titleLabel->setString(isLaunchCentre() ? lang("171738") : server ? server->name : lang("108758"));
        m_kingLabel->setString(
            lang(isLaunchCentre() ? "171876" : "110025", hasKing ? nameWithTag(server->kingName, server->allianceTag) : lang("108714")));
        m_flagNode->removeAllChildren();
        if (hasKing) addBanner(m_flagNode, *server, {});
        showThroneTime();
    }

    // From another kingdom's minimap, the way back leads into that kingdom.
    bool onBackKey() override {
        if (m_serverId == world().getCurrentServerId()) return false;
        showState(m_serverId);
        return true;
    }

private:
    BIND_ALL(m_mapNode, m_titleLabel, m_kingLabel, m_throneNode, m_throneLabel, m_allyLegend, m_territoryLegend, m_memberBtn, m_zoneBtn,
             m_noMembers, m_noZones, m_flagNode, m_legend, m_cityLegend, m_switches, m_switchPlate, m_settingBtn, onBackClick,
             onSettingClick, onServerClick, onMemberClick, onZoneClick);
    bool isLaunchCentre() const { return m_serverId == world().getGreatLaunchCenterServerId(); }
    bool isHome() const { return world().isInSelfServer(m_serverId); }
    static Vec2 shownTile() { return WorldMapView::instance() ? WorldMapView::instance()->ground().centreTile() : world().getSelfPoint(); }

    Vec2 halfTile() const { return kHalfKingdom / float(isLaunchCentre() ? world().getGreatLaunchCenterRange() + 1 : worldGrid::kSide); }
    Vec2 pointOf(Vec2 tile) const {
        const Vec2 d = tile - Vec2(worldGrid::kMiddle, worldGrid::kMiddle);
        return kMinimapCentre + Vec2((d.x - d.y) * halfTile().x, -(d.x + d.y) * halfTile().y);
    }
    int indexAt(Vec2 point) const {  // 0: none
        const float across = (point.x - kMinimapCentre.x) / halfTile().x, down = (kMinimapCentre.y - point.y) / halfTile().y;
        const int x = int(std::lround((down + across) / 2)), y = int(std::lround((down - across) / 2)),
                  half = world().getGreatLaunchCenterRange() / 2;
        if (isLaunchCentre() && (std::min(x, y) < -half || std::max(x, y) >= half)) return 0;
        return worldGrid::indexOf({worldGrid::kMiddle + x, worldGrid::kMiddle + y});
    }

    // --- the picture

    void addSheet(const char* file) const {
        Sprite* sheet = placeOn(m_pan->picture(), Sprite::create(file), kMinimapCentre);
        sheet->setScale(2 * kHalfKingdom.x / sheet->getContentSize().width);
    }

    // A diamond is laid from five pieces, for no sheet has room for a whole one.
    void addDiamond(Vec2 offset, uint8_t light) const {
        constexpr std::pair<const char*, Vec2> pieces[] = {{"minimap_1.png", {0, 0}},
                                                           {"minimap_2.png", {0, 369}},
                                                           {"minimap_3.png", {0, -369}},
                                                           {"minimap_4.png", {-700.5f, 0}},
                                                           {"minimap_5.png", {700.5f, 0}}};
        for (auto [frame, place] : pieces) {
            Sprite* piece = placeOn(m_pan->picture(), CCLoadSprite::createSprite(frame), kMinimapCentre + offset + place);
            piece->setScale(1.5f);
            piece->setColor({light, light, light});
        }
    }

    // The home kingdom is the bright one; the others lie in the shade.
    void addKingdoms() const {
        constexpr Vec2 around[] = {
            {-1, -1},
            {-1, 1},
            {1, 1},
            {1, -1},
            {0, 2},
            {0, -2},
            {2, 2},
            {2, 0},
            {2, -2},
            {-2, 2},
            {-2, 0},
            {-2, -2},
        };
        const Vec2 block = WorldController::getServerPosById(m_serverId);
        for (Vec2 way : around) {
            const bool isOwn = !isLaunchCentre() && world().isInSelfServer(WorldController::getServerIdByServerPoint(block + blockAt(way)));
            addDiamond({way.x * (kHalfKingdom.x - 3), way.y * (kHalfKingdom.y - 3)}, isOwn ? 255 : 110);
        }
        if (isLaunchCentre()) addSheet("minimap_centre.png");
        else addDiamond({}, isHome() ? 255 : 200);
    }

    // A light runs along the border, piece by piece.
    void addEdge() const {
        constexpr float kPiece = 128;
        for (Vec2 side : corners)
            for (float done = 0; done < kHalfKingdom.x; done += kPiece) {
                const float length = std::min(kPiece, kHalfKingdom.x - done);
                Sprite* light = placeOn(m_pan->picture(),
                                        CCLoadSprite::createSprite("edge_light_0.png"),
                                        kMinimapCentre + Vec2(side.x * (done - kHalfKingdom.x), side.y * done / 2));
                light->setName("edge");
                light->setAnchorPoint({side.x > 0 ? 0.f : 1.f, 0.5f});
                light->setScaleX(length / kPiece);
                light->setSkewY(std::atan(side.x * side.y * length / kPiece / 2) * 180 / float(M_PI));
                light->runAction(forever(playFrames("edge_light_%d.png", 0, 5, 1)));
            }
    }

    void draw() {
        m_pan->picture()->removeAllChildren();
        addKingdoms();
        addEdge();
        if (m_showsZones) addZones();
        if (!isLaunchCentre() && !QJCommonUtils::isInMergeServer())
            for (Vec2 corner : corners) addNeighbour(corner);
        addMarkers();
        const bool isHere = m_serverId == world().getCurrentServerId();
        m_locator = placeOn(m_pan->picture(), CCBLoadFile("UIMAPArrow"), pointOf(isHere ? shownTile() : world().getSelfPoint()), 100);
        m_locator->setVisible(isHere || isHome());
        m_noMembers->setVisible(!m_showsMembers);
        m_noZones->setVisible(!m_showsZones);
    }

    void addMarkers() {
        std::map<int, MarkerKind> kinds{{worldGrid::kThroneIndex, kThroneMarker}};
        if (isHome())
            for (auto [index, kind] : m_allies)
                if (m_showsMembers || kind == kLeaderMarker) kinds[index] = kind;
        if (isHome() && world().getSelfCityIndex()) kinds[world().getSelfCityIndex()] = kCityMarker;
        m_markers.clear();
        for (auto [index, kind] : kinds) {
            const char* picture = kind == kThroneMarker && isLaunchCentre() ? "u_BackLand02.png" : markerPictures[kind];
            Sprite* marker =
                placeOn(m_pan->picture(), CCLoadSprite::createSprite(picture), pointOf(WorldController::getPointByIndex(index)), 1 + kind);
            marker->setName(markerPictures[kind]);
            marker->setScale(markerScales[kind]);
            m_markers[index] = marker;
        }
        spreadMarkers();
    }

    // Allies live wall to wall, and would cover each other and the player's own city.
    void spreadMarkers() const {
        struct Spot {
            Node* marker;
            Vec2 place;
            float radius;
            bool stays;
        };
        std::vector<Spot> spots;
        for (auto [index, marker] : m_markers) {
            const Size size = marker->boundingBox().size;
            const bool stays = marker->getLocalZOrder() >= 1 + kCityMarker;
            spots.push_back({marker, marker->getPosition(), std::min(size.width, size.height) / 2 + 0.5f, stays});
        }
        bool moves = true;
        for (int round = 0; round < 60 && std::exchange(moves, false); ++round)
            for (size_t i = 0; i < spots.size(); ++i)
                for (size_t j = i + 1; j < spots.size(); ++j) {
                    Spot &one = spots[i], &other = spots[j];
                    const Vec2 way = other.place - one.place;
                    const float distance = way.length(), missing = one.radius + other.radius - distance;
                    if (missing < 0.1f || (one.stays && other.stays)) continue;
                    const Vec2 push = way / std::max(distance, 0.1f) * missing;
                    if (!one.stays) one.place -= push * (other.stays ? 1 : 0.5f);
                    if (!other.stays) other.place += push * (one.stays ? 1 : 0.5f);
                    moves = true;
                }
        for (const Spot& spot : spots) spot.marker->setPosition(spot.place);
    }

    void addBanner(Node* parent, const ServerListInfo& server, Vec2 place) {
        if (server.banner.empty() || !CCCommonUtils::isShowFlagForChinese()) return;
        const std::string flag = server.banner == "HK" ? CCCommonUtils::changeHKToChinaFlag(server.banner) : server.banner;
        if (SpriteFrame* cloth = CCLoadSprite::loadNationalFlag(flag, this))
            CCCommonUtils::setSpriteMaxSize(placeOn(parent, CCFlagWaveSprite::create(cloth), place, 11), 40);
    }

    void addNeighbour(Vec2 corner) {
        const ServerListInfo* server =
            world().findServer(WorldController::getServerIdByServerPoint(WorldController::getServerPosById(m_serverId) + blockAt(corner)));
        if (!server) return;
        const Vec2 place = kMinimapCentre + Vec2(corner.x * 452, corner.y * 309), above{0, corner.y > 0 ? 58.f : -58.f};
        Sprite* arrow = placeOn(m_pan->picture(), CCLoadSprite::createSprite("minimap_arrow1.png"), place, 10);
        arrow->setName("neighbour");
        arrow->setRotation(-std::atan2(corner.y, corner.x) * 180 / float(M_PI));
        placeOn(m_pan->picture(), CCLoadSprite::createSprite("minimap_serBg.png"), place + above, 10);
        placeOn(m_pan->picture(), mapLabel(server->name, 22, palette::amber), place + above + Vec2(-14, 0), 11)->setMaxScaleXByWidth(140);
        addBanner(m_pan->picture(), *server, place + above + Vec2(74, 0));
        TapArea::over(arrow, [this, id = server->id, name = server->name, corner] {
            askText(lang("108899", name), [=, this] { moveTo(id, corner); });
        })->setSwallowsTouches(true);
    }

    // The map slides on until the neighbour fills half of the screen, and goes on from there as his.
    void moveTo(int serverId, Vec2 corner) {
        if (m_showsZones) showZones(false);
        const Vec2 border{corner.x * 505, corner.y * 351};
        m_pan->glideOver(kMinimapCentre + border, [=, this] {
            m_serverId = serverId;
            draw();
            onShown();
            m_pan->takeUpAt(kMinimapCentre + border - Vec2(corner.x * kHalfKingdom.x, corner.y * kHalfKingdom.y));
        });
    }

    // For a few seconds, whenever the members come into sight.
    void showLegend() const {
        m_legend->stopAllActions();
        m_legend->setVisible(m_showsMembers && !isLaunchCentre());
        m_legend->setOpacity(0);
        m_legend->runAction(Sequence::create(FadeIn::create(0.5f), DelayTime::create(5), FadeOut::create(0.5f), Hide::create()));
    }

    // When they are shown, their names come one after another, from the outermost in.
    void addZones() {
        const bool comes = std::exchange(m_revealsZones, false);
        addSheet("minimap_zones.png");
        for (int zone = 1; zone <= 6; ++zone) {
            Node* caption = placeOn(m_pan->picture(), Node::create(), kMinimapCentre + Vec2(320 - 20 * zone, 460 - 75 * zone), 12);
            addPlate(caption, "Mail_frame009.png", {-125, -26, 250, 52});
            placeOn(caption, CCLoadSprite::createSprite("Mail_frame_xiao.png"), {-136, 0})->setRotation(90);
            placeOn(caption, mapLabel(lang(std::to_string(103749 + zone)), 20, palette::bone), {})->setMaxScaleXByWidth(236);
            caption->setOpacity(comes ? 0 : 230);
            if (comes) caption->runAction(Sequence::create(DelayTime::create(0.2f * float(zone - 1)), FadeTo::create(0.3f, 230)));
        }
    }
    void showZones(bool on) {
        m_showsZones = m_revealsZones = on;
        draw();
        if (!on) return;
        settings().setBoolForKey("isMiniMapOpened", true);
        m_pan->glideTo(kMinimapCentre + Vec2(200, 200));
    }

    void showThroneTime() {
        constexpr const char* captions[] = {"", "110087", "110086", "110085", ""};
        const WorldActivityState state = isHome() ? world().getKingActivityStateByType(kThroneActivity) : kNotOpened;
        m_throneNode->setVisible(*captions[state]);
        if (!*captions[state]) return;
        const WorldActivity& war = worldActivities().at(kThroneActivity);
        m_throneLabel->setString(lang(captions[state]) + " " +
                                 written::countdown(std::llround(((state == kAtWar ? war.et : war.st) - worldNow()) / 1000)));
    }

    void onMemberDataBack(const Dictionary& params) {
        auto note = [this](MarkerKind kind, const Dictionary& place) {
            if (worldGrid::isIndex(place.getInt("pointId"))) m_allies[place.getInt("pointId")] = kind;
        };
        eachDictionary(params.getArray("memberPointId"), [&](const Dictionary& place) { note(kMemberMarker, place); });
        eachDictionary(params.getArray("territoryPointId"), [&](const Dictionary& place) { note(kTerritoryMarker, place); });
        note(kLeaderMarker, params);
        draw();
    }

    // --- fingers

    void onSingleTouchEnd(Vec2 point) {
        int index = indexAt(point);
        float least = 22;  // a marker this near is meant
        for (auto [marked, marker] : m_markers)
            if (const float distance = point.distance(marker->getPosition()); distance < least) {
                least = distance;
                index = marked;
            }
        if (!index) return;
        playSound("ui_confirm");
        m_locator->setVisible(true);
        m_locator->setPosition(point);
        m_pan->glideTo(point, [this, index] {
            m_pan->zoomIn(holding(placeAt(index, m_serverId), [](const worldGrid::Place& place) { showOnWorldMap(place); }));
        });
    }

    void onBackClick() {
        if (!onBackKey()) closeSelf();
    }
    void onServerClick() { QJCommonUtils::isInMergeServer() ? toast("79001051") : void(openServerList()); }

    // The eye is open while the switches are.
    void onSettingClick() {
        const bool opens = !m_seesSwitches;
        m_seesSwitches = opens;
        CCCommonUtils::setButtonSprite(m_settingBtn, opens ? "d-zhengyan.png" : "d-biyan.png");
        m_switches->stopAllActions();
        m_switches->setVisible(true);
        if (opens) {
            m_switches->setScaleY(0.7f);
            m_switches->runAction(EaseBackOut::create(ScaleTo::create(0.3f, 1)));
        } else m_switches->runAction(Sequence::create(ScaleTo::create(0.2f, 1, 0), Hide::create()));
    }
    void onMemberClick() {
        m_showsMembers = !m_showsMembers;
        draw();
        showLegend();
    }
    void onZoneClick() { showZones(!m_showsZones); }

    CCSafeObject<Node> m_mapNode, m_throneNode, m_allyLegend, m_territoryLegend, m_memberBtn, m_zoneBtn, m_noMembers, m_noZones, m_flagNode,
        m_legend, m_cityLegend, m_switches, m_switchPlate;
    CCSafeObject<ControlButton> m_settingBtn;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_kingLabel, m_throneLabel;
    PanArea* m_pan = nullptr;
    Node* m_locator = nullptr;
    int m_serverId = 0;
    bool m_showsMembers = true, m_showsZones = false, m_revealsZones = false, m_seesSwitches = false;
    std::map<int, MarkerKind> m_allies;  // by tile, as are the nodes
    std::map<int, Node*> m_markers;
    Timer m_second{this};
    Observers m_observers{this};
};
}

PopupBaseView* openMinimap() { return asPanel(MinimapView::create()); }
