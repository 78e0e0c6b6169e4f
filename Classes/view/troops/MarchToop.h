#pragma once
// The troop that walks on the spot above a march's soldiers: a block of figures for each kind that was chosen, behind the hero.
#include "engine/scene/node.h"
#include <set>

class MarchToop : public Node {
public:
    // `arms` as "arm_1". The front stands at the node's position, the rest to its left.
    static MarchToop* create(const std::string& heroId, const std::set<int>& arms);
    float length() const { return m_cursor; }

private:
    struct Block;
    void addHero(const std::string& heroId);
    void addBlock(const Block& block);
    float m_cursor = 5;
};
