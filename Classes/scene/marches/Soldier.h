#pragma once
// One soldier or zombie of a march on the world map: he walks on the spot, goes to his place, attacks, and may fall.
#include "scene/battle/Figure.h"

class Soldier : public Figure {
public:
    enum State { kWalking, kAttacking, kDead };
    static Soldier* create(const std::string& stem, Vec2 way, const std::string& skin = "");  // a skin may leave figures as they are

    State state() const { return m_state; }
    void spreadTo(std::vector<Vec2> path, float speed, Vec2 enemy, float aims = 0);  // then he aims, and attacks that point
    void fall(float delay);
    std::function<void()> onAttack;

private:
    void playOutOfStep(const char* action);
    void attack(Vec2 enemy);
    State m_state = kWalking;
};
