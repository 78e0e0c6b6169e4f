/*
 * Runs the weather and the flying things above the city by a tick count. Sun, shower and glass
 * hang on this part and keep their place on the screen, while birds, dragon and lightning are put
 * on the map and move with it. onBuildingsUp() has to come before the flights of onTick(), since
 * it makes the layers they move. The running m_rainEnd decides who has the sky: as long as it
 * runs, sunshine, rain and snow are refused.
 */
#include "CitySky.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "Ext/utils/uiUtils.h"
#include "controller/city/cityDefence.h"
#include "controller/dailyrewards/PortActController.h"
#include "controller/platform/SoundController.h"
#include "engine/base/clock.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "records/GlobalData.h"

constexpr Vec2 kSunOnMap{3570, 2040};
constexpr float kShowerSeconds = 60;

// fly() spends one second fading in and one fading out, so `seconds` must not be under 2.
struct Flight {
    Vec2 from, to;
    float seconds;
};
constexpr Flight kDragon{{-220, 3200}, {4120, -200}, 35};
constexpr Flight kFlocks[] = {
    {{-60, 1100}, {2070, -141}, 25},
    {{4439, 2041}, {1915, 3200}, 35},
};

static void addEffect(Node* parent, Node* effect) {
    if (effect) parent->addChild(effect);
}

static std::tm localTime(double utcSeconds) {
    const std::time_t moment = std::time_t(utcSeconds);
    std::tm parts{};
    localtime_r(&moment, &parts);
    return parts;
}

static Sprite* flyer(Node* parent, const char* frames, int count, Vec2 place) {
    Sprite* sprite = Sprite::create();
    CCCommonUtils::makeEffectSpr(sprite, frames, count, 0.07f);
    sprite->setAnchorPoint(kAnchorMiddle);
    sprite->setPosition(place);
    parent->addChild(sprite);
    return sprite;
}

// Seen only on its way: some flights end over the map.
static void fly(Node* node, const Flight& flight) {
    // An earlier flight is dropped first, or two moves would pull at the node. Move and fades then
    // run side by side and end together: for 35 seconds, 1 of fading in, 33 of waiting and 1 of
    // fading out. The Hide at the end tells onCrowOnFly() that the flock is free again.
    node->stopAllActions();
    node->setPosition(flight.from);
    node->setVisible(true);
    node->setOpacity(0);
    node->runAction(MoveTo::create(flight.seconds, flight.to));
    node->runAction(Sequence::create(FadeIn::create(1), DelayTime::create(flight.seconds - 2), FadeOut::create(1), Hide::create()));
}

namespace {
class EagleCCB : public CCAniNode, public LayoutView {
public:
    bool init() override {
        if (!load("Eagle")) return false;
        CCCommonUtils::makeInternalEffectSpr(m_eagle, "eagle_%d.png", 6, 0.09f, 5, 1.3f);  // a beat of its wings, then it glides
        return true;
    }
    void onEnter() override {
        CCAniNode::onEnter();
        onPlay();
    }

private:
    BIND_ALL(m_eagle);
    void onPlay() {
        // The end of the loop draws a new rest, a multiple of five seconds that can be 0, and then
        // the loop starts again.
        play("Loop", [this] { m_rest.once(5.f * randomInt(0, 19), [this] { onPlay(); }); });
    }
    CCSafeObject<Sprite> m_eagle;
    Timer m_rest{this};
};
}

CitySky::CitySky(DozizedoScene& city) : CityPart(city) {
    CCLoadSprite::autoDoResourceByCommonIndex(104, this);
    ParticleController::initParticle();
    // Added in this order, so the glass is drawn over the shower and the shower over the sun.
    for (CCSafeObject<Node>* layer : {&m_sun, &m_shower, &m_glass}) addChild(*layer = Node::create());
    m_sun->setPosition(window().width + 50, window().height - 50);
}

void CitySky::onBuildingsUp() {
    constexpr Vec2 crows[] = {{20, 20}, {20, -20}, {-20, -20}, {-20, 0}, {-20, 30}, {-30, -40}, {-50, -30}, {-70, 10}};
    for (auto& flock : m_crows) (flock = m_city.addLayer(2011))->setVisible(false);
    for (const Vec2& place : crows) {  // their frames are 0 to 10
        flyer(m_crows[0], "crowSN_%d.png", 10, place);
        // The address picks out the first crow, whose shadow lies 120 below it instead of 100.
        // `place` has to stay a reference for that.
        flyer(m_crows[0], "crowShadow_%d.png", 10, place - Vec2(0, &place == crows ? 120 : 100));
        flyer(m_crows[1], "crowSW_%d.png", 10, place);
    }
    m_dragon = m_city.addLayer(3011);
    m_dragon->setVisible(false);
    flyer(m_dragon, "Dragon_%d.png", 2, {})->setScale(2);
    m_city.addToMovingLayer(createNode<EagleCCB>(), 3011);
    if (randomInt(0, 9) <= 2) showRain();
}

bool CitySky::checkDayTime() {
    const int hour = localTime(gameClock::wall()).tm_hour;
    // From 6:00 to 17:59.
    return hour >= 6 && hour <= 17;
}

void CitySky::checkCalendar() {
    const int today = localTime(GlobalData::shared()->getTimeStamp()).tm_mday;
    // Starts at 0, which is no day of a month, so the first tick reports today's.
    if (m_dayOfMonth != today) {
        m_dayOfMonth = today;
        portActs().noteDayOfMonth(today);
    }
}

void CitySky::onTick(int count) {
    checkCalendar();
    if (!checkDayTime()) {
        m_sun->removeAllChildren();
        m_sunTurns.stop();
    }
    // The lower bounds keep out tick 0, which would pass the modulo tests. Sunshine is due at 80,
    // 240 and 400; at 160, 320 and so on a draw of 0 outside the tutorial brings rain, and any
    // other draw the sun.
    if (count > 70 && count % 80 == 0) {
        if (count % 160 == 0 && randomInt(0, 9) == 0 && !needsTutorial()) showRain();
        else showSunshine();
    }
    if (count > 10 && count % 70 == 0) onDragonFly();
    if (count > 10 && count % 30 == 0) onCrowOnFly();
    showGlassEffect(isCityBurning(GlobalData::shared()->getMarchTime()));
}

// --- weather

void CitySky::showSunshine() {
    if (!checkDayTime() || isRaining()) return;
    m_sun->removeAllChildren();
    for (int flare : {4, 1, 3, 5}) addEffect(m_sun, ParticleController::createParticle(fmt::format("OpticalFlares_{}", flare)));
    m_sunTurns.every(1.f / 24, [this] { setSunAngle(); });
}

void CitySky::setSunAngle() {
    const Vec2 sun = m_city.onGetSceenPt(kSunOnMap.x, kSunOnMap.y);
    const float half = window().width / 2;
    // Angles from the vertical, as x comes first in atan2. `least` turns the flares to 30 degrees
    // and `most` to 70, with a straight line between: halfway gives 0.5 * 40 + 30 = 50. Nothing
    // clamps the result, so a map scrolled further turns them beyond that.
    const float now = std::atan2(sun.x - half, sun.y), most = std::atan2(kSunOnMap.x - half, window().height),
                least = std::atan2(half, kSunOnMap.y);
    m_sun->setRotation((now - least) / (most - least) * 40 + 30);
}

void CitySky::showRain() {
    if (isRaining()) return;
    m_sun->removeAllChildren();
    m_sunTurns.stop();
    const Vec2 middle = Vec2(window()) / 2;
    for (const char* drops : {"rain", "rain_near"})
        addEffect(this, ParticleController::createFightingParticle(drops, kShowerSeconds, {middle.x - 50, window().height + 10}, true));
    ParticleController::burst(m_shower, "Drop_", 3, middle, 0, false);
    sounds().playEffects("ui_lightning_splash");
    strike();
    m_strikes.every(16, [this] { strike(); });
    m_rainEnd.once(kShowerSeconds, [this] {
        m_shower->removeAllChildren();
        m_strikes.stop();
    });
}

// The bolt comes down in the upper part of the view. It stands on the map, behind rings and bubbles.
void CitySky::strike() {
    const float zoom = m_city.getTouchLayerScale();
    Sprite* bolt = CCLoadSprite::createSprite("shandian_1.png");
    bolt->setName("lightning");
    bolt->setAnchorPoint({0.5f, 1});
    bolt->setPosition(m_city.getTouchLayer()->convertToNodeSpace({window().width * randomInt(25, 75) / 100, window().height}));
    // Divided by the zoom, so the bolt takes 45% of the screen's height however the map is zoomed.
    // A window of 800 and a picture of 300 at zoom 0.5 give 360 / 300 / 0.5 = 2.4, which is seen
    // 360 high.
    bolt->setScale(window().height * 0.45f / bolt->getContentSize().height / zoom);
    bolt->runAction(Sequence::create(FadeTo::create(0.08f, 90), FadeTo::create(0.05f, 255), FadeOut::create(0.4f), RemoveSelf::create()));
    m_city.addToMovingLayer(bolt, 2003);
}

void CitySky::showSnow() {
    if (isRaining()) return;
    addEffect(this,
              ParticleController::createFightingParticle("Snow1", kShowerSeconds, {window().width / 2, window().height * 7 / 8}, true));
    addEffect(this, ParticleController::createFightingParticle("Snow2", kShowerSeconds, {window().width / 2, window().height / 4}, true));
    // Nothing is left to do at the end; the running timer itself makes isRaining() true, which
    // holds back rain and sunshine for the minute.
    m_rainEnd.once(kShowerSeconds, [] {});
}

// Panes over the corners of the screen, while the city suffers from a lost defence.
void CitySky::showGlassEffect(bool shown) {
    if (!shown) m_glass->removeAllChildren();
    // onTick() asks again and again, so panes that already hang are left as they are.
    if (!shown || m_glass->getChildrenCount()) return;
    const struct {
        const char* picture;
        Vec2 place;
        float angle;
    } panes[] = {
        {"boli_shang_45.png", {170, window().height}, 45},
        {"boli_xia_30.png", {-140, 300}, 30},
    };
    for (auto& row : panes) {
        Sprite* pane = CCLoadSprite::createSprite(row.picture);
        pane->setAnchorPoint({});
        pane->setPosition(row.place);
        pane->setRotation(row.angle);
        pane->setFlippedX(true);
        m_glass->addChild(pane);
    }
}

// --- what flies

void CitySky::onDragonFly() {
    if (!needsTutorial()) fly(m_dragon, kDragon);
}

void CitySky::onCrowOnFly() {
    for (int i = 0; i < 2; ++i)
        if (!m_crows[i]->isVisible()) fly(m_crows[i], kFlocks[i]);  // a flock on its way isn't called back
}
