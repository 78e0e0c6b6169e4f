/*
 * Shows the city under threat, from the alarm lamp to gas and burning ground. Callers start most
 * of it; two notices switch the fire at the radar's site, and onTick starts the gas and clears the
 * ground fires. Lamp, arrow and red frame hang on the city's screen node and so keep still when
 * the city shakes, while the ground fires have a layer of the city. The alarm ends in
 * alarmLightFlyEnd, which writes the settings and tells the guide; removeAlarmArrow can clear one
 * of those settings again.
 */
#include "CityAlarms.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "FunBuild.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/cityDefence.h"
#include "engine/base/random.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"
#include "records/city/notices.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "records/stages/StageState.h"
#include "view/stages/defence.h"

constexpr int kRadarSite = 5, kShakeTag = 987;

CityAlarms::CityAlarms(DozizedoScene& city) : CityPart(city) {
    addChild(m_gas = Node::create());
    m_gas->setName("missileGas");
    m_rubble = city.addLayer(9999);
    m_observers.on(notice::burnBuildings, [this] { showFireBuild(true); });
    m_observers.on(notice::putFiresOut, [this] { showFireBuild(false); });
}

void CityAlarms::onTick(int count) {
    // The flag stays up until showMissileEffect really shows the gas, so this tries again every
    // second tick. The line after it is what ends the fires of addDefenseFailEffect.
    if (count % 2 == 0 && effectState().missileHit) showMissileEffect();
    if (!isCityBurning(GlobalData::shared()->getMarchTime())) m_rubble->removeAllChildren();
}

// --- the alarm

void CityAlarms::showAlarmLight() {
    settings().setStringForKey("onFixWatchTower", "");
    Node* dark = LayerColor::create({0, 0, 0, 140});
    m_city.getScreenNode()->addChild(dark);
    Node* lamp = Node::create();
    lamp->setName("alarmLight");
    lamp->setPosition(Vec2(window()) / 2);
    lamp->setScale(0);
    lamp->addChild(CCBLoadFile("jingdeng"), 2);
    ParticleController::burst(lamp, "MallBagUse_", 3, {-7, -25});
    dark->addChild(lamp);
    // Otherwise the lamp could take on the layer's opacity, 140 of 255.
    dark->setCascadeOpacityEnabled(false);

    // Read once and carried along, so the same answer decides whether touches are held back during
    // the 3 seconds of flight and whether the tip opens after it. Both ways lead to
    // alarmLightFlyEnd.
    const bool explains = stageState().towerDefenseInfo.isNewState;
    m_city.setTouchFailer(explains);
    auto landed = CallAction::create([this, dark, explains] {
        dark->removeFromParent();
        m_city.setTouchFailer(false);
        if (!explains) return alarmLightFlyEnd();
        settings().setBoolForKey(player().uid + "QHTDTIPS2", true);
        openAlarmTip([] { alarmLightFlyEnd(); });
    });
    lamp->runAction(Sequence::create(
        Ease::create(Spawn::create(ScaleTo::create(0.5f, 1.5f), MoveBy::create(0.5f, {0, 170})), Curve::backOut),
        DelayTime::create(2),
        Ease::create(Spawn::create(ScaleTo::create(0.5f, 0), MoveTo::create(0.5f, {window().width - 45, 290})), Curve::backIn),
        landed));
}

void CityAlarms::alarmLightFlyEnd() {
    // removeAlarmArrow later clears only the second of these.
    for (const char* key : {"zombieGuide", "onZombieGuide"}) settings().setStringForKey(key, "11970300");
    tellGuide("fixRadar");
}

void CityAlarms::initAlarmArrow() {
    // A call while the arrow is up changes nothing, and doesn't start its 8 seconds again.
    if (m_arrow) return;
    m_arrow = makeHand(-1);
    m_arrow->setPosition(65, 290);
    m_city.getScreenNode()->addChild(m_arrow);
    m_arrowTime.once(8, [this] { removeAlarmArrow(true); });
}

void CityAlarms::removeAlarmArrow(bool clearSetting) {
    if (clearSetting) settings().setStringForKey("onZombieGuide", "");
    if (m_arrow) m_arrow->removeFromParent();
    m_arrow = nullptr;
}

// --- the whole screen

void CityAlarms::showBlinkRed(float seconds) {
    constexpr float kThickness = 4;
    Scale9Sprite* frame = CCLoadSprite::createScale9Sprite("Spine/Single/red_frame_test.png");
    frame->setName("redFrame");
    frame->setScale(kThickness);
    // Divided by the scale, the frame still fills the window, but its border is 4 times as thick:
    // 640 across becomes 160, drawn at 4.
    frame->setPreferredSize({window().width / kThickness, window().height / kThickness});
    frame->setPosition(Vec2(window()) / 2);
    frame->setOpacity(0);
    frame->runAction(RepeatForever::create(Sequence::create(FadeTo::create(1, 200), FadeOut::create(1))));
    // A separate action, as the endless blinking would never let a sequence go on to the removal.
    frame->runAction(Sequence::create(DelayTime::create(seconds), RemoveSelf::create()));
    m_city.getScreenNode()->addChild(frame);  // the city shakes, the screen doesn't
}

void CityAlarms::shake(int type, float seconds) {
    // A shake cut short leaves the city off its place, so it goes back to zero before the next
    // one, and each ends there too. Types 1 and 2 last 0.3 seconds, only type 3 uses "seconds",
    // and other types just stop the shake that is running.
    m_city.stopActionByTag(kShakeTag);
    m_city.setPosition({});
    const float way = 10 * m_city.getTouchLayerScale();
    FiniteTimeAction* moves = nullptr;
    if (type == 1) moves = Repeat::create(Sequence::create(MoveTo::create(0.05f, {0, way}), MoveTo::create(0.05f, {0, -way})), 3);
    if (type == 2 || type == 3) moves = CCShake::create(type == 2 ? 0.3f : seconds, 20);
    if (moves) m_city.runAction(Sequence::create(moves, Place::create({})))->setTag(kShakeTag);
}

void CityAlarms::showMissileEffect() {
    constexpr int kPoisoned = 501925;
    const auto& states = effectState().stateEndTimeMap;
    // Leaves before the flag is cleared: a hit whose state hasn't come in yet is kept for a later
    // tick.
    if (!states.contains(kPoisoned) || states.at(kPoisoned) == 0) return;
    effectState().missileHit = false;
    const Vec2 edges[] = {{window().width / 2, 0}, {0, window().height / 2}, {window().width, window().height / 2}};
    for (int i = 0; i < 3; ++i)
        if (Node* cloud = ParticleController::createParticle(fmt::format("chouqidanpingmu_{}", i + 1), edges[i])) m_gas->addChild(cloud);
    m_gasTime.once(15, [this] { m_gas->removeAllChildren(); });
}

// --- buildings and ground

FunBuild* CityAlarms::getWatchTowerNode() const {
    return m_city.getFunBuildByBuild(buildings().getMaxLvBuildByType(buildingTypes::kRadar));
}

void CityAlarms::moveToWatchTowerCrash() {
    m_city.setClickId(-1);
    if (const FunBuild* radar = getWatchTowerNode())
        m_city.onMoveToPos(radar->centre().x, radar->corner().y + radar->getContentSize().height + 50, kMoveCentre, 1, 1, true, true);
}

void CityAlarms::showFireBuild(bool burns) {
    const FunBuild* actor = m_city.getBuildNodeByPos(kRadarSite);
    // A refused call leaves m_burns as it was, so a later notice can still succeed. Fires aren't
    // put out during a battle, and nothing here catches up on that afterwards: it takes another
    // notice.
    if (!actor || !actor->timelines() || burns == m_burns || (!burns && m_city.isBattleOn())) return;
    m_burns = burns;
    actor->timelines()->runAnimationsForSequenceNamed(burns ? "effects" : "Default Timeline");
}

void CityAlarms::addDefenseFailEffect() {
    constexpr Vec2 fires[] = {{1931, 820},
                              {1519, 998},
                              {976, 1189},
                              {1152, 1509},
                              {1400, 1718},
                              {47, 1222},
                              {513, 705},
                              {576, 1291},
                              {806, 1330},
                              {1887, 1137},
                              {1107, 985},
                              {2050, 1700},
                              {2640, 1690},
                              {3080, 1920},
                              {1620, 1910},
                              {2790, 2060},
                              {2350, 2280}};
    // A second defeat replaces the fires instead of doubling them. They last only while
    // isCityBurning holds, as onTick clears them otherwise.
    m_rubble->removeAllChildren();
    for (const Vec2& place : fires) {
        Sprite* ember = CCLoadSprite::createSprite("fireBomb.png");
        ember->setPosition(place);
        ember->setScale(1.5f + 0.5f * randomInt(0, 2));
        ember->setOpacity(uint8_t(randomInt(80, 120)));
        m_rubble->addChild(ember);
        Node* flames = Node::create();
        flames->setPosition(place);
        flames->setScale(0.2f);
        ParticleController::burst(flames, "WarFire_", 5, {80, 0}, 0, false);
        m_rubble->addChild(flames, 1);
    }
}
