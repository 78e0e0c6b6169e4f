#pragma once
// Who moves in a battle, on the field of a stage or in the streets of the city: zombies, and the soldiers who hold them.
#include "controller/stages/TowerBattle.h"
#include "scene/battle/Figure.h"

class ZombieCrowd {
public:
    using Depth = int (*)(Vec2 place);
    void stand(Node* layer, Depth depth, float size = 1) {
        m_layer = layer;
        m_depth = depth;
        m_size = size;
    }
    void follow(const TowerBattle& battle);       // after its steps
    void leave(const TowerBattle::Event& event);  // one fell or arrived
    void clear();

private:
    void followSoldiers(const TowerBattle& battle);

    struct One {
        CCSafeObject<Figure> figure;
        CCSafeObject<Sprite> bar;
        std::string direction;
    };
    CCSafeObject<Node> m_layer;
    Depth m_depth = nullptr;
    float m_size = 1;
    std::map<int, One> m_zombies;                                    // by number
    std::map<std::pair<int, int>, CCSafeObject<Figure>> m_soldiers;  // by place and number
};
