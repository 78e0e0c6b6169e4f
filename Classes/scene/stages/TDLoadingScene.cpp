#include "TDLoadingScene.h"
#include "engine/layout/layout.h"
#include "scene/cropscene/CitySky.h"

constexpr int kOverAll = 100;

void TDLoadingScene::cover(Node* parent, std::function<void()> change, std::function<void()> end) {
    auto* clouds = createNode<TDLoadingScene>();
    Layout layout = Layout::load("ccbi/Cloud");
    clouds->setAnimationManager(layout.animations());
    clouds->addChild(layout.root());
    clouds->setPosition(Vec2(parent->getContentSize()) / 2 + Vec2(0, 100));
    clouds->setSwallowsTouches(true);  // until then: what lies below is about to go
    clouds->setTouchEnabled(true);
    parent->addChild(clouds, kOverAll);
    clouds->play("FadeIn", [clouds, change = std::move(change), end = std::move(end)] {
        const CCSafeObject<TDLoadingScene> kept = clouds;
        change();
        clouds->setTouchEnabled(false);
        clouds->play("FadeOut", [clouds, end] {
            const CCSafeObject<TDLoadingScene> kept = clouds;
            clouds->removeFromParent();
            end();
        });
    });
}

void TDLoadingScene::play(const char* timeline, std::function<void()> then) {
    const bool isNight = !CitySky::checkDayTime();
    getAnimationManager()->setAnimationCompletedCallback(std::move(then));
    getAnimationManager()->runAnimationsForSequenceNamed(std::string(timeline) + (isNight ? "wuyun" : ""));
}
