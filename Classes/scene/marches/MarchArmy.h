#pragma once
// The figures of marches that are crowds. The map moves them; their origin is the head of the march.
#include "Soldier.h"
#include "records/marches/MarchInfo.h"

class MarchCrowd : public Node {
public:
    static MarchCrowd* create(const MarchInfo& march);             // null: this march is none
    virtual void leave(Vec2 /*start*/) {}                          // a view point: who is still behind it doesn't show yet
    virtual void attack(const MarchInfo& march, Vec2 target) = 0;  // the target's middle, from the origin; once
    virtual float fightSeconds() const = 0;
    bool isHit(Vec2 viewPoint) const;

protected:
    explicit MarchCrowd(const MarchInfo& march) : m_back(180 - march.heading) {}
    float m_back;  // degrees, to where it comes from
};

// A leader with his flag, and behind him a block of soldiers for each class.
class MarchArmy : public MarchCrowd {
public:
    explicit MarchArmy(const MarchInfo& march);
    void leave(Vec2 start) override;
    void attack(const MarchInfo& march, Vec2 target) override;
    float fightSeconds() const override { return 10; }
    void onExit() override;

    static int fallenOf(int figures, int dead, int total);

private:
    struct Phalanx {
        int kind, rows, columns, spacing;
        std::vector<Soldier*> soldiers;
        int fallen = 0;
    };
    void wearSkin(int state);
    void addLeader(const MarchInfo& march);
    void addPhalanx(int kind, int total);
    void showThoseOut(Vec2 start);
    void spreadInField(Phalanx& block);
    void spreadAroundCity(Phalanx& block);
    void openFire(Soldier* soldier, int kind, bool atCity);
    void launch(Vec2 from);
    void addMuzzleFire(Soldier* soldier);
    void fireBack();
    void takeLosses();

    std::string m_uuid, m_skin;
    std::vector<Phalanx> m_blocks;
    std::vector<Node*> m_inside;  // those who haven't come out yet
    Node* m_leader = nullptr;
    float m_length = 5;
    Vec2 m_target, m_front;
    int m_targetIndex = 0;  // 0: it walks
    int m_shooters = 0, m_launchers = 0, m_lossChecks = 0;
};

// A horde, as the record of its sender lays it out. Most of it falls in two waves.
class MarchZombie : public MarchCrowd {
public:
    explicit MarchZombie(const MarchInfo& march);
    void attack(const MarchInfo& march, Vec2 target) override;
    float fightSeconds() const override;

private:
    std::string m_record;
    std::map<size_t, Soldier*> m_zombies;  // by their place in the record
};
