#include "gallery.h"
#include "engine/scene/actions.h"
#include "engine/scene/clip.h"
#include "engine/scene/director.h"
#include "engine/scene/nine_slice.h"
#include "engine/scene/progress.h"
#include "engine/scene/render_texture.h"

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

bool isInside(Node* node, Touch* touch) { return Rect({}, node->getContentSize()).containsPoint(node->convertTouchToNodeSpace(touch)); }

// A plate that gives way under the finger.
class PlateButton : public Layer {
public:
    static PlateButton* create(const std::string& name, Rect place, std::function<void()> onTap) {
        auto* button = createNode<PlateButton>();
        button->setName(name);
        button->setContentSize(place.size);
        button->setPosition(place.origin);
        button->m_onTap = std::move(onTap);
        button->m_plate = plate("btn_green.png", {{}, place.size});
        button->addChild(button->m_plate);
        button->setTouchEnabled(true);
        return button;
    }
    bool onTouchBegan(Touch* touch, Event*) override {
        if (!isInside(this, touch)) return false;
        press(true);
        return true;
    }
    void onTouchEnded(Touch* touch, Event*) override {
        press(false);
        if (isInside(this, touch)) m_onTap();
    }
    void onTouchCancelled(Touch*, Event*) override { press(false); }

private:
    void press(bool down) {
        m_plate->setSpriteFrame(down ? "btn_green_down.png" : "btn_green.png");
        stopAllActions();
        runAction(EaseBackOut::create(ScaleTo::create(0.15f, down ? 0.92f : 1)));
    }
    Scale9Sprite* m_plate = nullptr;
    std::function<void()> m_onTap;
};

// Rows of flags that follow the finger and run on after it.
class FlagList : public Layer {
public:
    static FlagList* create(Rect place) {
        auto* list = createNode<FlagList>();
        list->setName("flags");
        list->setContentSize(place.size);
        list->setPosition(place.origin);
        auto* clip = ClipNode::create(place.size);
        list->addChild(clip);
        list->m_rows = Node::create();
        clip->addChild(list->m_rows);
        const char* flags[] = {"AD", "AR", "AU", "BE", "BR", "CA", "CH", "CN", "CZ", "DE", "AE", "AT", "BG", "BO", "CL", "CO", "CR", "CU", "CY", "BY"};
        constexpr float row = 70;
        float y = place.size.height - row / 2;
        for (int i = 0; i < int(std::size(flags)); ++i, y -= row) {
            list->m_rows->addChild(plate("list_cell_bg1.png", {0, y - row / 2 + 2, place.size.width, row - 4}));
            list->m_rows->addChild(picture((std::string(flags[i]) + ".png").c_str(), {70, y}, 0.8f), 1);
            list->m_rows->addChild(picture("ui_gold.png", {place.size.width - 50, y}, 0.6f), 1);
        }
        list->m_end = row * std::size(flags) - place.size.height;
        list->setSwallowsTouches(false);
        list->setTouchEnabled(true);
        list->scheduleUpdate();
        return list;
    }
    bool onTouchBegan(Touch* touch, Event*) override { return m_held = isInside(this, touch); }
    void onTouchMoved(Touch* touch, Event*) override { move(m_speed = touch->getDelta().y); }
    void onTouchEnded(Touch*, Event*) override { m_held = false; }
    void onTouchCancelled(Touch*, Event*) override { m_held = false; }
    void update(float) override {
        if (!m_held) move(m_speed *= 0.93f);
    }

private:
    void move(float by) { m_rows->setPositionY(std::clamp(m_rows->getPositionY() + by, 0.f, m_end)); }
    Node* m_rows = nullptr;
    float m_speed = 0, m_end = 0;
    bool m_held = false;
};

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

    addStand(scene, window.height - 640);
    scene->addChild(FlagList::create({20, 120, 600, window.height - 780}));

    Sprite* hand = picture("UI_hand.png", {window.width / 2, 60});
    hand->setName("hand");
    scene->addChild(hand, 3);
    auto act = [hand](FiniteTimeAction* action) {
        if (!hand->getNumberOfRunningActions()) hand->runAction(action);
    };
    scene->addChild(PlateButton::create("jump", {20, 20, 220, 80}, [act] { act(JumpTo::create(0.6f, {320, 60}, 160, 2)); }));
    scene->addChild(PlateButton::create("shake", {400, 20, 220, 80}, [act] { act(CCShake::create(0.5f, 12)); }));
    Director::getInstance()->runWithScene(scene);
}
}

bool Gallery::applicationDidFinishLaunching() {
    Director::getInstance()->setAnimationInterval(0.025);
    for (const char* sheet : {"Common/Common_0.plist", "Common/Common_103.plist", "Common/Common_108.plist", "Common/Common_1000.plist"})
        SpriteFrameCache::getInstance().addSpriteFramesWithFile(sheet);
    showGallery();
    return true;
}

void Gallery::applicationDidEnterBackground() { Director::getInstance()->pause(); }
void Gallery::applicationWillEnterForeground() { Director::getInstance()->resume(); }
void Gallery::screenChanged() { showGallery(); }
