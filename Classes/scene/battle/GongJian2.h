#pragma once
// An arrow or a stone that flies in an arc, and is gone when it lands.
#include "engine/scene/sprite.h"

class GongJian2 : public Sprite {
public:
    static GongJian2* create(Node* batchNode, Vec2 start, Vec2 end, int side, const std::string& picture);  // added to `batchNode`
};
