#pragma once
// The nodes that one tile has put on the map's layers, by kind, so that a kind or the whole tile can be taken off at once.
#include "engine/scene/node.h"

class WorldGroundItem {
public:
    WorldGroundItem() = default;
    WorldGroundItem(const WorldGroundItem&) = delete;
    ~WorldGroundItem() { removeFromWorldMap(); }

    void addToWorldMap(int kind, Node* node, Node* parent, Vec2 position, int z = 0) {
        node->setPosition(position);
        parent->addChild(node, z);
        m_nodes.emplace_back(kind, node);
    }
    std::vector<Node*> getNodeByType(int kind) const {
        std::vector<Node*> found;
        for (auto& [own, node] : m_nodes)
            if (own == kind) found.push_back(node);
        return found;
    }
    void removeFromWorldMapByType(int kind) {
        for (Node* node : getNodeByType(kind)) node->removeFromParent();
        std::erase_if(m_nodes, [kind](auto& entry) { return entry.first == kind; });
    }
    void removeFromWorldMap() {
        for (auto& [kind, node] : std::exchange(m_nodes, {})) node->removeFromParent();
    }

private:
    std::vector<std::pair<int, CCSafeObject<Node>>> m_nodes;
};
