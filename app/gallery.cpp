#include "gallery.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/LocalTextController.h"
#include "controller/Features.h"
#include "engine/fx/particles.h"
#include "engine/layout/layout.h"
#include "engine/scene/actions.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/progress.h"
#include "engine/scene/render_texture.h"
#include "engine/skeleton/skeleton_node.h"
#include "engine/ui/control_button.h"
#include "engine/ui/scroll_view.h"

namespace {
Sprite* picture(const char* name, Vec2 place, float scale = 1) {
    Sprite* sprite = Sprite::createWithSpriteFrameName(name);
    sprite->setPosition(place);
    sprite->setScale(scale);
    return sprite;
}

Scale9Sprite* plate(const char* name, Rect place) {
    Scale9Sprite* sprite = Scale9Sprite::createWithSpriteFrameName(name);
    sprite->setPreferredSize(place.size);
    sprite->setPosition(place.getMidX(), place.getMidY());
    return sprite;
}

Label* text(const std::string& words, Vec2 place, float size) {
    Label* label = Label::createWithBMFont("Arial_Bold.fnt", words, size);
    label->setAnchorPoint(kAnchorMiddle);
    label->setPosition(place);
    return label;
}

ControlButton* button(const char* name, const std::string& title, Rect place, std::function<void()> onTap) {
    auto* button = ControlButton::create(Scale9Sprite::createWithSpriteFrameName("btn_green.png"));
    button->setBackgroundSpriteForState(Scale9Sprite::createWithSpriteFrameName("btn_green_down.png"), ControlState::highlighted);
    button->setTitleFont("Arial_Bold.fnt");
    button->setTitleFontSize(26);
    button->setTitleForState(title, ControlState::normal);
    button->setName(name);
    button->setPreferredSize(place.size);
    button->setPosition(place.getMidX(), place.getMidY());
    button->addHandler(ControlEvent::touchUpInside, [onTap](Ref*, ControlEvent) { onTap(); });
    return button;
}

ScrollView* flagList(Rect place) {
    auto* list = ScrollView::create(place.size);
    list->setName("flags");
    list->setPosition(place.origin);
    list->setDirection(ScrollView::vertical);
    constexpr const char* flags[][2] = {{"AR", "Argentina"}, {"AU", "Australia"}, {"AT", "\u00d6sterreich"}, {"BE", "Belgi\u00eb"}, {"BR", "Brasil"},
                                        {"CA", "Canada"}, {"CL", "Chile"}, {"CN", "\u4e2d\u56fd"}, {"CH", "Schweiz"}, {"DE", "Deutschland"}, {"CZ", "\u010cesko"}};
    constexpr float row = 70;
    float y = row * std::size(flags);
    list->setContentSize({place.size.width, y});
    for (auto& [code, country] : flags) {
        y -= row;
        list->addChild(plate("list_cell_bg1.png", {0, y + 2, place.size.width, row - 4}));
        list->addChild(picture((std::string(code) + ".png").c_str(), {70, y + row / 2}, 0.8f));
        list->addChild(text(country, {place.size.width / 2, y + row / 2}, 26));
        list->addChild(picture("ui_gold.png", {place.size.width - 50, y + row / 2}, 0.6f));
    }
    list->setContentOffset(list->minContainerOffset());
    return list;
}

// A dark cover with a hole of light that wanders.
class Searchlight : public Node {
public:
    static Searchlight* create(Size size) {
        auto* node = createNode<Searchlight>();
        node->setContentSize(size);
        node->m_cover = RenderTexture::create(int(size.width), int(size.height));
        node->m_cover->setPosition(size.width / 2, size.height / 2);
        node->addChild(node->m_cover);
        node->m_light = picture("ico_jz_xuan_bg02.png", {size.width / 2, size.height / 2}, 2);
        node->m_light->setBlendFunc(kBlendCut);
        node->scheduleUpdate();
        return node;
    }
    void update(float seconds) override {
        m_time += seconds;
        Size size = getContentSize();
        m_light->setPosition(size.width * (0.5f + 0.35f * std::sin(m_time)), size.height * (0.5f + 0.25f * std::sin(m_time * 1.7f)));
        m_cover->clear(0, 0, 0, 0.7f);
        m_cover->draw(m_light);
    }

private:
    RenderTexture* m_cover = nullptr;
    CCSafeObject<Sprite> m_light;
    float m_time = 0;
};

void addStand(Node* parent, float y) {
    parent->addChild(plate("window.png", {20, y, 600, 200}));
    auto* ring = ProgressTimer::create(Sprite::createWithSpriteFrameName("AlliancePay_progress_yellow.png"));
    ring->setName("ring");
    ring->setPosition(120, y + 100);
    ring->setScale(0.9f);
    ring->runAction(RepeatForever::create(Sequence::create(ProgressFromTo::create(4, 0, 100), DelayTime::create(0.5f))));
    parent->addChild(ring, 2);
    parent->addChild(picture("501050_status.png", {120, y + 100}), 2);

    Sprite* spinning = picture("hud_settings.png", {275, y + 100}, 1.2f);
    spinning->runAction(RepeatForever::create(RotateBy::create(6, 360)));
    parent->addChild(spinning, 2);
    Sprite* gray = picture("501050_status.png", {395, y + 100});
    gray->setGray(true);
    parent->addChild(gray, 2);
    Sprite* tinted = picture("501050_status.png", {525, y + 100});
    tinted->runAction(RepeatForever::create(Sequence::create(TintTo::create(1, 255, 90, 60), TintTo::create(1, 255, 255, 255))));
    parent->addChild(tinted, 2);
}

void showGallery() {
    Scene* scene = Scene::create();
    Size window = Director::getInstance()->getWinSize();
    scene->addChild(LayerGradient::create({40, 48, 52}, {14, 16, 18}), -1);

    Sprite* wall = picture("city_wall.png", {window.width / 2, window.height - 210});
    scene->addChild(wall);
    Searchlight* light = Searchlight::create({640, 420});
    light->setPosition(0, window.height - 420);
    scene->addChild(light);
    for (int part = 1; part <= 4; ++part) {
        auto* fire = ParticleSystemQuad::create(fmt::format("particlelist/CityFire_{}.plist", part));
        if (!fire) continue;
        fire->setPosition(380, window.height - 130);
        scene->addChild(fire);
    }
    SkeletonAtlas* atlas = SkeletonAtlas::load("Battle/a010_S.atlas");
    auto* soldier = SkeletonNode::create(atlas ? SkeletonData::load("Spine/Battle/a010_S.json", atlas) : nullptr);
    soldier->setPosition(470, window.height - 400);
    soldier->setScale(2.5f);
    soldier->setAnimation(0, "attack", true);
    scene->addChild(soldier);

    addStand(scene, window.height - 640);
    scene->addChild(flagList({20, 120, 600, window.height - 780}));

    Sprite* hand = picture("UI_hand.png", {window.width / 2, 60});
    hand->setName("hand");
    scene->addChild(hand, 3);
    auto act = [hand](FiniteTimeAction* action) {
        if (!hand->getNumberOfRunningActions()) hand->runAction(action);
    };
    scene->addChild(button("jump", "Jump", {20, 20, 220, 80}, [act] { act(JumpTo::create(0.6f, {320, 60}, 160, 2)); }));
    scene->addChild(button("shake", "Shake", {400, 20, 220, 80}, [act] { act(CCShake::create(0.5f, 12)); }));
    Director::getInstance()->runWithScene(scene);
}
}

bool Gallery::applicationDidFinishLaunching() {
    Director::getInstance()->setAnimationInterval(0.025);
    registerFeatures();  // texts
    CCLabelVQ::initFont();
    for (const char* sheet : {"Common/Common_0.plist", "Common/Common_103.plist", "Common/Common_108.plist", "Common/Common_1000.plist", "ParticlePng/Particle.plist"})
        SpriteFrameCache::getInstance().addSpriteFramesWithFile(sheet);
    showGallery();
    return true;
}

void Gallery::applicationDidEnterBackground() { Director::getInstance()->pause(); }
void Gallery::applicationWillEnterForeground() { Director::getInstance()->resume(); }
void Gallery::setLanguage(const std::string& code) {
    LocalTextController::shared()->setLanguage(code);
    CCLabelVQ::initFont();
}
void Gallery::screenChanged() { showGallery(); }

bool Gallery::openView(const std::string& name) {
    Layout layout = Layout::load("ccbi/" + name);
    if (!layout.exists()) return false;
    LayerColor* shade = LayerColor::create({0, 0, 0, 180});
    shade->setName(name);
    shade->setCascadeOpacityEnabled(false);
    shade->setTouchEnabled(true);
    shade->addChild(layout.root());
    auto* keys = KeyListener::create();
    keys->onKeyReleased = [shade](KeyCode, Event* event) {
        event->stopPropagation();
        shade->removeFromParent();
    };
    EventDispatcher::getInstance().addEventListenerWithSceneGraphPriority(keys, shade);
    Director::getInstance()->getRunningScene()->addChild(shade, 10);
    return true;
}
