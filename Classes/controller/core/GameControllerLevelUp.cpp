// GameController: when the level-up window comes, and its small ceremony.
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "GameController.h"
#include "SceneController.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/scheduler.h"
#include "records/core/gameHooks.h"
#include "records/core/notices.h"

constexpr int kLayerTag = 3245, kEnergyIconTag = 495;  // the window's layer on the running scene, and a child of it

void GameController::doUserLevelUp(Ref*) {
    // After a battle: the replay is not interrupted.
    CCSafeNotificationCenter::getInstance()->addObserver(this, &GameController::delayLevelUp, notice::viewChanged);
    delayLevelUp(nullptr);
}

void GameController::delayLevelUp(Ref*) {
    if (sceneSwitch().currentSceneId == kReplayScene || gameHooks().isBattlePlaying()) return;
    CCSafeNotificationCenter::getInstance()->removeObserver(this, notice::viewChanged);
    PopupBaseView* view = gameHooks().makeLevelUpView();  // null while one waits already
    if (!view) return;
    if (isInTutorial()) gameHooks().showLevelUpInTutorial(view);
    else if (popups().pushPop(view)) popups().addPopupView(view);
}

void GameController::decorateLevelUp(Ref* step) {
    static const Vec2 places[] = {{-300, 100}, {160, -40}, {280, 120}};  // from the window's middle
    auto* number = dynamic_cast<Integer*>(step);
    if (number && number->getValue() >= 1 && number->getValue() <= 3) {
        Director& director = *Director::getInstance();
        const Vec2 place = Vec2(director.getWinSize()) / 2 + places[number->getValue() - 1];
        if (Node* sparks = ParticleController::createFightingParticle("explode", 1, place, true))
            director.getRunningScene()->addChild(sparks);
    } else {
        EventDispatcher::getInstance().setEnabled(true);
        setTouchEnabled(true);
    }
}

void GameController::onTouchEnded(Touch*, Event*) {
    Node* layer = Director::getInstance()->getRunningScene()->getChildByTag(kLayerTag);
    Node* icon = layer ? layer->getChildByTag(kEnergyIconTag) : nullptr;
    if (!icon) return closeLevelUpLayer();
    Sprite* glow = CCLoadSprite::createSprite("upgrade_adding_effect.png");
    glow->setPosition(icon->getPosition());
    glow->setOpacity(0);
    layer->addChild(glow);
    EventDispatcher::getInstance().setEnabled(false);
    icon->runAction(FadeOut::create(0.3f));
    glow->runAction(Sequence::create(DelayTime::create(0.3f), FadeIn::create(0.3f), MoveTo::create(0.3f, Vec2()), FadeOut::create(0.2f)));
    // By a timer: should the layer go meanwhile, touches must still come back.
    Scheduler::getInstance().schedule(this, &GameController::addEnergyForLevelUpFinish, 1.1f, 0);
}

void GameController::addEnergyForLevelUpFinish(float) {
    EventDispatcher::getInstance().setEnabled(true);
    closeLevelUpLayer();
    postNotification(notice::energyChanged, Bool::create(true));
}

void GameController::closeLevelUpLayer() {
    setTouchEnabled(false);
    Director::getInstance()->getRunningScene()->removeChildByTag(kLayerTag);
}
