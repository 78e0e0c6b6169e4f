#include "RescueHelicopter.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "SpeBuild.h"
#include "controller/city/FunBuildController.h"
#include "controller/exploration/HelicopterController.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/notices.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "records/queue/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/citySites.h"
#include "view/exploration/exploration.h"
#include "view/tutorial/tutorial.h"
#include "view/upgrade/UnlockViews.h"

constexpr int kOpenLevel = 4, kRewardTaken = 2;
constexpr Vec2 kParked{0, 40}, kHovering{0, 300}, kFarAway{1770, 863};

static bool isAllowed() { return buildings().getMainCityLv() >= kOpenLevel; }
static bool isOwned() { return data().receiveStat == kRewardTaken; }  // it comes with the second day's reward

bool RescueHelicopter::isInService() { return isAllowed() && isOwned(); }

// --- the bar and the bubble

void RescueHelicopterState::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_upNode, m_timeLabel, m_bar, m_bar2, m_msgLabel, m_iconNode, m_resHeliNode, m_heliIconNode, m_jiuyuanLabel,
                 onHeliBtnClick);
}

bool RescueHelicopterState::init() {
    if (!load("BuildStateView")) return false;
    m_upNode->setVisible(false);
    m_msgLabel->setString(lang("77775034"));
    m_iconNode->addChild(CCLoadSprite::createSprite("icon_soskuang.png"));
    m_heliIconNode->addChild(CCLoadSprite::createSprite("icon_explorequest.png"));
    m_observers.on(notice::speedUpDone, HelicopterController::pushNotice);
    return true;
}

void RescueHelicopterState::showProgressBar(bool visible) {
    m_upNode->setVisible(visible);
    if (!visible) return m_tick.stop();
    showTime();
    m_tick.every(1, [this] {
        showTime();
        if (helicopter().secondsLeft() == 0) onTimeUp();
    });
}

void RescueHelicopterState::showTime() {
    const double total = std::max(1., helicopter().getCDTime());
    m_timeLabel->setString(written::countdown(helicopter().secondsLeft()));
    for (Node* bar : {m_bar.get(), m_bar2.get()}) bar->setScaleX(float(1 - std::min(1., helicopter().secondsLeft() / total)));
}

void RescueHelicopterState::showGetBubble(bool visible) {
    m_resHeliNode->setVisible(visible);
    m_jiuyuanLabel->setVisible(visible);
    CCCommonUtils::buildingBubbleAni(m_resHeliNode, 0, 5);
}

// --- on the pad

// The pad lies on the ground; what flies is over all buildings.
void RescueHelicopter::setNamePos(Vec2 middle) {
    setPosition(middle);
    m_city.getTopLayer()->addChild(this);
    Node* pad = readLayout("RescueHelicopter", nullptr).root();
    pad->setPosition(middle - Vec2(200, 100));
    m_city.getBatchNode()->addChild(pad, kGroundDepth);

    m_horn = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite("icon_haojiao.png"), 120);
    m_horn->setPositionY(-90);
    addChild(m_horn);
    m_state = RescueHelicopterState::create();
    m_state->setPosition(-10, -110);
    m_state->onGet = [this] {
        helicopterGetCall();
        leadOn();
    };
    m_state->onTimeUp = [this] { checkHelicopterStatus(); };
    addChild(m_state, 2);
    m_observers.on(notice::secondDayTaken, [this] { secondRewardCallback(); });
    m_observers.on({notice::missionsChanged, notice::headquartersUpgraded}, [this] {
        if (m_busy) return;
        if (helicopter().secondsLeft() > 0) showState(false);  // who sends it calls `launch`
        else checkHelicopterStatus();
    });
    m_observers.on(notice::initDone, [this] {  // it may have been sent unheard
        if (!m_busy) checkHelicopterStatus();
    });
}

void RescueHelicopter::createHelicopter() {
    if (m_helicopter || !isOwned()) return;
    CCLoadSprite::autoDoResourceByDozizedoIndex(14, this);  // its dust
    m_helicopter = CCLoadSprite::createSprite("helicopter_jingzhi.png");
    m_helicopter->setPosition(kParked);
    addChild(m_helicopter);
}

void RescueHelicopter::checkHelicopterStatus() {
    createHelicopter();
    if (!isAllowed()) return;
    if (helicopter().secondsLeft() == 0) return m_away ? helicopterFlyBack() : showState(true);
    m_away = true;
    showState(false);
    if (!m_helicopter) return;
    m_helicopter->setScale(0);
    m_helicopter->setPosition(kFarAway);
}

void RescueHelicopter::showState(bool back) {
    m_state->showProgressBar(!back);
    m_state->showGetBubble(back && isInService());
}

// --- flights

void RescueHelicopter::addFlyCount() {
    if (m_flyCount++ > 0) return;
    m_launches.every(1, [this] {
        if (m_flyCount < 1) m_launches.stop();
        else launch();
    });
}

void RescueHelicopter::spinRotor(const char* heading) {
    std::vector<SpriteFrame*> frames;
    for (int i : {1, 2}) frames.push_back(CCLoadSprite::loadResource(fmt::format("helicopter_{}_{}.png", heading, i)));
    m_helicopter->stopAllActions();
    m_helicopter->runAction(RepeatForever::create(Animate::create(Animation::createWithSpriteFrames(frames, 0.07f))));
}

void RescueHelicopter::raiseDust(float scale) {
    std::vector<SpriteFrame*> frames;
    for (int i = 0; i <= 5; ++i) frames.push_back(CCLoadSprite::loadResource(fmt::format("flydust_{}.png", i)));
    Sprite* dust = Sprite::createWithSpriteFrame(frames[0]);
    dust->setScale(scale);
    dust->runAction(Sequence::create(Animate::create(Animation::createWithSpriteFrames(frames, 0.1f, 4)), RemoveSelf::create()));
    addChild(dust, 1);
}

void RescueHelicopter::fly(FiniteTimeAction* way, void (RescueHelicopter::*then)()) {
    m_helicopter->runAction(Sequence::create(way, CallAction::create([this, then] { (this->*then)(); })));
}

static FiniteTimeAction* glide(float wait, Vec2 to, float scale, Curve curve) {
    return Sequence::create(DelayTime::create(wait),
                            Ease::create(Spawn::create(MoveTo::create(2, to), ScaleTo::create(2, scale)), curve, 0.9f));
}

void RescueHelicopter::launch() {
    if (m_away || m_busy) return;
    m_flyCount = std::max(0, m_flyCount - 1);
    m_away = true;
    showState(false);
    if (isInTutorial()) nextGuideStep();
    if (!m_helicopter) return helicopterDisappear();
    m_busy = true;
    spinRotor("SW");
    fly(glide(1, kHovering, 1.5f, Curve::out), &RescueHelicopter::helicopterGoTurn);
    raiseDust(4);
}

void RescueHelicopter::helicopterGoTurn() {
    spinRotor("NE");
    fly(Sequence::create(DelayTime::create(0.3f), Spawn::create(MoveTo::create(3, kFarAway), ScaleTo::create(2, 0))),
        &RescueHelicopter::helicopterDisappear);
}

void RescueHelicopter::helicopterDisappear() {
    m_busy = false;
    m_city.setUnMoveScence(false);
}

// A mission that is over before the take-off is lets that end first: its end frees the camera.
void RescueHelicopter::helicopterFlyBack() {
    if (!m_away || m_busy) return;
    m_state->showProgressBar(false);
    m_busy = true;
    m_return.once(2, [this] { helicopterReturn(); });
}

void RescueHelicopter::helicopterReturn() {
    if (!m_helicopter) return helicopterLanded();
    spinRotor("SW");
    fly(Spawn::create(MoveTo::create(0.1f, kHovering), ScaleTo::create(2, 1.5f)), &RescueHelicopter::prepareToLand);
}

void RescueHelicopter::prepareToLand() {
    fly(glide(0.5f, kParked, 1, Curve::in), &RescueHelicopter::helicopterLanded);
    raiseDust(2);
}

void RescueHelicopter::helicopterLanded() {
    m_away = m_busy = false;
    showState(true);
    startNewLessons();
    if (!m_helicopter) return;
    m_helicopter->stopAllActions();
    m_helicopter->setSpriteFrame(CCLoadSprite::loadResource("helicopter_jingzhi.png"));
}

void RescueHelicopter::secondRewardCallback() {
    m_city.onMoveToPos(getPositionX(), getPositionY(), kMoveCentre, 1, 1, true);
    if (m_helicopter) return;
    createHelicopter();
    if (!m_helicopter) return;
    m_helicopter->setScale(0);
    m_away = m_busy = true;
    helicopterReturn();
}

// --- taps

bool RescueHelicopter::takeTap(Touch* touch) {
    const Rect pad{-130, -50, 260, 130};
    const bool hit = pad.containsPoint(convertTouchToNodeSpace(touch)) || isTouchInside(m_horn, touch) ||
                     (m_helicopter && !m_away && isTouchInside(m_helicopter, touch));
    if (!hit || popups().getCurrentPopupView()) return false;
    if (m_state->isHeliBubbleVisible() || (isAllowed() && !isOwned())) helicopterGetCall();
    else m_tap.once(0.1f, [this] { onClickThis(); });
    leadOn();
    return true;
}

void RescueHelicopter::leadOn() {
    if (isInTutorial() && !isInNewGuide()) nextGuideStep();
}

void RescueHelicopter::onClickThis() {
    if (!isAllowed()) {
        openDialog(Show424000TipView::create(specialIds::kHelicopter));
        CCCommonUtils::addGAEvent("GaEventRescued", "dhb_1level4", "");
    } else if (!m_busy) {
        sounds().playEffects("city_building");
        m_city.onShowSpeBtnsView(getPositionX(), getPositionY(), specialIds::kHelicopter);
    }
    CCCommonUtils::addGAEvent("GaEventRescued", "dhb_4level", "");
}

void RescueHelicopter::helicopterGetCall() {
    if (isOwned() && data().helicopterSwitch) openMissions();
    else tell("77100000");
}
