/*
 * Replays recorded battle steps on the field. A BattleUnit listens for two notices: a step
 * concerns it if it is the actor or the target, and a new round takes due losses off its forces
 * and may end it. The unit does the counting and leaves walking, fighting and dying to its
 * BattleSoldier, which moves a container, chooses the figure's frames and keeps a short list of
 * enemies. Damage counts as soon as a step arrives, but death waits for the round in which the
 * last lasting hit is over.
 */
#include "BattleUnit.h"
#include "BattleScene.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCMathUtils.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/battle/notices.h"
#include "records/data.h"

static int armOfRecord(int id) { return toInt(CCCommonUtils::getPropById(std::to_string(id), "arm")); }

// --- the soldier

BattleSoldier* BattleSoldier::create(Node* batchNode, int arm, int side, int labelNumber, Vec2 position) {
    auto* soldier = createNode<BattleSoldier>();
    soldier->m_arm = arm;
    soldier->m_position = position;
    soldier->m_figure = Figure::create("a030_1", side == 1 ? "S" : "N");
    soldier->m_figure->setScale(arm == kTowerArm ? 1.5f : 1.19f);
    soldier->m_container = Node::create();
    soldier->m_container->addChild(soldier->m_figure);
    addReplayLabel(soldier->m_container, std::to_string(labelNumber), {5, 15}, kReplayRed, 20);
    soldier->m_container->setPosition(position);
    // A lower y gives a higher order, 2000 - 300 = 1700 against 2000 - 500 = 1500, so soldiers
    // further down cover those behind them.
    batchNode->addChild(soldier->m_container, 2000 - int(position.y));
    // A dying soldier tells nobody who aims at it, so the fallen are looked for at intervals.
    soldier->m_enemyCheck.every(0.6f, [soldier] { soldier->clearEnemy(); });
    return soldier;
}

std::string BattleSoldier::getDirection(Vec2 from, Vec2 to) {
    // Adding 360 first turns -90 into 270. The result stays below 360, the last limit in the
    // table, so the search finds an entry.
    const int angle = (int(CCMathUtils::getAngle(from, to)) + 360) % 360;
    constexpr std::pair<int, const char*> below[] = {
        {68, "NE"},
        {113, "N"},
        {180, "NW"},
        {248, "SW"},
        {293, "S"},
        {360, "SE"},
    };
    return std::ranges::find_if(below, [angle](auto& each) { return angle < each.first; })->second;
}

// The longer axis sets the time, at 95 units a second: from (0, 0) to (60, 190) it is 190 / 95 = 2
// seconds.
float BattleSoldier::getNeedTime(Vec2 from, Vec2 to) {
    return std::max(std::abs(std::trunc(to.x - from.x)), std::abs(std::trunc(to.y - from.y))) / 95;
}

// The status changes at once, even if the frames start after `delay`. Death is not checked here,
// so callers have to do it.
void BattleSoldier::playAnimation(ActionStatus status, float delay, int loops) {
    m_status = status;
    if (status == ACTION_STANDBY) m_container->stopAllActions();
    // 0 leaves the choice to the arm: an attack of the shooting or tower arm plays once per order,
    // anything else repeats.
    if (loops == 0) loops = status == ACTION_ATTACK && (m_arm == kShootingArm || m_arm == kTowerArm) ? 1 : Figure::kForever;
    // The wait hangs on the figure, so the next delayPlayAnimation() or a death cancels it. It
    // carries only the loops and plays whatever the status is when it fires.
    if (delay > 0) m_figure->runAction(callAfter(delay, [this, loops] { delayPlayAnimation(loops); }));
    else delayPlayAnimation(loops);
}

void BattleSoldier::delayPlayAnimation(int loops) {
    m_figure->stopAllActions();
    if (m_status == ACTION_ATTACK) {
        faceEnemy();
        // The walk runs on the container, so stopping the figure's actions above has not ended it.
        m_container->stopAllActions();
    }
    const auto fadeAway = [this] {
        m_container->runAction(
            Sequence::create(DelayTime::create(0.2f), FadeOut::create(float(CCMathUtils::getRandomInt(2, 7))), Hide::create()));
    };
    playStatus(*m_figure, m_status, loops, checkSoldierDie() ? std::function<void()>(fadeAway) : nullptr);
}

void BattleSoldier::movePoint(Vec2 point, float seconds, bool upwards) {
    if (checkSoldierDie()) return;
    // `upwards` wins over the point: going up from y 300 to a point at 300 or below aims at 302,
    // so the soldier faces the way it was sent.
    if (upwards ? point.y <= m_position.y : point.y >= m_position.y) point.y = m_position.y + (upwards ? 2 : -2);
    m_figure->face(getDirection(m_position, point));
    seconds = std::max(seconds, getNeedTime(m_position, point));
    // From here on getSoldierPosition() gives the destination, while the container is still on its
    // way. The direction and the time above need the old place.
    m_position = point;
    playAnimation(ACTION_MOVE);
    // An earlier walk has to end first, or two moves would pull at the container.
    m_container->stopAllActions();
    m_container->runAction(Sequence::create(MoveTo::create(seconds, point), CallAction::create([this] { playAttack(); })));
    m_container->setLocalZOrder(2000 - int(point.y));
}

// An enemy added during the walk is what makes its end an attack and not a halt.
void BattleSoldier::playAttack() { playAnimation(firstEnemy() ? ACTION_ATTACK : ACTION_STANDBY); }

void BattleSoldier::playSoldierDie(float delay) {
    if (checkSoldierDie()) return;
    m_enemies.clear();
    // Both stops must come before playAnimation(), whose delay is itself an action on the figure
    // and would be swept away with the rest.
    m_container->stopAllActions();
    m_figure->stopAllActions();
    playAnimation(ACTION_DIE, delay, 1);
}

BattleSoldier* BattleSoldier::firstEnemy() const {
    for (auto& enemy : m_enemies)
        if (enemy && !enemy->checkSoldierDie()) return enemy.get();
    return nullptr;
}

void BattleSoldier::faceEnemy() {
    if (const BattleSoldier* enemy = firstEnemy()) m_figure->face(getDirection(m_position, enemy->m_position));
}

void BattleSoldier::addOneEnemy(BattleSoldier* enemy) {
    constexpr size_t kMostEnemies = 3;
    if (m_enemies.size() < kMostEnemies && !std::ranges::count(m_enemies, enemy, &WeakObject<BattleSoldier>::get))
        m_enemies.push_back(enemy);
}

void BattleSoldier::clearEnemy() {
    if (m_status != ACTION_ATTACK) return;
    // The attack restarts only if somebody was dropped and somebody is left; otherwise a running
    // one would begin anew every 0.6 seconds.
    if (std::erase_if(m_enemies, [](auto& enemy) { return !enemy || enemy->checkSoldierDie(); }) && !m_enemies.empty()) playAttack();
}

void BattleSoldier::updateSoldierOrder() {
    if (checkSoldierDie()) return;
    if (m_status == ACTION_ATTACK) faceEnemy();
    // Sorts by where the container is now, since movePoint() has already set the order for the
    // destination.
    m_container->setLocalZOrder(2000 - int(m_container->getPositionY()));
}

// --- a loss, as a number that jumps up

class SoldierHpAni : public Node {
public:
    static void show(Node* parent, long long change, Vec2 position, float delay) {
        auto* number = createNode<SoldierHpAni>();
        Node* label = addReplayLabel(number, fmt::format("{}{}", change > 0 ? "+" : "", change), position, kReplayRed);
        // The rise and the fade run side by side. The label is invisible at delay + 0.9, and the
        // node goes at delay + 1.3.
        label->runAction(Sequence::create(DelayTime::create(delay + 0.2f), MoveBy::create(0.2f, {0, 100})));
        label->runAction(
            Sequence::create(DelayTime::create(delay + 0.2f), FadeTo::create(0.3f, 200), DelayTime::create(0.1f), FadeOut::create(0.3f)));
        number->runAction(Sequence::create(DelayTime::create(delay + 1.3f), RemoveSelf::create()));
        parent->addChild(number);
    }
};

// --- the unit

BattleUnit* BattleUnit::create(BattleScene& scene, BattleUnitId id, const BattleHero& entry, Vec2 base) {
    BattleUnit* unit = autoreleased(new BattleUnit(scene));
    unit->m_id = id;
    unit->m_entry = entry;
    unit->m_arm = armOfRecord(entry.arm);
    unit->m_soldier = BattleSoldier::create(scene.getSoldierNode(), unit->m_arm, id.side, id.index, base + Vec2(0, id.side ? -20 : 20));
    unit->addChild(unit->m_soldier);
    if (unit->m_arm == kShootingArm) unit->m_volleys.every(id.side ? 2.3f : 2, [unit] { unit->gongBingAttack(); });
    unit->m_observers.on(notice::battleRoundResult, [unit](BattleResult* step) { unit->handleBattleResult(*step); });
    unit->m_observers.on(notice::battleRound, [unit] { unit->updateSequenceIndex(); });
    return unit;
}

void BattleUnit::playAnimation(ActionStatus status, int loops) {
    m_status = status;
    if (!m_soldier->checkSoldierDie()) m_soldier->playAnimation(status, 0, loops);
}

// For the target of a "gj", step.value counts towards its death at once, while hurtList waits in
// m_hits and lowers the forces round by round. The hits of an "sk" and of the remaining kinds
// lower the forces immediately.
void BattleUnit::handleBattleResult(const BattleResult& step) {
    const bool acts = step.actor == m_id, isHit = step.target == m_id;
    if (step.action == "mv") {
        if (acts) moveToEnemy(step);
    } else if (step.action == "gj") {
        if (acts) attack(step);
        if (!isHit) return;
        suffer(step, step.value, true);
        m_hits.insert(m_hits.end(), step.hurtList.begin(), step.hurtList.end());
    } else if (step.action == "sk" && acts) {
        showLabel(" sk skillId:" + step.objectId, 0, 100);
        playAnimation(ACTION_ATTACK, 1);
    } else if (step.action == "sk") {
        for (const SkillHurtResult& hit : step.skillhHurtEffs)
            if (hit.target == m_id) {
                suffer(step, hit.value, true);
                lose(hit.value);
            }
    } else if (isHit) {
        showLabel(step.action == "jn" ? "skillId:" + step.objectId : fmt::format("xj:{}  value:{}", step.objectId, step.value), 0, 100);
        suffer(step, step.value, false);
        lose(step.value);
    }
}

// They meet half way, each kind a little further to the right.
void BattleUnit::moveToEnemy(const BattleResult& step) {
    BattleSoldier* enemy = m_scene.getUnitByIndex(step.target.side, step.target.index)->m_soldier;
    const Vec2 own = m_soldier->getSoldierPosition(), theirs = enemy->getSoldierPosition();
    // With index 2, (100, 200) and (300, 600) have their middle at (200, 400), which becomes (300,
    // 400).
    m_soldier->movePoint(
        (own + theirs) / 2 + Vec2(m_id.index * 50.f, 0), step.count * kRoundSeconds * data().battleSpeed, own.y <= theirs.y);
    m_soldier->addOneEnemy(enemy);
}

void BattleUnit::attack(const BattleResult& step) {
    BattleUnit* enemy = m_scene.getUnitByIndex(step.target.side, step.target.index);
    m_status = ACTION_ATTACK;
    m_enemies.insert(enemy);
    m_soldier->addOneEnemy(enemy->m_soldier);
    enemy->m_soldier->addOneEnemy(m_soldier);
    // The shooting arm waits for its volley timer, and the others begin when their walk ends; only
    // these two are set off here.
    if (m_arm != kSiegeArm && m_arm != kTowerArm) return;
    playAnimation(ACTION_ATTACK, 1);
    showLabel(fmt::format("jianTa:{}", step.value), -40, 50);
}

void BattleUnit::gongBingAttack() {
    if (m_status != ACTION_ATTACK || std::ranges::none_of(m_enemies, [](BattleUnit* enemy) { return enemy->getForces() > 0; })) return;
    // The unit's status may say attack while its soldier still walks, so the soldier's own status
    // is asked before a volley.
    if (getForces() < 1) m_volleys.stop();
    else if (m_soldier->getStatus() == ACTION_ATTACK) m_soldier->playAnimation(ACTION_ATTACK, CCMathUtils::getRandom(0, 0.5f));
}

void BattleUnit::suffer(const BattleResult& step, int damage, bool isLasting) {
    m_damage += damage;
    // A lasting step of round 3 with a count of 2 puts off the death to round 5 at least. A later,
    // shorter step cannot bring it forward.
    if (isLasting) m_lastHitRound = std::max(m_lastHitRound, step.round + step.count);
}

void BattleUnit::lose(int soldiers) {
    // Widened before subtracting, so it cannot overflow. Losing 50 of 30 leaves 0, though the
    // number shown is still -50.
    m_entry.currForces = int(std::clamp<long long>((long long)m_entry.currForces - soldiers, 0, INT_MAX));
    SoldierHpAni::show(m_scene.getBloodNode(),
                       -(long long)soldiers,
                       m_soldier->getCurrentPosition() + Vec2(CCMathUtils::getRandom(-40, 40), 0),
                       CCMathUtils::getRandom(0, 0.3f));
}

void BattleUnit::updateSequenceIndex() {
    ++m_round;
    for (const SequenceResult& hit : m_hits)
        if (hit.round <= m_round) lose(hit.value);
    // This must be the same test as in the loop above, or a hit would count twice or vanish
    // uncounted.
    std::erase_if(m_hits, [this](const SequenceResult& hit) { return hit.round <= m_round; });
    // m_damage is never lowered, so this passes again in later rounds; playSoldierDie() ignores
    // the repeats.
    if (m_round < m_lastHitRound || m_damage < m_entry.initForces) return;
    m_entry.currForces = 0;
    m_soldier->playSoldierDie(CCMathUtils::getRandom(0, 1.3f));
}

void BattleUnit::showLabel(const std::string& text, float startY, float rise) {
    Node* label = addReplayLabel(m_scene.getBloodNode(), text, m_soldier->getCurrentPosition() + Vec2(0, startY));
    label->runAction(Sequence::create(MoveBy::create(1, {0, rise}), DelayTime::create(1), FadeOut::create(1), RemoveSelf::create()));
}
