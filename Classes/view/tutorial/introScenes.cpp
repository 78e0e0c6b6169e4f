// The first things that a new player sees: a comic of four pages, then a helicopter over the city.
#include "introScenes.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "GuideView.h"
#include "controller/core/SceneController.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/scene.h"
#include "records/data.h"
#include "records/stages/StageConfig.h"
#include "records/tutorial/notices.h"
#include "scene/stages/LoneBattleScene.h"
#include "tutorialParts.h"
#include "view/kit/kit.h"

class GuideMangaScene : public Touchable<Layer>, public LayoutView {
public:
    GuideMangaScene() : Touchable(true) {}
    static GuideMangaScene* create() { return createNode<GuideMangaScene>(); }
    bool init() override {
        if (!Layer::init()) return false;
        CCCommonUtils::recordQHLog(3, "");
        if (!load("StartAnimation", {worldGuide(1), worldGuide(2), worldGuide(3), common(273)})) return false;
        m_continueSpr->runAction(RepeatForever::create(Sequence::create(FadeIn::create(0.5f), FadeOut::create(0.5f))));
        return true;
    }
    void onEnter() override {
        Layer::onEnter();
        setTouchEnabled(true);
    }
    void onExit() override {
        setTouchEnabled(false);
        sceneSwitch().addGUI();
        Layer::onExit();
    }
    void onTouchEnded(Touch* touch, Event*) override {
        if (isTouchInside(m_continueArea, touch)) changeToNextScene();
    }

private:
    BIND_ALL(m_continueSpr, m_continueArea, onAnimationStage05);
    void onAnimationStage05(Node*) { changeToNextScene(); }
    void changeToNextScene() {  // a tap and the last page may come together
        if (!std::exchange(m_isLeaving, true)) sceneSwitch().gotoScene(kHelicopterScene);
    }
    bool m_isLeaving = false;
    CCSafeObject<Node> m_continueSpr, m_continueArea;
};

// Its first half ends with what the tutorial says; that over, the second half leads into the city.
class GuidePopupView : public Node, public LayoutView {
public:
    static GuidePopupView* create() { return make<GuidePopupView>(); }
    bool init() override {
        if (!load("StartAnimationBG", {worldGuide(4), dozizedo(28)})) return false;
        auto* helicopter = BAMovieClip::create();
        helicopter->setAnimFrames({"helicopter_SW_1.png", "helicopter_SW_2.png"});
        helicopter->setFPS(14);
        helicopter->play();
        m_helicopterNode->addChild(helicopter);
        for (Node* fire : {m_fire1.get(), m_fire2.get(), m_fire3.get(), m_fire4.get(), m_fire5.get()})
            ParticleController::burst(fire, "CityFire_", 4, {}, 0, false);
        play("Default Timeline", [this] { flown(); });
        return true;
    }
    void onEnter() override {
        Node::onEnter();
        m_observers.on(notice::introDialogOver, [this] { leave(); });
    }

private:
    BIND_ALL(m_helicopterNode, m_fire1, m_fire2, m_fire3, m_fire4, m_fire5);
    void flown() {
        guide().setGuide("21000100");
        m_cutOff.every(1, [this] {
            if (!guide().isInTutorial()) leave();
        });
    }
    void leave() {
        if (std::exchange(m_isLeaving, true)) return;
        m_cutOff.stop();
        m_start.once(0.1f, [this] { play("FinishedAnimation", [this] { land(); }); });
    }
    void land() {
        settings().setBoolForKey(player().uid + "firstTimeEnterGuideWorld", true);
        // The radar is one of the first things to mend.
        settings().setStringForKey("onFixWatchTower", "watchTowerUnFixed");
        settings().flush();
        guide().setGuide("");
        LoneBattleScene::fight(kDemoStage);  // and from there into the city
    }
    bool m_isLeaving = false;
    CCSafeObject<Node> m_helicopterNode, m_fire1, m_fire2, m_fire3, m_fire4, m_fire5;
    Timer m_start{this}, m_cutOff{this};
    Observers m_observers{this};
};

class GuideWorldScene : public Layer {
public:
    static GuideWorldScene* create() { return createNode<GuideWorldScene>(); }
    void onEnter() override {
        Layer::onEnter();
        CCCommonUtils::recordQHLog(4, "");
        sceneSwitch().removeGUI();
        if (!getChildrenCount()) addChild(GuidePopupView::create(), 5);
    }
    void onExit() override {
        sceneSwitch().addGUI();
        Layer::onExit();
    }
};

Node* makeComic(const SceneRequest&) { return GuideMangaScene::create(); }
Node* makeHelicopterScene(const SceneRequest&) { return GuideWorldScene::create(); }
