#pragma once
// Soldiers in the city: squares on the parade ground, columns that march there from their camps, and the tutorial's reinforcements.
#include "DozizedoScene.h"
#include "scene/battle/Figure.h"

// Leaves a camp in ranks of nine, and is gone when the last one has arrived.
class MainCityArmy : public Node {
public:
    static MainCityArmy* create(DozizedoScene& city, int buildId);  // null: no such building
    void update(float) override;
    void onExit() override;

private:
    std::vector<CCSafeObject<Figure>> m_soldiers;  // they hang among the buildings
};

class CityTroops : public CityPart {
public:
    explicit CityTroops(DozizedoScene& city);
    void onBuildingsUp() override { refreshSoldiers(); }
    void refreshSoldiers();

    // How the free soldiers of kinds 1 to 4 share the parade ground.
    struct Square {
        int kind, place, soldiers;
    };
    static std::vector<Square> squaresOf(const std::array<int, 4>& free);

    void showBackupTroopCartoon();
    void troopsEnterCity();

private:
    bool playIntro(Touch* touch);
    void showBackUpTroops();
    void moveColumn(Vec2 target, float speed, std::function<void()> then);

    CCSafeObject<Node> m_parade, m_column;
    std::vector<CCSafeObject<Figure>> m_backup;
    Timer m_cartoon{this};
};
