// The snowman: each hit brings EXP by its level. The panel is a part of a window; here it has a plain one of its own.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/utils/written.h"
#include "controller/core/RewardController.h"
#include "controller/events/ActivityController.h"
#include "controller/holidays/ChristmasActController.h"
#include "engine/scene/actions.h"
#include "holidays.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/holidays/notices.h"
#include "view/kit/kit.h"

namespace {

class SnowBallActivityViewPopUp : public CCAniNode, public LayoutView {
public:
    static SnowBallActivityViewPopUp* create() { return make<SnowBallActivityViewPopUp>(); }
    bool init() override {
        if (!load("SnowBallActivityCCB", {common(20), common(6)})) return false;
        m_observers.on(notice::snowballThrown, [this] {
            if (!m_isThrowing) redraw();
        });
        m_observers.on({notice::dayTurned, notice::initDone}, [this] { questData(); });
        m_tick.every(1, [this] { showTime(); });
        setVisible(false);  // until the answer
        questData();
        return true;
    }
    void questData() {
        // Also after a refusal, or it would ask each second.
        m_isAsking = true;
        christmas().startGetSnowActData()->withSpinner()->then(this, [this] { m_isAsking = false; })->sendAndRelease();
    }

private:
    using Snowman = ChristmasActController::Snowman;
    static constexpr int kLevels = 5;
    static constexpr float kFlight = 0.3f;
    BIND_ALL(m_resThrowBtn, m_resThrowBtnName, m_throwBtnResNum, m_resourceSprite, m_goldThrowBtn, m_goldThrowBtnName, m_throwBtnGoldNum,
             m_buyBtn, m_buyBtnName, m_buyBtnGoldNum, m_buyNode, m_leftThrowCountLabel, m_leftTimeLabel, m_expLabel, m_ballRow,
             m_throwBallNode, m_targetNode, m_snowManNode, m_daijiNode, m_beijiNode, m_rewardNode, m_rewardTxt, onClickBuyBtn,
             onResThrowClick, onGoldThrowClick, onHelpClick);

    void redraw() {
        const Snowman& snowman = christmas().snowman;
        m_resThrowBtnName->setString(lang("101329", 1));
        m_throwBtnResNum->setString(written::count(snowman.resourceNum));
        icon(m_resourceSprite, CCCommonUtils::getResourceIconByType(snowman.resourceType), 32);
        m_goldThrowBtnName->setString(lang("101329", snowman.goldThrowMultiply));
        m_throwBtnGoldNum->setString(written::count(snowman.goldCostThrow));
        m_buyBtnGoldNum->setString(written::count(snowman.goldCostRecover));
        m_buyNode->setVisible(!snowman.isFree);
        m_buyBtnName->setPositionY(m_buyBtn->getContentSize().height / 2 + (snowman.isFree ? 0 : 14));
        m_leftThrowCountLabel->setString(fmt::format("{} {}/{}", lang("101301"), snowman.throwsLeft(), snowman.maxThrowCount));
        m_expLabel->setString(lang("107054", written::count(snowman.expLevels[snowman.curLevel - 1])));
        const bool mayThrow = snowman.throwsLeft() > 0;
        m_buyBtn->setEnabled(mayThrow && snowman.curLevel < kLevels);
        m_resThrowBtn->setEnabled(mayThrow);
        m_goldThrowBtn->setEnabled(mayThrow);
        showPose(false);
        showBalls(snowman.curLevel);
        showTime();
        setVisible(true);
    }

    // One for each level; the last glitters.
    void showBalls(int level) {
        const float step = m_ballRow->getContentSize().width / kLevels;
        m_ballRow->removeAllChildren();
        for (int i = 0; i < level; ++i) {
            Sprite* ball = CCLoadSprite::createSprite("Christmas_event_snowball.png");
            ball->setPosition({step * (float(i) + 0.5f), m_ballRow->getContentSize().height / 2});
            m_ballRow->addChild(ball);
            if (i == level - 1) ParticleController::burst(ball, "SnowBall_", 3, Vec2(ball->getContentSize()) / 2, 0, false);
        }
    }

    void showTime() {
        const Snowman& snowman = christmas().snowman;
        const int left = snowman.curLevel >= kLevels ? 0 : int(snowman.refreshTime / 1000 - data().getTimeStamp());
        m_leftTimeLabel->setString(written::countdown(std::max(0, left)));
        if (left < 0 && !m_isAsking && !m_isThrowing) questData();
    }

    void showPose(bool isHit) {
        m_daijiNode->setVisible(!isHit);
        m_beijiNode->setVisible(isHit);
    }

    // --- throwing

    void onResThrowClick() {
        const Snowman& snowman = christmas().snowman;
        if (const int* held = rewarder().amount(snowman.resourceType); held && *held < snowman.resourceNum) return toast("102197");
        send(false, 1);
    }
    void onGoldThrowClick() {
        const Snowman& snowman = christmas().snowman;
        if (player().gold < snowman.goldCostThrow) return void(YesNoDialog::gotoPayTips());
        send(true, snowman.goldThrowMultiply);
    }
    void send(bool forGold, int balls) {
        if (std::exchange(m_isThrowing, true)) return;
        const int level = christmas().snowman.curLevel, exp = christmas().snowman.expLevels[0];  // the factor is shown behind it
        christmas()
            .throwSnowball(forGold)
            ->busy(forGold ? m_goldThrowBtn : m_resThrowBtn)
            ->then(this, [=, this] { fly(balls, level, exp); })
            ->orElse(this,
                     [this] {
                         m_isThrowing = false;
                         redraw();
                     })
            ->sendAndRelease();
    }

    void fly(int ballsLeft, int level, int exp) {
        Sprite* ball = CCLoadSprite::createSprite("Christmas_event_snowball.png");
        m_throwBallNode->addChild(ball);
        ParticleController::burst(ball, "SnowBall_", 3, Vec2(ball->getContentSize()) / 2, 0, false);
        const Vec2 way = m_targetNode->getPosition() - m_throwBallNode->getPosition();
        ball->runAction(Sequence::create(
            JumpTo::create(kFlight, way, 90, 1), CallAction::create([=, this] { hit(ballsLeft - 1, level, exp); }), RemoveSelf::create()));
    }

    void hit(int ballsLeft, int level, int exp) {
        ParticleController::burst(m_targetNode, "SnowExplosion_", 7);
        showPose(true);
        m_snowManNode->runAction(Sequence::create(ScaleTo::create(0.1f, 1.03f), ScaleTo::create(0.1f, 1)));
        m_rewardTxt->stopAllActions();
        m_rewardTxt->setString("EXP: " + written::count(exp));
        m_rewardTxt->setOpacity(0);
        m_rewardTxt->runAction(Sequence::create(FadeIn::create(0.2f), DelayTime::create(1), FadeOut::create(0.5f)));
        if (ballsLeft > 0) return m_next.once(0.5f, [=, this] { fly(ballsLeft, level, exp); });
        showFactor(level);
        m_next.once(1.2f, [this] {
            m_isThrowing = false;
            redraw();
        });
    }

    void showFactor(int level) {
        constexpr int factors[kLevels] = {1, 2, 3, 5, 10};
        m_rewardNode->removeAllChildren();
        CCLabelVQ* factor = addText(m_rewardNode, "factor", {}, {.font = 64, .color = palette::amber, .anchor = 0.5f});
        factor->setString(level > 1 ? written::times(factors[level - 1]) : "");
        factor->setScale(4);
        factor->runAction(Sequence::create(ScaleTo::create(0.2f, 1), DelayTime::create(1), FadeOut::create(0.4f), RemoveSelf::create()));
    }

    // --- growing

    void onClickBuyBtn() {
        if (m_isThrowing) return;
        const Snowman& snowman = christmas().snowman;
        auto grow = [panel = CCSafeObject<SnowBallActivityViewPopUp>(this)] {
            if (panel->isRunning()) christmas().buySnowLevel()->busy(panel->m_buyBtn)->sendAndRelease();
        };
        if (snowman.isFree) grow();
        else confirm(lang("101340"), grow, snowman.goldCostRecover);
    }
    void onHelpClick() { openDialog(TipsView::create(lang("101337") + lang("101338") + lang("101339"))); }

    CCSafeObject<ControlButton> m_resThrowBtn, m_goldThrowBtn, m_buyBtn;
    CCSafeObject<CCLabelVQ> m_resThrowBtnName, m_throwBtnResNum, m_goldThrowBtnName, m_throwBtnGoldNum, m_buyBtnName, m_buyBtnGoldNum,
        m_leftThrowCountLabel, m_leftTimeLabel, m_expLabel, m_rewardTxt;
    CCSafeObject<Node> m_resourceSprite, m_buyNode, m_ballRow, m_throwBallNode, m_targetNode, m_snowManNode, m_daijiNode, m_beijiNode,
        m_rewardNode;
    bool m_isThrowing = false, m_isAsking = false;
    Timer m_tick{this}, m_next{this};
    Observers m_observers{this};
};

class SnowBallWindow : public PopupBaseView {
public:
    static SnowBallWindow* create() { return make<SnowBallWindow>(); }
    bool init() override {
        if (!load("SnowBallWindow")) return false;
        Node* panel = SnowBallActivityViewPopUp::create();
        panel->setPositionY(m_panelNode->getContentSize().height - panel->getContentSize().height);
        m_panelNode->addChild(panel);
        m_tick.every(1, [this] {
            if (!events().anyOfType(ActivityEventObj::kPlay).isRunning()) closeSelf();
        });
        return true;
    }
    void onShown() override { setTitleName(lang("101472")); }

private:
    BIND_ALL(m_panelNode);
    CCSafeObject<Node> m_panelNode;
    Timer m_tick{this};
};
}

PopupBaseView* openSnowballs() { return asPanel(SnowBallWindow::create()); }
