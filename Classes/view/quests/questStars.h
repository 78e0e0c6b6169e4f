#pragma once
// Five stars, which a layout holds with the tags 0 to 4.
#include "Ext/CCLoadSprite.h"
#include "engine/scene/child.h"
#include "engine/scene/sprite.h"

constexpr int kStars = 5;

inline void showStars(Node* holder, int lit) {
    for (int i = 0; i < kStars; ++i)
        if (auto* star = childOf<Sprite>(holder, i)) {
            star->stopAllActions();
            star->setOpacity(255);
            star->setSpriteFrame(CCLoadSprite::loadResource(i < lit ? "icon_xingxing01.png" : "icon_xingxing02.png"));
        }
}
