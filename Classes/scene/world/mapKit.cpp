#include "mapKit.h"
#include "Ext/GUI/BAMovieClip.h"

Vec2 middleOfObject(const WorldCityInfo& tile) {
    const Vec2 main = WorldMap::shown()->getViewPointByTilePoint(WorldController::getPointByIndex(tile.objectIndex()), tile.serverId);
    return main + Vec2(0, worldGrid::sideOf(tile.type) == 2 ? kHalfTile.y : 0);
}

Sprite* standingSprite(const std::string& frame) {
    Sprite* sprite = CCLoadSprite::createSprite(frame);
    const Size size = sprite->getContentSize();
    sprite->setAnchorPoint({0.5f, size.width / 4 / size.height});
    return sprite;
}

Sprite* sideSprite(const std::string& frame, char side) {
    Sprite* sprite = CCLoadSprite::createSprite(frame);
    sprite->setScaleX(side == 'l' || side == 'b' ? -1 : 1);
    sprite->setScaleY(side == 'r' || side == 'b' ? -1 : 1);
    return sprite;
}

CCLabelVQ* mapLabel(const std::string& text, float size, Color3B color) {
    CCLabelVQ* label = CCLabelVQ::create(text, size);
    label->setAnchorPoint({0.5f, 0.5f});
    label->setColor(color);
    return label;
}

// Not from the pool: they leave with their tile, and may be anywhere in their life then.
Node* particleSet(const std::string& prefix, int count, int first) {
    Node* set = Node::create();
    for (int number = first; number <= std::max(count, first); ++number)
        if (Node* particle = ParticleController::createParticle(count ? prefix + std::to_string(number) : prefix)) set->addChild(particle);
    return set;
}

ActionInterval* playFrames(const std::string& pattern, int first, int last, float seconds) {
    std::vector<SpriteFrame*> frames;
    for (int number = first; number <= last; ++number) frames.push_back(CCLoadSprite::loadResource(numbered(pattern, number)));
    return Animate::create(Animation::createWithSpriteFrames(frames, seconds / float(frames.size())));
}
