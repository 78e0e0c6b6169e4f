#include "Soldier.h"
#include "scene/battle/AttackEffectManager.h"
#include "scene/world/mapKit.h"

constexpr float kSoldierFrame = 0.1f;

Soldier* Soldier::create(const std::string& stem, Vec2 way, const std::string& skin) {
    Soldier* soldier = createNode<Soldier>();
    soldier->setName(stem);
    soldier->face(directionOf(way));
    soldier->setStem(skin + "_" + stem);
    if (skin.empty() || soldier->frames("move", 1).empty()) soldier->setStem(stem);
    soldier->playOutOfStep("move");
    return soldier;
}

void Soldier::playOutOfStep(const char* action) {
    Frames round = frames(action);
    if (round.empty()) return;
    std::ranges::rotate(round, round.begin() + randomInt(0, int(round.size()) - 1));
    setSpriteFrame(round[0]);
    play(round, kSoldierFrame);
}

void Soldier::spreadTo(std::vector<Vec2> path, float seconds, Vec2 enemy) {
    float length = 0;
    for (Vec2 from = getPosition(); Vec2 point : path) length += std::exchange(from, point).distance(point);
    if (length < 1) return attack(enemy);
    setLocalZOrder(1000 - int(path.back().y));
    walk(std::move(path), length / seconds, [this] { playOutOfStep("move"); }, [this, enemy] { attack(enemy); });
}

void Soldier::attack(Vec2 enemy) {
    m_state = kAttacking;
    face(directionOf(enemy - getPosition()));
    playOutOfStep("attack");
    AttackEffectManager::shared()->addAttackEffect(this, getName(), getFacing(), isFlippedX());
    if (onAttack) onAttack();
}

void Soldier::fall(float delay) {
    runAfter(this, delay, [this] {
        m_state = kDead;
        stopAllActions();
        AttackEffectManager::shared()->removeAttackEffect(this);
        play(frames("die"), kSoldierFrame, 1, [this] { runAction(Sequence::create(FadeOut::create(2.2f), Hide::create())); });
    });
}
