#include "SpriteSheetAni.h"
#include "Ext/CCLoadSprite.h"

SpriteSheetAni* SpriteSheetAni::create(const std::string& prefix, int loop, bool endRemove, int type, float delayPerUnit, int totalFrame) {
    auto* sprite = createNode<SpriteSheetAni>();
    sprite->m_type = type;
    sprite->m_endRemove = endRemove;
    sprite->m_animation = Animation::create();
    for (int i = 0; i <= totalFrame; ++i) {
        SpriteFrame* frame = CCLoadSprite::getSF(fmt::format("{}{}.png", prefix, i));
        if (!frame) break;
        sprite->m_animation->addSpriteFrame(frame);
    }
    sprite->m_animation->setDelayPerUnit(delayPerUnit * 0.3f);  // a frame is shown for 0.3 units
    sprite->m_animation->setLoops(unsigned(std::max(loop, 0)));
    return sprite;
}

void SpriteSheetAni::play(float delay) {
    runAction(Sequence::create(DelayTime::create(delay), Animate::create(m_animation), CallAction::create(this, &SpriteSheetAni::onAnimationEnd)));
}

void SpriteSheetAni::onAnimationEnd() {
    CCSafeObject<SpriteSheetAni> self(this);
    if (m_endRemove) removeFromParent();
    if (m_callback) m_callback();
}

void SpriteSheetAni::onExit() {
    stopAllActions();
    Sprite::onExit();
}
