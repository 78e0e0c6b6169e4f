#pragma once
// Clouds for maps that are explored.
#include "engine/fx/tmx.h"
#include "engine/scene/scene.h"
#include "records/world/TiledFourCell.h"

// A fog of war that opens around points, with soft edges. What is open is kept on the device under its key. It is shown at half its
// map's size, and points are given in that size.
class BlackCloud : public Layer {
public:
    static BlackCloud* create(const std::string& key, int openWidth, int openHeight) {
        return createNode<BlackCloud>(key, openWidth, openHeight);
    }
    using Layer::init;
    bool init(const std::string& key, int openWidth, int openHeight);

    void openFog(Vec2 point, int radius);
    Vec2 getMapTiledPos(Vec2 point) const;
    uint32_t tileAt(Vec2 cell) const { return m_clouds->getTileGIDAt(cell); }

    // --- for features to come; nobody uses these yet
    bool checkFog(int x, int y) const;  // true: open there
    int getFogOpenPercent(int total) const;

private:
    std::vector<Vec2> openCells() const;
    void setFogAroundPt(Vec2 cell);
    Size cellSize() const { return m_map->getTileSize() * 0.5f; }

    std::string m_key;
    Size m_openSize;
    TMXTiledMap* m_map = nullptr;
    TMXLayer* m_clouds = nullptr;
    std::map<std::pair<int, int>, TiledFourCell> m_cells;
};

// Its children drift at rates of their own as its grandparent, the map, is moved.
class CloudLayer : public Node {
public:
    static CloudLayer* create() { return createNode<CloudLayer>(); }
    void addCloud(Node* cloud, Vec2 ratio, Vec2 offset);
    void visit(Renderer& renderer, const Affine& parent, bool parentMoved) override;

private:
    struct Cloud {
        CCSafeObject<Node> node;
        Vec2 ratio, offset;
    };
    std::vector<Cloud> m_clouds;
};
