#pragma once
// Lays out a kingdom's land at random, in memory. The game's own map comes from data/maps/make-maps.
#include <cstdint>
#include <random>
#include <set>
#include <vector>

// --- for features to come; nobody uses these yet

class WorldMapGenerater {
public:
    explicit WorldMapGenerater(unsigned seed) : m_dice(seed) {}
    void generateMap();

    void initMap();
    void addRelicToMap(int x, int y, int width, int height);
    void addTileFourLand(int kind, const std::set<int>& chosen);           // 0 to 2, or 3 for the centre's
    void addTileFourCells(int x, int y, int size, std::set<int>& chosen);  // grows a patch that touches no other
    void addMoutains();
    void addLandDecoration();

    std::vector<uint8_t> terrain, decoration;  // by tile index

private:
    int roll(int sides) { return int(m_dice() % unsigned(sides)); }
    template <class F> void scatter(int least, int more, F atPoint);
    bool mayJoin(int index, const std::set<int>& chosen) const;
    void addMountain(int x, int y);

    std::mt19937 m_dice;
};
