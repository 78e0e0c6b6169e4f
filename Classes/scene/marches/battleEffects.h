#pragma once
// What flies and burns in a fight on the world map, and where soldiers stand around a city. The group "attack_effect" holds the figures.
#include "Ext/GUI/OnScreen.h"
#include "engine/scene/sprite.h"

inline Vec2 turnedBy(Vec2 point, float degrees) {
    const float angle = degrees * float(M_PI) / 180, cos = std::cos(angle), sin = std::sin(angle);
    return {point.x * cos - point.y * sin, point.x * sin + point.y * cos};
}
inline float degreesOf(Vec2 way) { return std::fmod(std::atan2(way.y, way.x) * 180 / float(M_PI) + 360, 360); }

std::vector<std::string> piecesOf(const std::string& text, char separator);  // empty ones too, but none of an empty text

// It flies once, raises dust on a tile, and is gone.
struct Arrow {
    enum Kind { kBolt, kBullet };
    static constexpr const char* kName = "arrow";
    static float flightTime(Vec2 way, Kind kind);
    static void shoot(Node* parent, Kind kind, Vec2 from, Vec2 to, int impactIndex);
    static void clearAll(Node* parent);
};

// A blaze in the middle of a city, and flames around it that light up one after another.
class AttackCityEffect : public Node {
public:
    static AttackCityEffect* create() { return createNode<AttackCityEffect>(); }  // null: its record is incomplete
    bool init() override;
    void play();

private:
    void lightNext();
    std::vector<Node*> m_flames;
    size_t m_next = 0, m_burning = 0;
    Timer m_timer{this};
};

// Around the city's middle, for soldiers of that class who come in the direction `angle`. There may be fewer than soldiers.
std::vector<Vec2> getAttackPoints(int soldierClass, int angle);
