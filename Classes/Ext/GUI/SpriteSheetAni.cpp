/*
 * Builds an animation from numbered frames and runs it on the sprite itself. create stores the
 * settings before createAnimation reads them. play then queues a delay, the animation and
 * onAnimationEnd.
 */
#include "SpriteSheetAni.h"
#include "Ext/CCLoadSprite.h"

SpriteSheetAni* SpriteSheetAni::create(const std::string& prefix, int loop, bool endRemove, int type, float delayPerUnit, int totalFrame) {
    auto* sprite = createNode<SpriteSheetAni>();
    sprite->m_aniName = prefix;
    sprite->m_loop = loop;
    sprite->m_endRemove = endRemove;
    sprite->m_type = type;
    sprite->m_delayPerUnit = delayPerUnit;
    sprite->m_totalFrame = totalFrame;
    sprite->createAnimation();
    return sprite;
}

void SpriteSheetAni::createAnimation() {
    m_animation = Animation::create();
    // The limit is included: a total of 3 asks for frames 0 to 3, four in all.
    for (int i = 0; i <= m_totalFrame; ++i) {
        SpriteFrame* frame = CCLoadSprite::getSF(fmt::format("{}{}.png", m_aniName, i));
        if (!frame) break;
        m_animation->addSpriteFrame(frame);
    }
    // A frame is shown for 0.3 units.
    m_animation->setDelayPerUnit(m_delayPerUnit * 0.3f);
    // A negative count becomes 0 here, as it would turn into a huge number when made unsigned.
    m_animation->setLoops(unsigned(std::max(m_loop, 0)));
}

void SpriteSheetAni::play(float delay) {
    runAction(Sequence::create(
        DelayTime::create(delay), Animate::create(m_animation), CallAction::create(this, &SpriteSheetAni::onAnimationEnd)));
}

void SpriteSheetAni::onAnimationEnd() {
    // Removal may drop the last outside reference, and m_callback is still read after it.
    CCSafeObject<SpriteSheetAni> self(this);
    if (m_endRemove) removeFromParent();
    if (m_callback) m_callback();
}

void SpriteSheetAni::onExit() {
    stopAllActions();
    Sprite::onExit();
}
