#include "Soldier.h"
#include "scene/battle/AttackEffectManager.h"
#include "scene/world/mapKit.h"

constexpr float kSoldierFrame = 0.1f;
constexpr const char* kVehicle = "zhanche_0";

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
    if (getName() == kVehicle && m_state == kAttacking) round.insert(round.end(), 14, round.back());  // it reloads
    else std::ranges::rotate(round, round.begin() + randomInt(0, int(round.size()) - 1));
    setSpriteFrame(round[0]);
    play(round, kSoldierFrame);
}

void Soldier::spreadTo(std::vector<Vec2> path, float speed, Vec2 enemy, float aims) {
    setLocalZOrder(1000 - int(path.back().y));
    walk(
        std::move(path), speed, [this] { playOutOfStep("move"); }, [=, this] { runAction(callAfter(aims, [=, this] { attack(enemy); })); });
}

void Soldier::attack(Vec2 enemy) {
    m_state = kAttacking;
    face(directionOf(enemy - getPosition()));
    playOutOfStep("attack");
    AttackEffectManager::shared()->addAttackEffect(this, getName(), getFacing(), isFlippedX());
    if (onAttack) onAttack();
}

void Soldier::fall(float delay) {
    runAction(callAfter(delay, [this] {
        m_state = kDead;
        stopAllActions();
        removeAllChildren();
        AttackEffectManager::shared()->removeAttackEffect(this);
        play(frames("die"), kSoldierFrame, 1, [this] { runAction(Sequence::create(FadeOut::create(2.2f), Hide::create())); });
    }));
}
