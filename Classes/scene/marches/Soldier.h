#pragma once
// One soldier or zombie of a march on the world map. His direction is the one that his back points to, in degrees.
#include "engine/scene/sprite.h"

struct SoldierLook {
    std::string name;  // his frames are NAME_DIRECTION_ACTION_NUMBER.png
    int moveFrames = 0, attackFrames = 0, dieFrames = 0;
    int attackPause = 0;  // frames, after each blow
};

struct SoldierFacing {
    const char* text;  // the east is the west in a mirror
    bool mirrored;
};
SoldierFacing soldierFacing(float direction);

class Soldier : public Sprite {
public:
    enum State { kWalking, kAttacking, kDead };
    static Soldier* create(const SoldierLook& look, float direction);

    State state() const { return m_state; }
    float direction() const { return m_direction; }
    void setDirection(float direction);
    // Along the path in that time; then he turns to `direction` and attacks.
    void spreadTo(const std::vector<Vec2>& path, float seconds, float direction);
    void attack();
    void fall(float delay = 0);
    std::function<void()> onAttack;

private:
    void animate();
    void stand(Vec2 place);
    SoldierLook m_look;
    State m_state = kWalking;
    float m_direction = 0;
};
