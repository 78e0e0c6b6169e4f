#include "Soldier.h"
#include "battleEffects.h"
#include "scene/world/mapKit.h"

SoldierFacing soldierFacing(float direction) {
    constexpr SoldierFacing facings[] = {{"W", false}, {"SW", false}, {"S", false}, {"SW", true}, {"W", true}, {"NW", true}, {"N", false}, {"NW", false}};
    constexpr float limits[] = {22, 68, 112, 158, 202, 248, 292, 338};
    const float angle = std::fmod(std::fmod(direction, 360) + 360, 360);
    return facings[std::ranges::count_if(limits, [angle](float limit) { return angle > limit; }) % 8];
}

Soldier* Soldier::create(const SoldierLook& look, float direction) {
    Soldier* soldier = createNode<Soldier>();
    soldier->m_look = look;
    soldier->setName(look.name);
    soldier->setDirection(direction);
    return soldier;
}

void Soldier::setDirection(float direction) {
    m_direction = direction;
    if (m_state != kDead) animate();
}

void Soldier::animate() {
    constexpr int kFramesTag = 1;
    constexpr const char* actions[] = {"move", "attack", "die"};
    const int count = std::array{m_look.moveFrames, m_look.attackFrames, m_look.dieFrames}[m_state];
    const SoldierFacing facing = soldierFacing(m_direction);
    std::vector<SpriteFrame*> frames;
    for (int i = 0; i < count; ++i) frames.push_back(CCLoadSprite::loadResource(fmt::format("{}_{}_{}_{}.png", m_look.name, facing.text, actions[m_state], i)));
    if (m_state == kAttacking) frames.insert(frames.end(), m_look.attackPause, frames.back());
    if (m_state != kDead) std::ranges::rotate(frames, frames.begin() + randomInt(0, count - 1));  // out of step with the others

    stopActionByTag(kFramesTag);
    setSpriteFrame(frames[0]);
    setFlippedX(facing.mirrored);
    ActionInterval* once = Animate::create(Animation::createWithSpriteFrames(frames, 0.1f));
    Action* action = m_state == kDead ? Sequence::create(once, FadeOut::create(2.2f), Hide::create()) : forever(once);
    action->setTag(kFramesTag);
    runAction(action);
}

void Soldier::stand(Vec2 place) { setLocalZOrder(1000 - int(place.y)); }

void Soldier::spreadTo(const std::vector<Vec2>& path, float seconds, float direction) {
    float length = 0, walked = 0;
    Vec2 from = getPosition();
    for (Vec2 point : path) length += std::exchange(from, point).distance(point);
    from = getPosition();
    for (Vec2 to : path) {
        const float time = length > 0 ? seconds * from.distance(to) / length : 0;
        auto turn = [this, back = degreesOf(from - to), to] { setDirection(back), stand(to); };
        if (time > 0) runAction(Sequence::create(DelayTime::create(walked), CallAction::create(turn), MoveTo::create(time, to)));
        walked += time;
        from = to;
    }
    runAction(after(walked + 0.05f, [this, direction] { m_direction = direction, attack(); }));
}

void Soldier::attack() {
    if (m_state != kWalking) return;
    m_state = kAttacking;
    animate();
    if (onAttack) onAttack();
}

void Soldier::fall(float delay) {
    runAction(after(delay, [this] {
        if (m_state == kDead) return;
        m_state = kDead;
        stopAllActions();
        animate();
    }));
}
