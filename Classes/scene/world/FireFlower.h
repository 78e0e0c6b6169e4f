#pragma once
// Fireworks over a city: a few launchers, each of which sends up about a rocket a second.
#include "engine/scene/node.h"

class FireFlower : public Node {
public:
    static FireFlower* create() { return createNode<FireFlower>(); }
    bool init() override;
    void updateTimes(int seconds);  // they stop after about so long; until this is called, never
};
