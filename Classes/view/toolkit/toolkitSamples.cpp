// The world's ground, figures and effects in the list of all windows, so that they can be looked at by themselves.
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/HFViewport.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/VQTMXTiledMap.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/game/ParticleFireAni.h"
#include "Ext/shorthands.h"
#include "controller/Features.h"
#include "engine/scene/director.h"
#include "scene/marches/SkeletonActors.h"
#include "scene/world/LineSprites.h"
#include "view/kit/GainAnimations.h"

namespace {

// A kingdom's ground under the leaning camera: drag, throw, pinch. A tap clears a tile, or brings back what stood there.
class GroundSample : public PopupBaseView, public ITouchDelegate {
public:
    using PopupBaseView::init;
    bool init(Vec2 tile) {
        PopupBaseView::init();
        setContentSize(window());
        for (int sheet = 1; sheet <= 4; ++sheet) CCLoadSprite::autoDoResourceByWorldIndex(sheet, this);
        m_map = autoreleased(new VQTMXTiledMap());
        m_border = autoreleased(new VQTMXTiledMap());
        if (!m_map->initWithTMXFile("WorldMap.tmx", tile, {}, kWrap) || !m_border->initWithTMXFile("WorldMap1.tmx", tile, {}, kWrap))
            return false;
        m_border->setPosition(-384, -384);  // it is three tiles larger
        m_map->addChild(m_border, 2);
        m_mark = CCLoadSprite::createSprite("world_tile_white.png");
        m_map->addChild(m_mark, 3);
        Layer* leaning = Layer::create();
        leaning->setRotation3D({-15, 0, 0});
        leaning->addChild(m_map);
        addChild(leaning);

        m_camera = HFViewport::create();
        m_camera->setViewPortTarget(m_map);
        m_camera->setWorldBound({{}, m_map->getContentSize()});
        m_camera->setZoomLimitationMin(0.8f);
        m_camera->setZoomLimitationMax(1.5f);
        m_camera->isDiamondBound = true;
        m_camera->maxInertiaSpeedX = 25;
        m_camera->maxInertiaSpeedY = 12;
        m_camera->touchDelegate = this;
        // Behind the dark layer, which keeps the fingers from the city: the window hands them on.
        addChild(m_camera, -2);
        m_camera->centOnPoint(middleOf(tile), false);

        m_place = CCLabelVQ::create("");
        m_place->setName("m_place");
        m_place->setPosition(window().width / 2, window().height - 40);
        addChild(m_place);
        mark(tile);
        setTouchEnabled(true);
        return true;
    }

    void visit(Renderer& renderer, const Affine& parent, bool moved) override {
        for (VQTMXTiledMap* map : {m_map.get(), m_border.get()}) map->updateMap(tileAt(m_camera->getCurrentCenterGridPoint()), {});
        PopupBaseView::visit(renderer, parent, moved);
    }
    bool onTouchBegan(Touch* touch, Event* event) override {
        m_camera->onTouchesBegan({touch}, event);
        return true;
    }
    void onTouchMoved(Touch* touch, Event* event) override { m_camera->onTouchesMoved({touch}, event); }
    void onTouchEnded(Touch* touch, Event* event) override { m_camera->onTouchesEnded({touch}, event); }
    void onTouchCancelled(Touch* touch, Event* event) override { m_camera->onTouchesCancelled({touch}, event); }

    using ITouchDelegate::onSingleTouchEnd;
    void onSingleTouchEnd(const Vec2& point) override {
        const Vec2 tile = tileAt(point);
        mark(tile);
        VQTMXLayer* things = m_map->getLayer("ground");
        if (uint32_t gid = things->getTileGIDAt(tile); gid == kCleared) things->revertTileGID(tile);
        else if (gid != 0) things->setTileGID(kCleared, tile);
    }

private:
    static constexpr int kWrap = 1204, kCleared = 138;
    Vec2 middleOf(Vec2 tile) const { return m_map->getLayer("tile")->getPositionAt(tile) + Vec2(128, 64); }
    Vec2 tileAt(Vec2 point) const {
        const Vec2 way = point - middleOf({});
        return {std::floor(way.x / 256 - way.y / 128 + 0.5f), std::floor(-way.x / 256 - way.y / 128 + 0.5f)};
    }
    void mark(Vec2 tile) {
        m_mark->setPosition(middleOf(tile));
        m_place->setString(fmt::format("{}, {}", int(tile.x), int(tile.y)));
    }

    CCSafeObject<VQTMXTiledMap> m_map, m_border;
    CCSafeObject<HFViewport> m_camera;
    CCSafeObject<Sprite> m_mark;
    CCSafeObject<CCLabelVQ> m_place;
};

PopupBaseView* emptyWindow() {
    auto* view = createNode<PopupBaseView>();
    view->setContentSize(window());
    return view;
}

template <class T> T* put(Node* parent, T* node, Vec2 place) {
    node->setPosition(place);
    parent->addChild(node);
    return node;
}

PopupBaseView* openDrops() {
    PopupBaseView* view = emptyWindow();
    view->setModelLayerOpacity(0);
    put(view, DropRdCCB::create(0), {});
    put(view, DropSacrificeAnim::create(3, 10), {400, 420});
    put(view, ParachuteAnim::create(1), {110, 380});
    return asDialog(view);
}

PopupBaseView* openFigures() {
    PopupBaseView* view = emptyWindow();
    CCLoadSprite::autoDoResourceByWorldIndex(1, view);
    for (int i = 0; const char* direction : {"N", "NW", "W", "SW", "S"}) {
        const float x = float(120 + 115 * i);
        put(view, VQSkNode::create(), {x, 780})->setSpineState("a010", i % 2 ? "attack" : "move", direction, true);
        put(view, VQHeiqishiNode::create(""), {x, 660})->setSpineState("heiqishi_" + std::to_string(i % 3 + 1), i % 2 ? 17 : 21, i, true);
        put(view, QJArmyLeaderNode::create(""), {x, 540})->setSpineState("leader_0", "hero0", i, true);
        ++i;
    }
    put(view, VQDailyActiveNode::create(), {80, 400})->setSpineState("", 0, true);
    put(view, ParticleFireAni::create(), {220, 370});
    put(view, CCFlagWaveSprite::create(CCLoadSprite::loadResource("Warhammer.png")), {370, 400});
    put(view, CCLineBatchedSpriteCell::create(20, 16, {0, 0, 128, 32}), {540, 400});
    view->addChild(CCPathSprite::create({40, 40}, {600, 70}, "", 40));

    const Size size{200, 70};
    auto* button = put(view, CCLoadSprite::createScale9Sprite("btn_green.png"), {150, 220});
    button->setPreferredSize(size);
    put(view, ButtonLightEffect::create(size), button->getPosition());
    for (int direction : {1, 2, 3, 4}) put(view, ArrowAni::create(), {})->play({440, 180}, 80, 80, direction);
    return asDialog(view);
}

constexpr WindowRow samples[] = {
    {"Drops", openDrops},
    {"Figures", openFigures},
    {"Ground", [] { return asDialog(createNode<GroundSample>(Vec2(640, 606))); }},
    {"Ground.border", [] { return asDialog(createNode<GroundSample>(Vec2(1200, 600))); }},
};
}

void registerToolkitSamples() { features::add(samples); }
