// A whole kingdom in small, with its neighbours around it. Of the launch centre it shows the square that is fought for.
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "PanArea.h"
#include "marches.h"
#include "records/alliance/AllianceInfo.h"
#include "scene/world/mapKit.h"
#include "records/fillRecord.h"

namespace {
// The kingdom is a diamond 1920 by 960 points in the middle of the scene, which leaves 90 points
// at the sides and 170 above and below. Parts of the neighbours fill the rest.
constexpr Size kMinimapScene{2100, 1300};
constexpr Vec2 kMinimapCentre{1050, 650}, kHalfKingdom{960, 480};

// The order counts twice: a kind is an index into markerPictures and, plus one, its height in the
// picture, so where markers overlap the throne's lies on top.
enum MarkerKind { kMemberMarker, kLeaderMarker, kTerritoryMarker, kCityMarker, kThroneMarker };
constexpr const char* markerPictures[] = {"position_alli.png", "position_lord.png", "position_territory.png", "position_city.png",
                                          "relic_city.png"};

// m_serverId is the kingdom on view, which can differ from the one the world map shows. draw()
// rebuilds the whole picture from it, the two switches and m_allies.
class MinimapView : public PopupBaseView {
public:
    static MinimapView* create() { return make<MinimapView>(); }
    bool init() override {
        if (!load("MinimapView", {common(108)})) return false;
        // Set before the rest, as isLaunchCentre() and isHome() compare with it.
        m_serverId = ::world().getCurrentServerId();
        m_pan = PanArea::in(m_mapNode, kMinimapScene, [this](Vec2 point) { onSingleTouchEnd(point); });
        m_memberBtn->setVisible(data().playerInfo->isInAlliance());
        m_allyLegend->setVisible(data().playerInfo->isInAlliance());
        m_zoneBtn->setVisible(!isLaunchCentre());
        m_settingBtn->setVisible(m_zoneBtn->isVisible() || m_memberBtn->isVisible());
        // Zones open by themselves just once: the setting is written at the first opening outside
        // the launch centre.
        m_showsZones = !isLaunchCentre() && !settings().getBoolForKey("isMiniMapOpened");
        if (m_showsZones) settings().setBoolForKey("isMiniMapOpened", true);
        draw();
        m_pan->centreOn(pointOf(shownTile()));
        m_pan->zoomOut([this] {
            if (m_showsZones) m_pan->glideTo(kMinimapCentre);
        });
        showLegend();
        // Until the server list arrives, names and neighbours can be missing; this draws them once
        // it is there.
        m_observers.on(worldNotices::kServerList, [this] { draw(), onShown(); });
        m_second.every(0.5f, [this] { showThroneTime(); });
        if (::world().serverList.empty()) ::world().getServerList();
        if (data().playerInfo->isInAlliance())
            Request::make("world.al.leader.pt")->then(this, [this](const Dictionary& params) { onMemberDataBack(params); })->send();
        return true;
    }

    void onShown() override {
        const ServerListInfo* server = ::world().findServer(m_serverId);
        setTitleName(isLaunchCentre() ? lang("171738") : server ? server->name : lang("108758"));
        const bool hasKing = server && !server->kingName.empty();
        m_kingLabel->setString(
            lang(isLaunchCentre() ? "171876" : "110025", hasKing ? nameWithTag(server->kingName, server->allianceTag) : lang("108714")));
        m_flagNode->removeAllChildren();
        if (hasKing) addBanner(m_flagNode, *server, {});
        showThroneTime();
    }

    // From another kingdom's minimap, the way back leads into that kingdom.
    bool onBackKey() override {
        if (m_serverId == ::world().getCurrentServerId()) return false;
        // Outside the player's own kingdom, or without a city on the map, the way leads to the
        // throne.
        const int city = isHome() ? ::world().getSelfCityIndex() : 0;
        showOnWorldMap(city ? city : worldGrid::kThroneIndex, m_serverId);
        return true;
    }

private:
    BIND_ALL(m_mapNode, m_kingLabel, m_throneLabel, m_allyLegend, m_memberBtn, m_zoneBtn, m_noMembers, m_noZones, m_flagNode, m_legend,
             m_switches, m_settingBtn, onSettingClick, onServerClick, onMemberClick, onZoneClick);
    bool isLaunchCentre() const { return m_serverId == ::world().getGreatLaunchCenterServerId(); }
    bool isHome() const { return ::world().isInSelfServer(m_serverId); }
    static Vec2 shownTile() {
        return WorldMapView::instance() ? WorldMapView::instance()->ground().centreTile() : ::world().getSelfPoint();
    }

    // Half a tile's width and height in the picture. With a launch range of 95, that is 960 / 96 =
    // 10 by 480 / 96 = 5 points.
    Vec2 halfTile() const { return kHalfKingdom / float(isLaunchCentre() ? ::world().getGreatLaunchCenterRange() + 1 : worldGrid::kSide); }
    // Tile axes run diagonally: x goes down to the right, y down to the left. With half a tile of
    // 10 by 5, a tile 3 along x and 1 along y from the middle lies at (1050 + 20, 650 - 20).
    Vec2 pointOf(Vec2 tile) const {
        const Vec2 d = tile - Vec2(worldGrid::kMiddle, worldGrid::kMiddle);
        return kMinimapCentre + Vec2((d.x - d.y) * halfTile().x, -(d.x + d.y) * halfTile().y);
    }
    int indexAt(Vec2 point) const {  // 0: none
        // The reverse of pointOf(), rounded to the nearest tile: with the same 10 by 5, the point
        // (1070, 630) gives across 2 and down 4, so x = 3 and y = 1.
        const float across = (point.x - kMinimapCentre.x) / halfTile().x, down = (kMinimapCentre.y - point.y) / halfTile().y;
        const int x = int(std::lround((down + across) / 2)), y = int(std::lround((down - across) / 2)),
                  half = ::world().getGreatLaunchCenterRange() / 2;
        // The launch centre's square runs from -half up to, but not including, half; a tap outside
        // it hits no tile.
        if (isLaunchCentre() && (std::min(x, y) < -half || std::max(x, y) >= half)) return 0;
        return worldGrid::indexOf({worldGrid::kMiddle + x, worldGrid::kMiddle + y});
    }

    // --- the picture

    Sprite* addSheet(const char* file, Vec2 middle) const {
        Sprite* sheet = placeOn(m_pan->picture(), Sprite::create(file), middle);
        sheet->setScale(2 * kHalfKingdom.x / sheet->getContentSize().width);
        return sheet;
    }

    void draw() {
        // The old locator goes with the rest, so m_locator has to be made anew below before anyone
        // uses it again.
        m_pan->picture()->removeAllChildren();
        for (Vec2 block : {Vec2(1, 0), Vec2(0, -1), Vec2(0, 1), Vec2(-1, 0)}) addNeighbour(block);
        addSheet(isLaunchCentre() ? "minimap_centre.png" : "minimap_kingdom.png", kMinimapCentre);
        addSheet("minimap_edge.png", kMinimapCentre)->runAction(pulse(110, 255, 1));
        if (m_showsZones) addZones();
        // One marker to a tile: what is written later replaces the earlier, so the player's city
        // wins over an ally's mark. The leader stays even with the members switched off.
        m_markers = {{worldGrid::kThroneIndex, kThroneMarker}};
        if (isHome())
            for (auto [index, kind] : m_allies)
                if (m_showsMembers || kind == kLeaderMarker) m_markers[index] = kind;
        if (isHome() && ::world().getSelfCityIndex()) m_markers[::world().getSelfCityIndex()] = kCityMarker;
        for (auto [index, kind] : m_markers)
            placeOn(m_pan->picture(), CCLoadSprite::createSprite(markerPictures[kind]), pointOf(WorldController::getPointByIndex(index)),
                    1 + kind)
                ->setName(markerPictures[kind]);
        m_locator = placeOn(m_pan->picture(), CCBLoadFile("UIMAPArrow"), pointOf(shownTile()), 100);
        m_locator->setVisible(m_serverId == ::world().getCurrentServerId());
        m_noMembers->setVisible(!m_showsMembers);
        m_noZones->setVisible(!m_showsZones);
    }

    void addBanner(Node* parent, const ServerListInfo& server, Vec2 place) {
        if (SpriteFrame* cloth = server.banner.empty() ? nullptr : CCLoadSprite::loadNationalFlag(server.banner, this))
            CCCommonUtils::setSpriteMaxSize(placeOn(parent, CCFlagWaveSprite::create(cloth), place, 10), 40);
    }

    // For a few seconds, whenever the members come into sight.
    void showLegend() const {
        // An earlier countdown would otherwise hide the legend too soon after it is switched on
        // again.
        m_legend->stopAllActions();
        m_legend->setVisible(m_showsMembers);
        m_legend->runAction(Sequence::create(DelayTime::create(6), Hide::create()));
    }

    void addZones() const {
        addSheet("minimap_zones.png", kMinimapCentre);
        for (int zone = 1; zone <= 6; ++zone) {
            // From 550 tiles for zone 1 down to 50 for zone 6. Equal steps in x and y cancel out
            // sideways, so the labels stand in a column above and below the middle.
            const float reach = 100 * (6.5f - float(zone));
            for (float side : {-1, 1})
                placeOn(m_pan->picture(), mapLabel(lang(std::to_string(103749 + zone)), 20, palette::bone),
                        pointOf(Vec2(1, 1) * (worldGrid::kMiddle + side * reach)));
        }
    }

    void addNeighbour(Vec2 block) {
        // A step on the kingdoms' grid becomes a direction in the picture: block (1, 0) turns into
        // (1, 1), the upper right, with its middle at (2010, 1130).
        const Vec2 way{block.x - block.y, block.x + block.y},
            middle = kMinimapCentre + Vec2(way.x * kHalfKingdom.x, way.y * kHalfKingdom.y);
        const ServerListInfo* server =
            ::world().findServer(WorldController::getServerIdByServerPoint(WorldController::getServerPosById(m_serverId) + block));
        if (!server || isLaunchCentre() || QJCommonUtils::isInMergeServer()) return;
        addSheet("minimap_kingdom.png", middle)->setColor({110, 110, 110});
        Sprite* arrow = placeOn(m_pan->picture(), CCLoadSprite::createSprite("minimap_arrow1.png"),
                                kMinimapCentre + Vec2(way.x * 530, way.y * 290), 10);
        arrow->setName("neighbour");
        // Node rotation is in degrees clockwise, while atan2 counts the other way in radians; the
        // upper right comes out as -45.
        arrow->setRotation(-std::atan2(way.y, way.x) * 180 / float(M_PI));
        placeOn(m_pan->picture(), mapLabel(server->name, 26, palette::amber), arrow->getPosition() + Vec2(0, way.y * 56), 10);
        addBanner(m_pan->picture(), *server, arrow->getPosition() + Vec2(0, way.y * 94));
        // After a yes the view glides to the neighbour's middle, then the new kingdom is drawn and
        // entered from the opposite side: for the upper right from (730, 490), so the movement
        // seems to go on. Id and name are copied, so the answer does not rely on the server's
        // record staying in place.
        TapArea::over(arrow, [this, id = server->id, name = server->name, middle] {
            askText(lang("108899", name),
                    [=, this] { m_pan->glideTo(middle, [=, this] { showKingdom(id, kMinimapCentre - (middle - kMinimapCentre) / 3); }); });
        })->setSwallowsTouches(true);
    }

    void showKingdom(int serverId, Vec2 from) {
        m_serverId = serverId;
        draw();
        onShown();
        m_pan->centreOn(from);
    }

    void showThroneTime() {
        constexpr const char* captions[] = {"", "110087", "110086", "110085", ""};
        const WorldActivityState state = isHome() ? ::world().getKingActivityStateByType(kThroneActivity) : kNotOpened;
        // A state without a caption leaves before at(), which throws if the activity is missing.
        if (!*captions[state]) return m_throneLabel->setString("");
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
        // Noted last, so that the leader's mark replaces a member's or a territory's on the same
        // tile.
        note(kLeaderMarker, params);
        draw();
    }

    // --- fingers

    void onSingleTouchEnd(Vec2 point) {
        // The tile under the finger is the fallback. With markers 15 and then 9 points away, least
        // falls from 22 to 15 to 9, and the nearer one is taken.
        int index = indexAt(point);
        float least = 22;  // a marker this near is meant
        for (auto [marked, kind] : m_markers)
            if (const float distance = point.distance(pointOf(WorldController::getPointByIndex(marked))); distance < least)
                least = distance, index = marked;
        if (!index) return;
        playSound("ui_confirm");
        m_locator->setVisible(true);
        m_locator->setPosition(point);
        m_pan->glideTo(point, [this, index] {
            // Tile and kingdom are handed over as values, so the last step needs nothing of this
            // window.
            m_pan->zoomIn(holding(std::pair(index, m_serverId), [](const auto& place) { showOnWorldMap(place.first, place.second); }));
        });
    }

    void onServerClick() { QJCommonUtils::isInMergeServer() ? toast("79001051") : void(openServerList()); }
    void onSettingClick() {
        m_switches->setVisible(!m_switches->isVisible());
        m_switches->stopAllActions();
        m_switches->setScale(0.7f);
        m_switches->runAction(EaseBackOut::create(ScaleTo::create(0.3f, 1)));
    }
    void onMemberClick() { m_showsMembers = !m_showsMembers, draw(), showLegend(); }
    void onZoneClick() {
        m_showsZones = !m_showsZones;
        draw();
        if (m_showsZones) m_pan->glideTo(kMinimapCentre);
    }

    CCSafeObject<Node> m_mapNode, m_allyLegend, m_memberBtn, m_zoneBtn, m_noMembers, m_noZones, m_flagNode, m_legend, m_switches,
        m_settingBtn;
    CCSafeObject<CCLabelVQ> m_kingLabel, m_throneLabel;
    PanArea* m_pan = nullptr;
    Node* m_locator = nullptr;
    int m_serverId = 0;
    bool m_showsMembers = true, m_showsZones = false;
    // m_allies holds what the server told; m_markers is what draw() last showed and what a tap is
    // tested against.
    std::map<int, MarkerKind> m_allies, m_markers;  // by tile
    Timer m_second{this};
    Observers m_observers{this};
};
}

PopupBaseView* openMinimap() { return asPanel(MinimapView::create()); }
