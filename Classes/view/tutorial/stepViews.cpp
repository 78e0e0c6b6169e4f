/*
 * Two layers that a step of the guide lays over the game, each made by a plain function so that
 * callers need not know the classes. Both load their layout and start moving in init, which gives
 * false when the layout fails to load. The first ends with its timeline, the second with a tap on
 * either button. Both then take themselves away and call tellGuide with the name of their scene,
 * which is how the waiting step learns that it is over.
 */
#include "stepViews.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/screenOwner.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/data.h"
#include "tutorialParts.h"
#include "view/kit/kit.h"
#include "view/kit/speaker.h"

class GuideStartScene_One : public CCAniNode, public LayoutView {
public:
    static GuideStartScene_One* create() { return make<GuideStartScene_One>(); }
    bool init() override {
        if (!load("GuideStartScene_One", {common(519), common(520)})) return false;
        setTouchEnabled(true);
        play("Default Timeline", [this] { animationFinish(); });
        return true;
    }
    bool onTouchBegan(Touch* touch, Event*) override { return m_sprTouch->isVisible() && isTouchInside(m_sprTouch, touch); }

private:
    BIND_ALL(m_mainNode, m_sprTouch);
    void animationFinish() {
        m_mainNode->removeAllChildren();
        runAction(RemoveSelf::create());  // not from within its own timeline
        tellGuide("gps_scan");
    }
    CCSafeObject<Node> m_mainNode, m_sprTouch;
};

class BackupTroopChooseView : public CCAniNode, public LayoutView {
public:
    static BackupTroopChooseView* create() { return make<BackupTroopChooseView>(); }
    bool init() override {
        if (!load("BackupTroopChooseView", {dozizedo(28), general(100)})) return false;
        setTouchEnabled(true);
        if (Node* own = ownFigure()) m_lordPicSpr->addChild(own);
        // The buttons stay dead while the plate drops in from 1000 above its place, so a tap
        // within those 0.6 seconds chooses nothing.
        for (ControlButton* button : {m_btnLeft.get(), m_btnRight.get()}) button->setEnabled(false);
        const Vec2 home = m_plate->getPosition();
        m_plate->setPosition(home + Vec2(0, 1000));
        m_plate->runAction(Sequence::create(EaseBackOut::create(MoveTo::create(0.6f, home)), CallAction::create([this] {
                                                for (ControlButton* button : {m_btnLeft.get(), m_btnRight.get()}) button->setEnabled(true);
                                            })));
        return true;
    }
    bool onTouchBegan(Touch*, Event*) override { return hasVisibleParents(); }

private:
    BIND_ALL(m_plate, m_lordPicSpr, m_btnLeft, m_btnRight, onLeftBtnClick, onRightBtnClick);
    void onLeftBtnClick() { choose(); }
    void onRightBtnClick() { choose(); }
    void choose() {
        // Removed by an action and not directly, because this runs inside the handler of a button
        // that belongs to the view.
        runAction(RemoveSelf::create());
        tellGuide("backup_troop_choice");
    }
    CCSafeObject<Node> m_plate, m_lordPicSpr;
    CCSafeObject<ControlButton> m_btnLeft, m_btnRight;
};

Node* makeScan() { return GuideStartScene_One::create(); }
Node* makeBackupTroopChoice() { return BackupTroopChooseView::create(); }
