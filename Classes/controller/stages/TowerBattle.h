#pragma once
// A battle of the last line: turrets beside a road, and the zombies on it. It knows no node, no clock and no chance but its own dice, so
// equal orders at equal times end alike. It moves in steps; who draws it reads its units, and takes what has happened since.
#include "records/stages/StageConfig.h"
#include <set>

enum TurretKind { kShooter = 1, kGuardPost, kSlower, kHelper };  // as the configuration numbers them

// A hero as a turret, with his attributes.
struct TurretCard {
    std::string hero;
    int kind = kShooter;
    double attack = 0, defence = 0, health = 0;
    double speed = 0;                     // blows in ten seconds
    double crit = 0, dodge = 0, hit = 0;  // per cent
    double harder = 100;                  // what a critical blow does, per cent
    double range = 150;
    std::array<double, 2> skills{};  // of his kind, per cent; 0: he hasn't learned it. Every fifth blow brings them for a while.
};

struct ZombieKind {
    const char* figure;
    double health, speed, defence, attack;
};
const ZombieKind& zombieKind(int kind);

// What the player himself can do, for Charge.
struct TowerSkill {
    enum Area { kPoint = 2, kAllTurrets = 4, kAllZombies = 5 } area = kPoint;  // all but the last two are aimed
    enum Effect { kSlow, kSoldiers, kHurry } effect = kSlow;
    int id = 0, cost = 0;
    double cools = 0, lasts = 0;  // seconds
    double reach = 110;           // around the point
    bool isAimed() const { return area != kAllTurrets && area != kAllZombies; }
};
using TowerSkills = std::array<TowerSkill, 3>;

class TowerBattle {
public:
    static constexpr double kStep = 0.025;  // seconds
    static constexpr int kMostTurrets = 6, kFullHealth = 10, kFirstCharge = 250, kTopLevel = 3;
    static constexpr int kPrices[] = {100, 150, 250};  // of the levels

    TowerBattle(const StageConfig& stage, TowerMap map, unsigned seed = 1, double extraCharge = 0,
                double coolsFaster = 0,  // per cent
                const TowerSkills& skills = {});

    // The city's defence: no Charge, and as many turrets as there are buildings for them. It goes on in the first wave of which somebody
    // hasn't `gone`, by the zombies' numbers. The city's health is the server's to count, as the player may repair it meanwhile.
    void defendCity(const std::set<int>& gone);
    void stand(int place, const TurretCard& card);
    void leave(int place);

    void step();
    bool build(int place, const TurretCard& card);  // false: taken, too many, or not enough Charge
    bool upgrade(int place);
    bool movePost(int place, Vec2 at);  // its soldiers go to the road there; false: too far, or it has none
    // They begin the battle cooling down. `soldiers`: whom those who are called have learned from.
    bool cast(int skill, Vec2 at, const TurretCard& soldiers);
    double coolingLeft(int skill) const { return std::max(0., m_readyAt[skill] - time()); }
    const TowerSkills& skills() const { return m_skills; }
    double coolsIn(int skill) const { return m_skills[skill].cools / (1 + m_coolsFaster / 100); }
    void playByItself(const std::vector<TurretCard>& cards);  // builds or upgrades one, if it can

    double time() const { return m_steps * kStep; }
    int charge() const { return int(m_charge + 1e-6); }  // many small gains
    int health() const { return std::max(0, m_health); }
    int wave() const { return m_wave; }  // how many have begun
    int waves() const { return int(m_stage.waves.size()); }
    bool isWon() const { return m_isWon; }
    bool isLost() const { return m_health <= 0; }
    bool isOver() const { return isWon() || isLost(); }
    int stars() const { return isWon() ? starsFor(m_health) : 0; }
    const TowerMap& map() const { return m_map; }

    struct Zombie {
        int id = 0, kind = 1, road = 0;
        double health = 0, full = 0, walked = 0;
        double slowUntil = 0, slowBy = 0, nextBlow = 0;
        bool isHeld = false;
        Vec2 at, heading;
    };
    struct Soldier {  // of a guard post
        double health = 0, backAt = 0, nextBlow = 0;
        int holds = 0;  // a zombie's id
        Vec2 at, post;
    };
    struct Turret {
        TurretCard card;
        int level = 0;  // 0: there is none
        double nextBlow = 0, skilledUntil = 0;
        int blows = 0;
        std::vector<Soldier> soldiers;
        double strength() const { return 1 + 0.5 * (level - 1); }
        double fullHealth() const { return card.health * strength(); }
    };
    const std::vector<Zombie>& zombies() const { return m_zombies; }  // those that stand
    const std::vector<Turret>& turrets() const { return m_turrets; }  // by place
    int turretCount() const;

    struct Field {
        Vec2 at;
        double until, reach;
    };
    bool isSlowed(const Zombie& zombie) const { return slownessOf(zombie) > 0; }
    const std::vector<Field>& fields() const { return m_fields; }
    const Turret& called() const { return m_called; }  // no turret, but its soldiers were called by a skill

    struct Event {
        enum Kind { kShot, kFell, kArrived, kWave, kSkilled } kind;
        int place = 0, zombie = 0;
        Vec2 at;
        int by = -1;  // who felled it: the place of a turret; -1: nobody's soldiers
    };
    std::vector<Event> takeEvents() { return std::exchange(m_events, {}); }

private:
    struct Newcomer {
        double time;
        int kind, road, id;
    };
    double slownessOf(const Zombie& zombie) const;  // 0.4: it walks at 0.6 of its speed
    double roll();                                  // 0 to 1
    double blow(double attack, double defence, double hit, double dodge, double crit, double harder);
    Vec2 pointOf(int road, double walked) const;
    Vec2 nearestRoad(Vec2 place) const;
    double covered(Vec2 place, double range) const;  // length of road
    Zombie* find(int id);
    Zombie* targetOf(Vec2 place, double range);
    void hurt(Zombie& zombie, double damage);
    void countBlow(Turret& turret);
    double skilled(const Turret& turret, TurretKind kind, int number) const;  // what that skill adds now: 0.1 is a tenth
    void beginWaves();
    void act(int place);
    void actWithSoldiers(Turret& turret, Vec2 from);
    void release(Turret& turret);  // its soldiers go, and whom they hold walks on
    void walk();
    double helpFor(Vec2 place) const;  // how much harder turrets there hit

    StageConfig m_stage;
    TowerMap m_map;
    std::vector<double> m_lengths;  // of the roads
    TowerSkills m_skills;
    unsigned m_seed;
    long m_steps = 0;
    double m_charge, m_coolsFaster;
    int m_health = kFullHealth, m_wave = 0, m_lastId = 0;
    int m_acting = -1;  // the turret whose turn it is
    std::set<int> m_gone;
    bool m_isWon = false, m_isInCity = false;
    std::vector<Newcomer> m_newcomers;
    std::vector<Zombie> m_zombies;
    std::vector<Turret> m_turrets;
    std::vector<Event> m_events;
    std::array<double, std::tuple_size_v<TowerSkills>> m_readyAt{};
    std::vector<Field> m_fields;
    Turret m_called;
    double m_calledUntil = 0, m_hurryUntil = 0, m_allSlowUntil = 0;
};
