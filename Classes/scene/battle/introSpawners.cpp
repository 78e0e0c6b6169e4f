// The steps of the intro battle that bring whole groups, and its effects.
#include "Ext/CCCommonUtils.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/GUI/ParticleController.h"
#include "ScriptedBattles.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/random.h"

constexpr Vec2 kWallStart{1466, 553}, kWallEnd{3573, 1613};

// A sprite that plays numbered frames.
static Figure* addClip(Node* layer, Vec2 place, float scale, const Frames& frames, float frameSeconds, int loops) {
    auto* clip = createNode<Figure>();
    clip->setPosition(place);
    clip->setScale(scale);
    layer->addChild(clip);
    // A finished clip removes itself, so callers may use the pointer only at once. One that plays
    // kForever stays as long as its layer.
    clip->play(frames, frameSeconds, loops, [clip] { clip->removeFromParent(); });
    return clip;
}

static Frames numberedFrames(const std::string& pattern, int count, int first = 0) {
    return framesWhile(count, [&](int index) { return numbered(pattern, first + index); });
}

// --- those who march on the wall, and die there

GuideUnit* BattlefieldSceneNew::sendToWall(Step step, const std::string& resource, Vec2 start, UnitTimeline timeline) {
    // The unit walks along way and dies where that meets the wall's line. The quotient of the
    // cross products below is the share of way walked till then. From 1000 points straight above
    // kWallStart, with way (0, -2000), it is 2107000 / 4214000 = 0.5: 1000 points, or 10 seconds
    // at a speed of 100.
    const Vec2 way = step.point("aimpoint") * step.number("distance"), wall = kWallEnd - kWallStart;
    const auto cross = [](Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; };
    // Parallel to the wall, or no way at all: the quotient would divide by zero. Callers get null.
    if (cross(way, wall) == 0) {
        logWarn("battle script: step {} never reaches the wall", step.text("id"));
        return nullptr;
    }
    UnitPlan plan{kZombieSet, resource, {start, start + way}, wholeOf(step.within("speedRect")), std::move(timeline)};
    plan.addAfterStart(way.distance({}) * cross(kWallStart - start, wall) / cross(way, wall) / plan.walkingSpeed(), {kUnitDie, 5});
    return addUnit(m_zombieLayer, std::move(plan), m_zombies);
}

// In a diamond, cut from a square of "num".
void BattlefieldSceneNew::showSangShi(Step step) {
    constexpr const char* kinds[] = {"banman1", "pangman", "gunman", "tongman1"};
    constexpr int kBoss = 3;
    if (step.whole("moveType") != 1) return;
    const Vec2 origin = step.point("origin"), size = step.point("rect");
    const int side = int(std::sqrt(step.count())), half = side / 2;
    for (int i = 0; i < step.count(); ++i) {
        // The next check cuts the corners off the square. Of 100, side is 10 and half is 5: row
        // plus column must be 5 to 15 and their difference 5 at most, which leaves 59. With a
        // count of 0 the loop never runs, so nothing is divided by a side of 0.
        const int column = i % side, row = i / side;
        if (row + column < half || std::abs(row - column) > half || row + column > 3 * side / 2) continue;
        int kind = randomInt(0, kBoss);
        // With bossDecrease the boss has to be drawn three times in a row, one chance in 64
        // instead of one in 4. In the first script the draw has no effect, as all are "tongman".
        for (int draws = 0; draws < 2 && kind == kBoss && step.whole("bossDecrease") == 1; ++draws) kind = randomInt(0, kBoss);
        // The first script keeps the grid, a tenth of "rect" apart, with up to 10 points of
        // jitter. The second ignores row and column, and its product of two random numbers crowds
        // the zombies around the origin's height.
        const Vec2 aside = m_isFirstScript ? Vec2(column * 0.1f * size.x + 10 * random01(), -row * 0.1f * size.y + 10 * random01())
                                           : Vec2(random11() * size.x, random11() * random01() * size.y);
        if (GuideUnit* zombie = sendToWall(step, m_isFirstScript ? "tongman" : kinds[kind], origin + aside, {{0, {kUnitMove, 9}}}))
            zombie->onEnterFrame();
    }
}

void BattlefieldSceneNew::showMachines(Step step, const char* resource, UnitTimeline timeline) {
    const Vec2 size = step.point("rect");
    // Three places of a grid like showSangShi's. Of 16, side is 4: 3 is column 3 of row 0, 10 is
    // column 2 of row 2, 12 is column 0 of row 3. A count of 3 or less brings no machine, and so
    // never divides by a side of 0.
    const int side = int(std::sqrt(step.count()));
    for (int i : {3, 10, 12})
        if (i < step.count())
            sendToWall(step, resource, step.point("origin") + Vec2(i % side * size.x, -(i / side) * size.y) * 0.3f, timeline);
}

void BattlefieldSceneNew::showTank(Step step) { showMachines(step, "a020_0", {{2, {kUnitMove, 8}}}); }
void BattlefieldSceneNew::showHelicopter(Step step) { showMachines(step, "helicopter", {{0, {kUnitMove, 2}}}); }

// --- other groups

// A row before the wall, of which three in four fall one after another.
void BattlefieldSceneNew::showDeadSanshi(Step step) {
    constexpr const char* kinds[] = {"banman1", "pangman", "gunman", "redman"};
    for (int i = 0; i < step.count(); ++i) {
        // The wall rises about half a point for each point across, so the row keeps some 200 below
        // it, give or take 80: 1000 along gives y 853, where the wall is at 1056. They join
        // m_soldiers, so bombHit, which goes through m_zombies, passes them by.
        const float along = step.number("start") + random01() * (step.number("end") - step.number("start"));
        UnitPlan plan{.type = kZombieSet,
                      .resource = m_isFirstScript ? "tongman" : kinds[randomInt(0, 3)],
                      .path = {{kWallStart.x + along, along / 2 + 80 * random11() + 353}},
                      .timeline = {{1, {kUnitStandby, 9}}},
                      .zOrder = 200,
                      .pngMode = 3};
        // A tenth of a second apart: number 20 falls 2 seconds after number 0, if both fall.
        if (randomInt(0, 3) > 0) plan.addAfterStart(0.1f * i + 0.3f + step.number("deadDelay"), {kUnitDie, 9});
        addUnit(m_zombieLayer, plan, m_soldiers);
    }
}

static UnitPlan walkerOf(const ScriptEntry& step, Vec2 from, Vec2 to) {
    return {kSoldierSet, step.text("resource"), {from, to}, wholeOf(step.within("speedRect")), UnitPlan::readTimeline(step.text("action"))};
}

void BattlefieldSceneNew::showUnitsScatterFromOnePoint(Step step) {
    for (int i = step.count(); i > 0; --i)
        addUnit(m_unitLayer,
                walkerOf(step, step.point("origin"), step.point("target") + Vec2(random11(), random11()) * step.number("r")),
                m_soldiers);
}

static Vec2 alongLine(const ScriptEntry& step, float place) {
    // Callers count from 0, so of 4 they get 0, 1/4, 1/2 and 3/4 of the line, not its end. They
    // call this only inside that loop, where the count can't be 0.
    return step.point("leftBottomPoint") + (step.point("rightUpPoint") - step.point("leftBottomPoint")) * (place / step.count());
}

void BattlefieldSceneNew::showLineupUnitsMove(Step step) {
    for (int i = 0; i < step.count(); ++i) {
        // Up to half a gap before its slot: of 10, number 3 starts between 25% and 30% of the
        // line.
        const Vec2 start = alongLine(step, i + 0.5f * random01() - 0.5f);
        addUnit(m_unitLayer, walkerOf(step, start, start + step.point("dir")), m_soldiers);
    }
}

// They run out, vanish, and run out again.
void BattlefieldSceneNew::showFireman(Step step) {
    // The names read the other way round: they start at "topoint" and run to a spot around
    // "origin".
    const Vec2 door = step.point("topoint"), spread = step.point("rect");
    for (int i = step.count(); i > 0; --i) {
        const Vec2 fire = step.point("origin") + Vec2(random11() * spread.x, random11() * spread.y);
        UnitPlan plan{kSoldierSet, "fireman", {door, fire}, wholeOf(step.within("speedRect")), {{2, {kUnitMove, 8}}}};
        plan.repeatPeriod = 2;
        plan.repeatCount = 100;
        plan.pngMode = 4;
        // 400 points at a speed of 200 take 2 seconds, so the fireman vanishes after 2.2, just
        // after he arrives.
        plan.addAfterStart(fire.distance(door) / plan.walkingSpeed() + 0.2f, {kUnitVanish, 1});
        addUnit(m_fireLayer, plan, m_soldiers);
    }
}

// --- effects; their points are the map's own

void BattlefieldSceneNew::showSangShiDui(Step step) {
    // Pictures, not units: they aren't in m_zombies, so bombHit can't fell them.
    for (Vec2 place : step.points("position")) {
        Sprite* picture = CCLoadSprite::createSprite(step.text("res") + ".png");
        picture->setPosition(place);
        picture->setRotation(step.number("rotation"));
        picture->setScale(2);
        m_zombieLayer->addChild(picture);
    }
}

void BattlefieldSceneNew::showBulletsFromLine(Step step) {
    for (int i = 0; i < step.count(); ++i) {
        // The limits keep a frame from lasting no time, and make an absent "repeat", which reads
        // as 0, one round.
        Figure* tracer = addClip(m_effectLayer,
                                 alongLine(step, float(i)),
                                 1,
                                 numberedFrames("firstbattle_zidan_%d.png", 3),
                                 std::max(0.01f, step.within("delayRect")),
                                 std::clamp(step.whole("repeat"), 1, 10000));
        tracer->setScaleX(step.number("scale"));
        tracer->setRotation(30);
        tracer->setLocalZOrder(-1);
    }
}

void BattlefieldSceneNew::showAnimation(Step step) {
    Frames frames;
    for (int i = 0; i < std::min(step.whole("framcount"), 100); ++i)
        if (SpriteFrame* frame = CCLoadSprite::getSF(numbered(step.text("resource"), i))) frames.push_back(frame);
    if (frames.empty()) return;
    for (Vec2 place : step.points("position")) addClip(m_effectLayer, place, step.number("scale"), frames, 0.1f, Figure::kForever);
}

void BattlefieldSceneNew::showAirPlane(Step step) {
    playBattleSound("plane_move", true);
    playBattleSound("jiqiang_fire1", true);
    m_canClick = false;
    m_massKill = true;
    Figure* plane = addClip(m_planeLayer, step.point("position"), 1, numberedFrames("Dragon_%d.png", 2, 1), 0.083f, Figure::kForever);
    // 360 points wide whatever the picture's size: one of 720 is scaled by 0.5. The 1 keeps an
    // empty one from dividing by zero.
    plane->setScale(360 / std::max(1.f, plane->getContentSize().width));
    plane->setLocalZOrder(100000);
    plane->runAction(MoveTo::create(step.number("duration"), step.point("aimpoint")));
}

void BattlefieldSceneNew::showMissile(Step step) {
    if (step.text("res").empty()) return;
    const Vec2 from = step.point("position"), to = step.point("movePoint");
    const float seconds = step.number("moveTime");
    Sprite* missile = CCLoadSprite::createSprite(step.text("res") + ".png");
    missile->setPosition(from);
    missile->setScale(0.1f);
    // The bomb is a step of the missile's own sequence, so it goes off on arrival. Without "res"
    // there is neither.
    missile->runAction(
        Sequence::create(MoveTo::create(seconds, to), CallAction::create([=, this] { showBomb(to); }), RemoveSelf::create()));
    m_planeLayer->addChild(missile);
    for (int i = 1; i <= 3; ++i) {
        SelfParticle* trail = ParticleController::createParticle(numbered("daodan01_%d", i), from + Vec2(50, -120));
        if (!trail) continue;
        addParticleToBatch(this, trail, 1);
        trail->runAction(Sequence::create(MoveTo::create(seconds, to + Vec2(200, 200)), RemoveSelf::create()));
    }
}

void BattlefieldSceneNew::showBomb(Vec2 place) {
    addClip(m_effectLayer, place, 1.4f, numberedFrames("fristbattle_bomb_%d.png", 5), 0.12f, 1);
    for (int i = 1; i <= 3; ++i)
        if (SelfParticle* debris = ParticleController::createParticle(numbered("shiti_%d", i), place, 0, nullptr, true)) {
            debris->setScale(2);
            addParticleToBatch(this, debris, 1);
        }
}

void BattlefieldSceneNew::showChenTuAnimation(Step step) {
    Sprite* dust = CCLoadSprite::createSprite(step.text("res") + ".png");
    dust->setVisible(false);
    // Jumps back unseen and starts again: with moveTime 3 and appearDelayTime 2 it shows for 3
    // seconds of every 5. The least time of 0.1 keeps a round from having no length.
    dust->runAction(RepeatForever::create(Sequence::create(Place::create(step.point("position")),
                                                           Show::create(),
                                                           MoveTo::create(std::max(0.1f, step.number("moveTime")), step.point("movePoint")),
                                                           Hide::create(),
                                                           DelayTime::create(step.number("appearDelayTime")))));
    m_planeLayer->addChild(dust);
}

void BattlefieldSceneNew::bombHit(Node* zombie) {
    const Vec2 place = zombie->getPosition();
    addClip(m_effectLayer, place + Vec2(100, 100), 0.5f, numberedFrames("baozhatexiao_%d.png", 16), 0.1f, 1)->setAnchorPoint({0, 0});
    zombie->runAction(Sequence::create(FadeOut::create(0.2f), RemoveSelf::create()));
    playBattleSound(numbered("tank_fire%d", randomInt(1, 3)));
    screenShake();
    // The rectangle begins at the impact and reaches right and up only: from (1000, 500) to (1300,
    // 750).
    for (GuideUnit* victim : m_zombies)
        if (Rect(place, {300, 250}).containsPoint(victim->getSprPosition())) victim->zombieDead();
}
