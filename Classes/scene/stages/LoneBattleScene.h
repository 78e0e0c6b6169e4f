#pragma once
// A battle of the last line that belongs to no map: a district's, or the demonstration. It ends in the city.
#include "StageScene.h"

class LoneBattleScene : public StageScene {
public:
    static LoneBattleScene* create(int stage) { return createNode<LoneBattleScene>(stage); }  // null: there is no such stage
    static void fight(int stage);                                                             // at once, from any scene
    using Layer::init;
    bool init(int stage);
    void exitFight() override;
};
