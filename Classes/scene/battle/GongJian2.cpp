/*
 * Sends a projectile sprite on its way and leaves it to itself: `create` starts four actions side
 * by side, for scale, turn, opacity and path, each timed as a share of one flight time, so nothing
 * has to tick it. The path action ends by removing the sprite, so the pointer may not be used
 * after the flight.
 */
#include "GongJian2.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCMathUtils.h"
#include "engine/scene/actions.h"

GongJian2* GongJian2::create(Node* batchNode, Vec2 start, Vec2 end, int, const std::string& picture) {
    auto* arrow = createNode<GongJian2>();
    arrow->setSpriteFrame(CCLoadSprite::loadResource(picture));
    arrow->setPosition(start);
    arrow->setOpacity(0);
    arrow->setScale(0.48f);
    batchNode->addChild(arrow);

    // 400 points a second along the longer axis, and 0.2 seconds at least: 300 by 200 points takes
    // 0.75.
    const float flight = std::max(0.2f, std::max(std::abs(int(start.x - end.x)), std::abs(int(start.y - end.y))) / 400.f);
    const float angle = CCMathUtils::getAngle(start, end), steepness = std::abs(angle);
    const bool goesUp = end.y > start.y, goesDownLeft = start.x > end.x && start.y > end.y;
    float lastTurn;
    if (goesUp) {
        lastTurn = steepness < 15 ? 0 : 90 - angle;
    } else if (steepness > 85 && steepness < 105) {
        arrow->setFlippedY(true);
        lastTurn = goesDownLeft ? 90 - (angle + 180) : -(angle + 90);
    } else {
        arrow->setRotation(goesDownLeft ? -150 : 70);
        lastTurn = goesDownLeft ? -120 : 160;
    }
    const float rise = flight * (goesUp ? 0.25f : 0.15f), fade = flight / 18;
    arrow->runAction(Sequence::create(ScaleTo::create(rise, 0.6f), ScaleTo::create(flight - rise, 0.6f, 0.3f)));
    arrow->runAction(RotateTo::create(0.8f * flight, lastTurn));
    // 1 + 16 + 1 eighteenths of the flight: it has faded just as it lands.
    arrow->runAction(Sequence::create(FadeIn::create(fade), DelayTime::create(16 * fade), FadeOut::create(fade)));
    arrow->runAction(Sequence::create(JumpTo::create(flight, end, 25, 1), RemoveSelf::create()));
    return arrow;
}
