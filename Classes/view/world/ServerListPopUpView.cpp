// The map of all kingdoms, and what shows while the world map changes to another.
#include "Ext/GUI/SpriteEffects.h"
#include "PanArea.h"
#include "engine/ui/edit_box.h"
#include "records/data.h"
#include "records/world/notices.h"
#include "scene/world/mapKit.h"
#include "view/allianceevents/allianceevents.h"
#include "world.h"

namespace {
// The slots of a grid, shifted in a pattern of three by three so that they don't look like one.
Vec2 getRealPt(int column, int row) {
    constexpr Vec2 shifts[] = {{190, 22}, {486, 74}, {880, 164}, {76, 446}, {590, 376}, {866, 358}, {202, 694}, {538, 794}, {918, 668}};
    return Vec2(column / 3, row / 3) * 1000 + shifts[column % 3 + 3 * (row % 3)];
}

std::string kingdomPicture(const ServerListInfo& server) { return fmt::format("server_{}.png", std::max(0, server.picture)); }

class ServerMoveToView : public PopupBaseView {
public:
    static ServerMoveToView* create(std::function<bool(int id)> show) {
        ServerMoveToView* view = make<ServerMoveToView>();
        if (view) view->m_show = std::move(show);
        return view;
    }
    bool init() override {
        if (!load("ServerMoveTo")) return false;
        const WorldController& map = world();
        m_zEdit->setText(std::to_string(map.gotoServer != -1          ? map.gotoServer
                                        : map.isInGreatLaunchCenter() ? player().crossFightSrcServerId
                                                                      : map.getCurrentServerId()));
        m_z.listenForNumber(m_zEdit, 4);
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_zEdit, m_hintText, keyPressedBtnGoto);
    void keyPressedBtnGoto() {
        if (m_show(toInt(m_zEdit->getText()))) closeSelf();
        else m_hintText->setString(lang("108757"));
    }
    CCSafeObject<Node> m_touchNode;
    CCSafeObject<EditBox> m_zEdit;
    BoxListener m_z;
    CCSafeObject<CCLabelVQ> m_hintText;
    std::function<bool(int)> m_show;
};

class ServerListPopUpView : public PopupBaseView {
public:
    static ServerListPopUpView* create() { return make<ServerListPopUpView>(); }
    bool init() override {
        if (!load("ServerListPopUpView", {worldSheets(1), common(108), common(113)})) return false;
        hudRecord().mode = HudMode::plain;
        m_observers.on(notice::serversCame, [this] { doWhenDataBack(); });
        doWhenDataBack();
        world().getServerList();  // kings come and go
        return true;
    }

private:
    BIND_ALL(m_mapNode, m_centreBtn, onBackClick, onSearchClick, onCentreClick);

    void doWhenDataBack() {
        const WorldController& map = world();
        const int blocks = int(std::ceil(std::sqrt(4 * std::ceil(double(map.serverList.size()) / 9))) + 5) / 2, middle = blocks * 3 / 2;
        // News of the same grid leave the map where the player has moved it, and to where it glides.
        const Size size(blocks * 1000, blocks * 1000);
        const bool isNewGrid = !m_pan || m_pan->picture()->getContentSize().width != size.width;
        if (isNewGrid) {
            m_mapNode->removeAllChildren();
            m_pan = PanArea::in(m_mapNode, size, [this](Vec2 point) { onSingleTouchEnd(point); });
            m_pan->allowZoom(0.77f, 1.25f);
        }
        m_pan->picture()->removeAllChildren();
        m_places.clear();
        for (int i = 0; i < 4 * blocks * blocks; ++i) {
            Sprite* ground =
                placeOn(m_pan->picture(), Sprite::create("kingdoms_ground.png"), Vec2(i % (2 * blocks), i / (2 * blocks)) * 500);
            ground->setAnchorPoint({});
            ground->setScale(501 / ground->getContentSize().width);
        }
        for (const ServerListInfo& server : map.serverList) {
            addServerCell(server, getRealPt(server.column, server.row));
            for (const ServerListInfo& other : map.serverList)
                if ((other.column == server.column && other.row == server.row + 1) ||
                    (other.column == server.column + 1 && other.row == server.row))
                    addRoad(server, other.row > server.row);
        }
        const bool hasCentre = map.kingdomServer.id != -1 && CCCommonUtils::checkIsOpenByKey("great_fortress_appear");
        m_centreBtn->setVisible(hasCentre);
        if (hasCentre) addServerCell(map.kingdomServer, (getRealPt(middle - 1, middle - 1) + getRealPt(middle, middle)) / 2 + Vec2(0, 130));
        if (isNewGrid && m_places.contains(map.getSelfServerId())) m_pan->centreOn(m_places[map.getSelfServerId()] + Vec2(170, -190));
    }

    // To the next slot above or to the right. Each gap of the pattern has its picture.
    void addRoad(const ServerListInfo& from, bool up) const {
        constexpr float aside[] = {20, 0, -64, -28, -28, 0, 24, -50, -52, -47, 65, -10, 60, -10, 44, 34, -30, -10};
        const int gap = 3 * (from.row % 3) + from.column % 3 + (up ? 9 : 0);
        const Vec2 shift = up ? Vec2(aside[gap], 0) : Vec2(0, aside[gap]);
        Sprite* road = placeOn(
            m_pan->picture(), CCLoadSprite::createSprite(fmt::format("path_{}.png", gap + 1)), getRealPt(from.column, from.row) + shift, 1);
        road->setAnchorPoint(up ? Vec2(0.5f, 0) : Vec2(0, 0.5f));
    }

    void addServerCell(const ServerListInfo& server, Vec2 place) {
        const bool isCentre = server.id == world().kingdomServer.id;
        m_places[server.id] = place;
        Node* cell = placeOn(m_pan->picture(), Node::create(), place, 2);
        cell->setName(fmt::format("kingdom{}", server.id));
        placeOn(cell, Sprite::create(kingdomPicture(server)), {0, 20});
        addPlate(cell, "BD_servername.png", {-125, -122, 250, 64});
        CCLabelVQ* name = placeOn(
            cell, mapLabel(isCentre ? lang("171738") : fmt::format("#{} {}", server.id, server.name), 24, palette::amber), {0, -76});
        const std::string king = server.kingName.empty() ? lang("108714") : nameWithTag(server.kingName, server.allianceTag);
        placeOn(cell, mapLabel(lang(isCentre ? "171876" : "110025", king), 20, palette::bone), {0, -104})->setMaxScaleXByWidth(236);
        if (server.hot) placeOn(cell, mapLabel(lang("108753"), 18, palette::red), name->getPosition() + Vec2(100, 30));
        if (world().isInSelfServer(server.id)) placeOn(cell, CCLoadSprite::createSprite("world_occupy_self.png"), {0, 110});
        if (SpriteFrame* cloth =
                server.kingName.empty() || server.banner.empty() ? nullptr : CCLoadSprite::loadNationalFlag(server.banner, this))
            CCCommonUtils::setSpriteMaxSize(placeOn(cell, CCFlagWaveSprite::create(cloth), {90, 60}), 48);
    }

    void onSingleTouchEnd(Vec2 point) {
        for (auto [id, place] : m_places) {
            if (point.distance(place) > 120) continue;
            if (id == world().kingdomServer.id) return toggleLaunchCentreSign(m_pan->picture()->findByName(fmt::format("kingdom{}", id)));
            playSound("city_castle");
            return m_pan->glideTo(place, holding(id, showState));
        }
    }

    bool moveToPos(int id) {
        if (m_places.contains(id)) m_pan->glideTo(m_places[id]);
        return m_places.contains(id);
    }
    void onBackClick() { closeSelf(); }
    void onCentreClick() { moveToPos(world().kingdomServer.id); }
    void onSearchClick() {
        openDialog(ServerMoveToView::create([list = CCSafeObject<ServerListPopUpView>(this)](int id) { return list->moveToPos(id); }));
    }

    CCSafeObject<Node> m_mapNode, m_centreBtn;
    PanArea* m_pan = nullptr;
    std::map<int, Vec2> m_places;  // by kingdom
    Observers m_observers{this};
};

class ChangeServerCover : public Node, public LayoutView {
public:
    static ChangeServerCover* create(const ServerListInfo& server) { return make<ChangeServerCover>(server); }
    using Node::init;
    bool init(const ServerListInfo& server) {
        if (!load("ChangeServerCover")) return false;
        setName("ChangeServerCover");
        m_picNode->addChild(Sprite::create(kingdomPicture(server)));
        m_nameLabel->setString(server.name);
        runAction(Sequence::create(DelayTime::create(2), RemoveSelf::create()));
        return true;
    }

private:
    BIND_ALL(m_picNode, m_nameLabel);
    CCSafeObject<Node> m_picNode;
    CCSafeObject<CCLabelVQ> m_nameLabel;
};
}

PopupBaseView* openServerList() { return asPanel(ServerListPopUpView::create()); }

Node* createChangeServerCover(int serverId) {
    const ServerListInfo* server = world().findServer(serverId);
    return server ? ChangeServerCover::create(*server) : nullptr;
}
