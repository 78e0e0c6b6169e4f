#pragma once
// A soldier, zombie, vehicle or effect of a scripted battle. Its battle ticks it ten times a second; it plays the states of its timeline.
#include "Figure.h"
#include "engine/base/weak.h"
#include "engine/scene/actions.h"

Vec2 battleOffset();         // of paths and camera points, on the city's map
int wholeOf(double number);  // of a script: cut off, and within what an int holds

// What a number shows depends on the unit's set: see `poses`.
enum UnitStatus { kUnitStandby, kUnitAttack, kUnitDie, kUnitHurt, kUnitMove, kUnitTip, kUnitVanish, kUnitClimb, kUnitBurst, kUnitLaunch };
enum UnitSet { kSoldierSet = 1, kZombieSet, kEffectSet };

struct UnitCue {
    int status = 0;
    int count = 0;  // of frames at most; of a tip, its text
};
using UnitTimeline = std::map<int, UnitCue>;  // by tick

struct UnitPlan {
    int type = kSoldierSet;
    std::string resource;
    std::vector<Vec2> path;  // without the offset
    int speed = 0;           // 0: the usual one
    UnitTimeline timeline;
    std::string description;
    int zOrder = 100;
    float scale = 1;
    float repeatPeriod = 0;
    int repeatCount = 1;
    int pngMode = 1;  // 1: it shows attack effects

    static std::vector<Vec2> readPath(std::string_view text);  // "1200,1500|1400,1320"
    static UnitTimeline readTimeline(std::string_view text);   // "0.2,4,8|3.4,2,5": seconds, status, count
    int walkingSpeed() const { return speed > 0 ? speed : 90; }
    void addAfterStart(float seconds, UnitCue cue);  // at least a tick after all that it has
};

class GuideUnit : public Node {
public:
    static GuideUnit* create(Node* spriteParent, UnitPlan plan);
    void onEnterFrame();

    void startState(int set, int status, int count, bool noWalk = false);
    void changeDirect(const std::string& direction);
    void zombieDead();
    void newSoldierAttack();
    void newSoldierStand();
    void setPaused(bool paused);
    void showFlash(const std::string& effect, const std::string& direction, bool mirror);
    void removeFlash();

    const std::string& getResourceName() const { return m_plan.resource; }
    Figure* getSprite() const { return m_sprite; }  // null: it has died and faded
    Vec2 getSprPosition() const { return m_sprite ? m_sprite->getPosition() : Vec2(); }
    bool isAlive() const { return m_sprite && !m_dead; }

private:
    void initSpr();
    void showFrames(int set, int status, int count);
    float frameSeconds(int set, int status) const;
    void walkPath(int set, int count);
    void fallApart();
    void showTip(int textKey);

    UnitPlan m_plan;
    std::string m_look;  // whose frames it plays
    WeakObject<Node> m_spriteParent;
    CCSafeObject<Figure> m_sprite;
    int m_tick = 0, m_fired = 0, m_repeatsDone = 0;
    bool m_dead = false;
};

// A tamed zombie that charges along a curve, and bursts at its end.
class guideZombieExplode : public Figure {
public:
    static guideZombieExplode* create();
    void charge(const BezierConfig& curve, float seconds, std::function<void()> burst);
    void changeZombieDirection();  // each tick: where its way has turned, it looks that way and runs straight on

private:
    void run(const BezierConfig& curve);
    std::function<void()> m_burst;  // empty before the charge and after its end
    Vec2 m_previous, m_end;
    float m_secondsLeft = 0;
};
