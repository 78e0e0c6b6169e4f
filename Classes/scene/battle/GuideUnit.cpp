/*
 * Turns a scripted plan into a figure that stands, walks, fights and dies. A script's text becomes
 * a path and a timeline of cues; `create` shifts the path onto the map and builds the sprite, and
 * each tick from the owner looks up the cue that is due. `startState` is the way into a state: it
 * stops what the sprite does, has its frames found through `poses` and, for a move, starts the
 * walk. The sprite hangs in the caller's layer, apart from the unit's own node, and after a
 * zombie's death it goes while the unit stays.
 */
#include "GuideUnit.h"
#include "AttackEffectManager.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCMathUtils.h"
#include "Ext/GUI/TipBubbles.h"
#include "Ext/notices.h"
#include "ScriptedBattles.h"
#include "engine/base/convert.h"
#include "engine/base/random.h"
#include "engine/scene/action_manager.h"
#include "records/data.h"

Vec2 battleOffset() { return {data().guidePointX, data().guidePointY}; }

// NaN needs its own case: `clamp` would let it through, and turning it into an int is undefined.
int wholeOf(double number) { return std::isnan(number) ? 0 : int(std::clamp(number, -1e9, 1e9)); }

// --- the plan

static int tickOfTime(double seconds) { return wholeOf(seconds * 10 + 1e-4); }

// A point with fewer than two parts is skipped, so the path may come back empty; `create` then
// puts one point in.
std::vector<Vec2> UnitPlan::readPath(std::string_view text) {
    std::vector<Vec2> path;
    for (std::string_view point : splitText(text, "|"))
        if (const auto xy = splitText(point, ","); xy.size() >= 2) path.push_back({float(toInt(xy[0])), float(toInt(xy[1]))});
    return path;
}

// Of two entries in one tick the first wins, as `insert` leaves a taken key alone: in
// "0.2,4,8|0.25,2,5" both fall on tick 2, and the second is dropped.
UnitTimeline UnitPlan::readTimeline(std::string_view text) {
    UnitTimeline timeline;
    for (std::string_view entry : splitText(text, "|"))
        if (const auto f = splitText(entry, ","); f.size() >= 3) timeline.insert({tickOfTime(toDouble(f[0])), {toInt(f[1]), toInt(f[2])}});
    return timeline;
}

// With a last cue at tick 2, 0.1 seconds would mean tick 1, so the new cue goes to 3. Without this
// floor a death could come before the move, or replace it.
void UnitPlan::addAfterStart(float seconds, UnitCue cue) {
    timeline[std::max(tickOfTime(std::min(seconds, 1e6f)), timeline.empty() ? 0 : timeline.rbegin()->first + 1)] = cue;
}

// --- what each state shows. {0} is the resource, {1} the facing, {2} the frame's number: without that, one frame is held.

// clang-format off
constexpr struct Pose {
    // These two are the key of a row. A pair without a row has no pose, and `startState` goes no
    // further with it.
    int set, status;
    const char* frames;
    bool loops = false;
    int count = 0;               // 0: the cue's
    const char* last = nullptr;
} poses[] = {
    {kSoldierSet, kUnitStandby, "{0}_{1}_standby_{2}.png", true},
    {kSoldierSet, kUnitAttack,  "{0}_{1}_attack_{2}.png",  true},
    {kSoldierSet, kUnitDie,     "{0}_{1}_die_{2}.png"},
    {kSoldierSet, kUnitHurt,    "{0}_{1}_hurt_0.png",      false, 0, "{0}_{1}_attack_0.png"},
    {kSoldierSet, kUnitMove,    "{0}_{1}_move_{2}.png",    true},
    {kSoldierSet, kUnitVanish,  "disappear.png",           false, 1},
    {kSoldierSet, kUnitBurst,   "daodan_baozha_{2}.png",   false, 7},
    {kSoldierSet, kUnitLaunch,  "{0}_{1}_move_{2}.png"},
    {kZombieSet,  kUnitStandby, "{0}_{1}_standby_{2}.png", true},
    {kZombieSet,  kUnitAttack,  "{0}_{1}_attack_{2}.png",  true},
    {kZombieSet,  kUnitDie,     "sangshi_hurt_{2}.png",    false, 5},
    {kZombieSet,  kUnitHurt,    "{0}_{1}_standby_1.png"},
    {kZombieSet,  kUnitMove,    "{0}_{1}_move_{2}.png",    true},
    {kZombieSet,  kUnitClimb,   "{0}_climb_{2}.png"},
    {kEffectSet,  kUnitStandby, "{0}_att0.png",            false, 1},
    {kEffectSet,  kUnitAttack,  "{0}_att{2}.png",          true},
    {kEffectSet,  kUnitDie,     "die_{2}.png"},
    {kEffectSet,  kUnitHurt,    "{0}_att1.png",            false, 0, "{0}_att0.png"},
    {kEffectSet,  kUnitMove,    "{0}_{1}_go{2}.png",       true},
};
// clang-format on

static const Pose* poseOf(int set, int status) {
    const Pose* pose = std::ranges::find_if(poses, [&](const Pose& row) { return row.set == set && row.status == status; });
    return pose == std::end(poses) ? nullptr : pose;
}

// How long one frame lasts. Walking is kept out of the random factor, and zombies never go below
// 0.1: at the usual speed of 90 the walk's formula gives 0 to 0.02, so the floor decides.
float GuideUnit::frameSeconds(int set, int status) const {
    const std::string& resource = m_plan.resource;
    const float factor = status == kUnitMove ? 1 : data().randomScale;
    const bool hurries = status == kUnitMove && m_plan.type == kZombieSet && m_plan.description == "cargosangshi";
    if (set == kZombieSet) {
        if (status == kUnitAttack || status == kUnitClimb) return std::max(0.1f, 0.14f * factor);
        return std::max(
            0.1f, status == kUnitMove && !hurries ? 0.09f - m_plan.walkingSpeed() / 1000.f + randomInt(0, 2) / 100.f : 0.07f * factor);
    }
    if (set == kEffectSet) {
        if (resource == "effect_dajiqiang" || resource == "effect_xiaojiqiang") return 0.083f;
        return (status == kUnitAttack || status == kUnitMove ? 0.14f : 0.07f) * factor;
    }
    if (hurries || (resource == "daodan" && status >= kUnitBurst)) return 0.07f;
    // Asks the plan's type and not `set`, since a unit of another type can be put into a soldier's
    // state; that one keeps the 0.1 below.
    if (m_plan.type == kSoldierSet && status == kUnitAttack) return 0.07f * factor;
    if (m_plan.type == kSoldierSet && status == kUnitDie) return 0.2f * factor;
    return 0.1f * factor;
}

// The pair must have a row, as the result of `poseOf` is used unchecked; `startState` has tested
// it, and all three sets have a row for moving. A pattern without {2} names the same frame for
// each index: a soldier hurt with a count of 5 holds that frame five times, then ends on the
// attack's first.
void GuideUnit::showFrames(int set, int status, int count) {
    const Pose& pose = *poseOf(set, status);
    const std::string facing = m_plan.resource == "helicopter" ? "NW" : m_sprite->getFacing();
    const auto named = [&](const char* pattern) {
        return [&, pattern](int index) { return fmt::format(fmt::runtime(pattern), m_look, facing, index); };
    };
    Frames frames = framesWhile(pose.count ? pose.count : count, named(pose.frames));
    // Only a loop may begin anywhere; a death or a climb has to start at its first frame. An empty
    // list must not get here, as the range of the draw would end at -1.
    if (set == kZombieSet && pose.loops && !frames.empty())  // nor do they keep step
        std::ranges::rotate(frames, frames.begin() + randomInt(0, int(frames.size()) - 1));
    if (pose.last)
        for (SpriteFrame* frame : framesWhile(1, named(pose.last))) frames.push_back(frame);
    m_sprite->play(frames, frameSeconds(set, status), pose.loops ? Figure::kForever : 1);
}

// --- the unit

// Crowds of one kind shouldn't look like a parade.
static std::string anyLookOf(const std::string& resource) {
    // Drawn once for each unit, so it looks the same when its plan repeats. `m_plan.resource`
    // stays as written, and the rules that ask for a resource go by that.
    constexpr const char* crowd[] = {"tongman", "gunman", "banman"};
    return resource == "tongman" ? crowd[randomInt(0, 2)] : resource;
}

GuideUnit* GuideUnit::create(Node* spriteParent, UnitPlan plan) {
    auto* unit = createNode<GuideUnit>();
    // `initSpr` reads the first point, so there has to be one. The offset is added here, once, and
    // not in `initSpr`, which runs again for each repeat.
    if (plan.path.empty()) plan.path.emplace_back();
    for (Vec2& point : plan.path) point = point + battleOffset();
    unit->m_plan = std::move(plan);
    unit->m_look = anyLookOf(unit->m_plan.resource);
    unit->m_spriteParent = spriteParent;
    unit->initSpr();
    return unit;
}

void GuideUnit::initSpr() {
    constexpr Vec2 kHeartOfCity{961, 2153};
    if (m_sprite) m_sprite->removeFromParent();
    const std::string& resource = m_plan.resource;
    const Vec2 start = m_plan.path[0];
    m_sprite = Figure::create(m_look);
    m_sprite->setPosition(start);
    m_sprite->setScale(m_plan.scale > 0 ? m_plan.scale : 1);
    // A zOrder of 100 becomes 2100, or 1100 with "texiao-" in the description, which puts such
    // units beneath the others. The sum is a double, so a huge zOrder is clamped instead of
    // overflowing.
    m_spriteParent->addChild(m_sprite,
                             wholeOf(double(m_plan.zOrder) + (m_plan.description.find("texiao-") == std::string::npos ? 2000 : 1000)));

    // Zombies and effects look towards the heart of the city, soldiers away from it; a "zidan"
    // looks along its first leg.
    if (m_plan.type != kSoldierSet) changeDirect(directionOf(kHeartOfCity - start));
    else if (resource == "HummerCar" || resource == "daodan") changeDirect("SE");
    else changeDirect(directionOf(resource == "zidan" && m_plan.path.size() > 1 ? m_plan.path[1] - start : start - kHeartOfCity));
    if (m_plan.type == kZombieSet && m_plan.pngMode != 2) showFrames(kZombieSet, kUnitMove, 1);
    else m_sprite->play(framesWhile(1, [this](int) { return m_plan.pngMode == 2 ? "disappear2.png" : "disappear.png"; }), 0);
}

void GuideUnit::changeDirect(const std::string& direction) {
    if (!m_sprite) return;
    m_sprite->face(direction);
    // `face` mirrors the sprite for the east; effects are shown as they are drawn, so that is
    // undone.
    if (m_plan.type == kEffectSet) m_sprite->setFlippedX(false);
}

// Plays the cue of this tick, then sees whether the plan starts over. Until a first cue has fired,
// the unit is put on standby at each tick. A dead one no longer ticks, so it doesn't repeat
// either.
void GuideUnit::onEnterFrame() {
    if (m_dead) return;
    const int set = m_plan.type == kSoldierSet || m_plan.type == kZombieSet ? m_plan.type : kEffectSet;
    if (const auto cue = m_plan.timeline.find(m_tick); cue != m_plan.timeline.end()) {
        ++m_fired;
        startState(set, cue->second.status, cue->second.count);
    } else if (m_fired == 0) {
        startState(set, kUnitStandby, 1);
    }
    // With a period of 5 and a count of 3, tick 50 starts the plan over twice, and the third run
    // goes on. The new tick 0 is played at once by the call below; `m_tick > 0` keeps that call
    // from starting over again when the period is 0.
    if (!m_dead && m_tick > 0 && m_tick >= tickOfTime(m_plan.repeatPeriod) && m_repeatsDone + 1 < m_plan.repeatCount) {
        ++m_repeatsDone;
        m_tick = m_fired = 0;
        initSpr();
        return onEnterFrame();
    }
    ++m_tick;
}

// `set` may differ from the plan's type: `zombieDead` gives soldiers a zombie's death. A tip
// returns before anything is stopped, so the unit goes on with what it was doing.
void GuideUnit::startState(int set, int status, int count, bool noWalk) {
    const std::string& resource = m_plan.resource;
    if (!isAlive() || (set == kSoldierSet && resource == "helicopter")) return;
    if (status == kUnitTip) return showTip(count);
    if (set == kEffectSet && status == kUnitVanish) setVisible(false);
    if (!poseOf(set, status)) return;

    // Ends the walk as well as the frames: a unit that is hurt on its way stays where it is.
    m_sprite->stopAllActions();
    if (set != kZombieSet && status == kUnitAttack && m_plan.pngMode == 1)
        showFlash(resource, m_sprite->getFacing(), m_sprite->isFlippedX());
    else removeFlash();
    if (set == kZombieSet) m_sprite->setScale(1);
    if (set == kSoldierSet && resource == "zidan" && m_plan.path.size() > 1)
        m_sprite->setRotation(-CCMathUtils::getAngle(m_plan.path[0], m_plan.path[1]) - 45);
    // Relative to where it is, so each further cue of this kind shifts it again. The test relies
    // on burst and launch being the last of `UnitStatus`.
    if (set == kSoldierSet && status >= kUnitBurst) m_sprite->setPosition(m_sprite->getPosition() + Vec2(250, -30));
    if (set == kEffectSet && status == kUnitAttack && (resource == "miss2" || resource == "miss3")) screenShake();
    showFrames(set, status, count);

    if (status == kUnitMove && !noWalk) walkPath(set, count);
    if (status != kUnitDie) return;
    if (const int cry = randomInt(1, 8); m_plan.description == "cargosangshi" && cry <= 2)
        playBattleSound(fmt::format("jiangshi_dead{}", cry));
    if (set == kSoldierSet) playBattleSound(fmt::format("soldier_dead_{}", randomInt(1, 3)));
    // Comes last, since from then on the unit counts as dead.
    if (set == kZombieSet) fallApart();
}

void GuideUnit::walkPath(int set, int count) {
    // `walk` has already turned the figure, but `face` keeps the old frame, so the frames are
    // looked up again for the new facing. `changeDirect` with its own direction only takes back an
    // effect's mirroring.
    const auto onLeg = [=, this] {
        changeDirect(m_sprite->getDirection());
        showFrames(set, kUnitMove, count);
    };
    m_sprite->walk(m_plan.path, float(m_plan.walkingSpeed()), onLeg, [this] { startState(kSoldierSet, kUnitStandby, 1); });
}

// Its splash lies a while.
void GuideUnit::fallApart() {
    // Set first: `startState` refuses from here on, so no later cue can stop the actions whose end
    // removes the sprite.
    m_dead = true;
    m_sprite->setScale(1.8f);
    // The member is emptied before the sprite leaves its parent, so `getSprite` and `isAlive`
    // never meet one that is gone.
    const auto drop = [this] { std::exchange(m_sprite, nullptr)->removeFromParent(); };
    m_sprite->runAction(Sequence::create(DelayTime::create(1.5f + random01()), FadeOut::create(1), CallAction::create(drop)));
}

void GuideUnit::showTip(int textKey) {
    constexpr int kTipTag = 9999;
    // One tip at a time. It hangs on the unit and not on the sprite, so scale and mirroring don't
    // touch it, and it stays in place when the sprite walks on.
    removeChildByTag(kTipTag);
    AllianceIntroTip* tip = AllianceIntroTip::createAutoAdjust(kTipAbove, lang(std::to_string(textKey)), 300);
    if (!tip) return;
    tip->setPosition(getSprPosition() + Vec2(0, 50));
    addChild(tip, 0, kTipTag);
    tip->runAction(Sequence::create(DelayTime::create(3), RemoveSelf::create()));
    postNotification(notice::windowOpened);
}

// The 9 has no effect, as the row of this death fixes 5 frames. The cry comes on top of the one
// `startState` may play.
void GuideUnit::zombieDead() {
    if ((m_plan.type != kSoldierSet && m_plan.type != kZombieSet) || !isAlive()) return;
    startState(kZombieSet, kUnitDie, 9);
    if (const int cry = randomInt(1, 16); cry <= 2) playBattleSound(fmt::format("jiangshi_dead{}", cry));
}

void GuideUnit::newSoldierAttack() {
    if (m_plan.type == kZombieSet) startState(kZombieSet, kUnitAttack, 9);
}

// Goes through the soldiers' set, whose standby has the same pattern but starts at its first
// frame, not at a random one.
void GuideUnit::newSoldierStand() {
    if (m_plan.type == kZombieSet) startState(kSoldierSet, kUnitStandby, 9);
}

// Holds the sprite's actions only. The timeline goes on as long as the owner ticks the unit.
void GuideUnit::setPaused(bool paused) {
    if (!m_sprite) return;
    if (paused) ActionManager::getInstance().pauseTarget(m_sprite);
    else ActionManager::getInstance().resumeTarget(m_sprite);
}

void GuideUnit::showFlash(const std::string& effect, const std::string& direction, bool mirror) {
    // Asks the look, not the resource: a "tongman" that drew "banman" shows no flash.
    if (isAlive() && m_look != "banman") AttackEffectManager::shared()->addAttackEffect(m_sprite, effect, direction, mirror);
}

void GuideUnit::removeFlash() { AttackEffectManager::shared()->removeAttackEffect(m_sprite); }

// --- the zombie that bursts

guideZombieExplode* guideZombieExplode::create() {
    auto* zombie = createNode<guideZombieExplode>();
    zombie->setStem("zhanche_0");
    zombie->setScale(0.8f);
    zombie->march("SW");
    return zombie;
}

// Put it in its place before this call: both the curve and the first step are measured from where
// it stands. `run` reads the seconds left, so they are set before it.
void guideZombieExplode::charge(const BezierConfig& curve, float seconds, std::function<void()> burst) {
    m_burst = std::move(burst);
    m_previous = getPosition();
    m_end = curve.endPosition;
    m_secondsLeft = seconds;
    face("SW");
    run(curve);
}

// Stopping drops the old curve together with the call at its end, so the burst comes once, from
// the newest curve. The march was stopped too and has to start again. `m_burst` is emptied before
// it is called, which ends the turning.
void guideZombieExplode::run(const BezierConfig& curve) {
    stopAllActions();
    march(getDirection());
    runAction(Sequence::create(BezierTo::create(m_secondsLeft, curve), CallAction::create([this] { std::exchange(m_burst, nullptr)(); })));
}

// The 0.1 is one tick, so the time left is right only if this is called ten times a second. After
// 5 ticks of a charge of 2 seconds, a turn gets a new path of 1.5. In the last tick it keeps its
// path.
void guideZombieExplode::changeZombieDirection() {
    if (!m_burst) return;
    m_secondsLeft -= 0.1f;
    const Vec2 step = getPosition() - std::exchange(m_previous, getPosition());
    if (step == Vec2() || directionOf(step) == getDirection() || m_secondsLeft < 0.1f) return;
    face(directionOf(step));
    // All the points lie on the line to `m_end`, so the rest of the way is straight.
    const Vec2 middle = (getPosition() + m_end) / 2;
    run({middle, middle, m_end});
}
