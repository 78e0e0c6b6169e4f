// Fireworks, and items that fly.
#include "Ext/GUI/ParticleController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/core/SceneController.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "itemWindows.h"
#include "view/kit/kit.h"

void addFireworks(Node* window, float delay, float lasting) {
    const Size screen = ::window();
    for (int i = 0; i < 6; ++i) {
        Node* burst = Node::create();
        burst->setName("fireworks");
        burst->setPosition(randomInt(0, int(screen.width) - 1), randomInt(int(screen.height) / 2, int(screen.height) - 1));
        window->addChild(burst, 1000);
        auto* begin = CallAction::create([burst] { ParticleController::burst(burst, "Fireworks_", 4); });
        auto* end = CallAction::create([burst] {
            if (Node* sparks = ParticleController::createParticle("Fireworks_5", {}, 0, nullptr, true)) burst->addChild(sparks);
        });
        burst->runAction(Sequence::create(DelayTime::create(delay + 0.2f * i), begin, DelayTime::create(lasting), end));
    }
}

// In the middle of the screen, over the windows. Null without a scene.
static Node* addFlyer(const Reward& reward, float size) {
    constexpr int kPopupLevel = 4;
    Node* layer = sceneSwitch().getCurrentLayerByLevel(kPopupLevel);
    if (!layer) return nullptr;
    Node* flyer = Node::create();
    flyer->setName("flying reward");
    flyer->setPosition(Vec2(window()) / 2);
    flyer->setScale(0);
    flyer->addChild(ItemCell::create(reward, size, {.counted = false, .tip = false}), 1);
    addText(flyer, "gain", {0, -size / 2 - 16}, {.font = 24, .color = palette::green, .anchor = 0.5f})
        ->setString("+" + written::count(reward.count));
    layer->addChild(flyer, 1000);
    return flyer;
}

static void riseAndDrop(Node* flyer, Vec2 high, float scale, float moving, float resting) {
    auto* rise = Spawn::create(EaseBackOut::create(ScaleTo::create(0.5f, scale)), EaseBackOut::create(MoveTo::create(moving, high)));
    auto* drop =
        Spawn::create(EaseBackIn::create(ScaleTo::create(0.5f, 0)), EaseBackIn::create(MoveTo::create(moving, {window().width / 2, -80})));
    flyer->runAction(Sequence::create(rise, DelayTime::create(resting), drop, RemoveSelf::create()));
}

void flyToolReward(int itemId) {
    constexpr float kResting = 1.25f;
    Node* flyer = addFlyer(Reward::item(itemId), 130);
    if (!flyer) return;
    ParticleController::burst(flyer, "MallBag_", 3);
    riseAndDrop(flyer, flyer->getPosition() + Vec2(0, 90), 1, 0.5f, kResting);
    Node* shade = LayerColor::create({0, 0, 0, 125}, window().width, window().height);
    flyer->getParent()->addChild(shade, 999);
    shade->runAction(Sequence::create(DelayTime::create(1 + kResting), RemoveSelf::create()));
}

void flyMateReward(int itemId) {
    if (Node* flyer = addFlyer(Reward::item(itemId), 130)) riseAndDrop(flyer, flyer->getPosition() + Vec2(0, 90), 0.9f, 0.3f, 0.01f);
}

void flyRewardIcons(const Rewards& rewards) {
    const int shown = std::min(int(rewards.size()), 6);
    for (int i = 0; i < shown; ++i)
        if (Node* flyer = addFlyer(rewards[i], 76))
            riseAndDrop(flyer, flyer->getPosition() + Vec2((i - (shown - 1) / 2.f) * 96, 40), 1, 0.4f, 0.06f * i);
}
