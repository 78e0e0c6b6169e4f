#pragma once
// What plays on the map for a moment: cities and buildings that come and go, bombs, loot, the cost of a march.
#include "engine/base/values.h"
#include "engine/scene/node.h"
#include "records/world/WorldCityInfo.h"

class WorldMapView;

class MapEffects {
public:
    explicit MapEffects(WorldMapView& view) : m_view(view) {}
    void clear();

    void doTeleport(bool arrives, int index, const std::string& ownerName);
    void doAddResTile(int index, int resourceType);
    // After `wait` seconds the picture drops onto the object's tiles or rises from them. Then the server is asked what is there.
    void moveObject(const WorldCityInfo& object, Node* picture, bool arrives, float wait);
    void playFreshResAni(int index);

    void addBombAction(int index);
    void trebuchetAttack(int index);

    void noteOwnFight(Vec2 point) { m_lastOwnFight = point; }
    void attackResourcesList(const Array& rewards);  // type, id and count of each
    static void onExperienceAni(int stamina);

    // --- for features to come; nobody uses these yet
    // `names`: a prefix with a `total`, or without one "prefix;a,b|prefix;c". They go with the tile, or with its AttackParticleTag.
    void addAttackParticle(const std::string& names, int total, int index, Vec2 point);

private:
    Node* stageAt(Vec2 point, float seconds);

    WorldMapView& m_view;
    std::optional<Vec2> m_lastOwnFight;
};
