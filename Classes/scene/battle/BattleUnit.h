/*
 * Splits a replayed army into two layers: BattleUnit keeps forces, damage and rounds, and
 * BattleSoldier keeps place, picture and targets. Orders go from the unit to its soldier, which
 * reports nothing back; the unit asks it for status and place when needed.
 */
#pragma once
// What stands on the field of a replay: for each kind of troops and each general a unit, which is shown as one soldier.
#include "BattleSoldier2.h"
#include "records/battle/BattleObjectManager.h"

class BattleScene;

constexpr int kShootingArm = 3, kSiegeArm = 4, kTowerArm = 100;  // "arm" of a record

class BattleSoldier : public Node {
public:
    static BattleSoldier* create(Node* batchNode, int arm, int side, int labelNumber, Vec2 position);
    static std::string getDirection(Vec2 from, Vec2 to);  // never due east or west
    static float getNeedTime(Vec2 from, Vec2 to);

    Vec2 getSoldierPosition() const { return m_position; }  // where it stands, or walks to
    Vec2 getCurrentPosition() const { return m_container->getPosition(); }
    ActionStatus getStatus() const { return m_status; }
    // True from the order to die on, before the figure falls, so enemies stop choosing it early.
    bool checkSoldierDie() const { return m_status == ACTION_DIE; }

    void playAnimation(ActionStatus status, float delay = 0, int loops = 0);
    void movePoint(Vec2 point, float seconds, bool upwards);
    void playSoldierDie(float delay);
    void updateSoldierOrder();
    void addOneEnemy(BattleSoldier* enemy);

private:
    void delayPlayAnimation(int loops);
    void playAttack();
    void clearEnemy();
    void faceEnemy();
    BattleSoldier* firstEnemy() const;  // that lives

    // Carries the figure and its number, so both move as one. It hangs in the batch node, not
    // under this soldier.
    CCSafeObject<Node> m_container;
    CCSafeObject<Figure> m_figure;
    Vec2 m_position;
    int m_arm = 0;
    ActionStatus m_status = ACTION_STANDBY;
    // Weak, since a soldier may be gone before clearEnemy() drops its entry.
    std::vector<WeakObject<BattleSoldier>> m_enemies;
    Timer m_enemyCheck{this};
};

class BattleUnit : public Node {
public:
    static BattleUnit* create(BattleScene& scene, BattleUnitId id, const BattleHero& entry, Vec2 base);
    const BattleUnitId& getId() const { return m_id; }
    int getForces() const { return m_entry.currForces; }
    bool isStanding() const { return getForces() > 0 && m_arm != kTowerArm; }
    BattleSoldier* getSoldier() const { return m_soldier; }
    void playAnimation(ActionStatus status, int loops);

private:
    friend class BattleScene;
    explicit BattleUnit(BattleScene& scene) : m_scene(scene) {}
    void handleBattleResult(const BattleResult& step);
    void updateSequenceIndex();
    void moveToEnemy(const BattleResult& step);
    void attack(const BattleResult& step);
    void gongBingAttack();
    void suffer(const BattleResult& step, int damage, bool isLasting);
    void lose(int soldiers);
    void showLabel(const std::string& text, float startY, float rise);

    // Held by reference, so the scene must outlive its units.
    BattleScene& m_scene;
    BattleUnitId m_id;
    // A copy of its own: currForces changes during the replay, while initForces stays the measure
    // for death.
    BattleHero m_entry;
    // m_round counts the round notices received, and steps are compared with it.
    int m_arm = 0, m_round = 0, m_lastHitRound = 0;
    double m_damage = 0;
    // Set by attack() even while the soldier is still walking, so the two can differ.
    ActionStatus m_status = ACTION_STANDBY;
    CCSafeObject<BattleSoldier> m_soldier;
    std::set<BattleUnit*> m_enemies;     // all units go together
    std::vector<SequenceResult> m_hits;  // that are still to be shown
    Observers m_observers{this};
    Timer m_volleys{this};
};
