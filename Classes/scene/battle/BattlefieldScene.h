/*
 * Declares the siege scene, which runs by itself once created: the notices it observes drive the
 * private acts, and restart() sets up the field anew. The acts share the army lists and the
 * explosion counter, so whatever rebuilds the armies must reset these too.
 */
#pragma once
// A siege before a gate, in three acts: `notice::battleBegins`, `notice::battleGoesOn` and `notice::battleEnds`. Its layout's markers say
// where things stand.
#include "BattleSoldier2.h"
#include "Ext/GUI/LayoutView.h"
#include "engine/scene/scene.h"

class BattleArmy;

class BattlefieldScene : public Layer, public LayoutView {
public:
    static BattlefieldScene* create() { return make<BattlefieldScene>(); }
    bool init() override;
    void restart();

private:
    BIND_ALL(m_field, m_atk_gen1, m_def_gen1, m_wallNode, m_desWallParNode);
    std::vector<Vec2> markers(std::string_view prefix) const;
    void initBattle();
    // The returned army belongs to `m_armies`; the pointer is only for giving orders.
    BattleArmy* addArmy(Vec2 place, int type, bool isScattered = false);
    void addParticles(const char* prefix, int first, int last, Vec2 place);
    void moveCamera(Vec2 point, float seconds, float scale);

    void goBack();
    void noticeToGen();
    void startAttack();
    void moveToTheGate();
    void playBoombParticle();
    void playWallDestroy();
    void playWallFire();
    void removeSelf();

    CCSafeObject<Node> m_field, m_atk_gen1, m_def_gen1, m_wallNode, m_desWallParNode;
    // Removing the children of `m_armies` leaves the pointers below dangling until initBattle()
    // sets them anew.
    CCSafeObject<Node> m_armies, m_soldierLayer, m_jianNode, m_particleLayer;
    std::vector<BattleArmy*> m_attackers, m_defenders;  // children of `m_armies`
    BattleArmy *m_attackingGeneral = nullptr, *m_defendingGeneral = nullptr;
    // Index of the next explosion marker, kept between timer ticks.
    size_t m_explosion = 0;
    Observers m_observers{this};
    Timer m_explosions{this};
};
