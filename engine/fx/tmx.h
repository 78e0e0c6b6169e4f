#pragma once
// Tile maps in the TMX format: what a file says, and a plain node that shows it. Large maps show only a window of theirs; their layers
// share the tiles read here.
#include "engine/scene/node.h"
#include <map>
#include <span>
#include <string_view>

class TMXMapInfo : public Ref {
public:
    static TMXMapInfo* load(const std::string& file);  // autoreleased; null and one log line when missing or damaged
    static TMXMapInfo* parse(std::string_view text, const std::string& file);

    // A tile's number, with how it is turned in the highest bits.
    static constexpr uint32_t kFlippedX = 0x80000000, kFlippedY = 0x40000000, kFlippedDiagonally = 0x20000000, kFlags = 0xe0000000;
    enum Orientation { orthogonal, hexagonal, isometric, staggered };
    using Properties = std::map<std::string, std::string>;

    struct Tileset {
        std::string name, image;  // as the file says, beside the map's
        uint32_t firstGid = 1;
        Size tileSize;
        int spacing = 0, margin = 0;
        Rect rectForGid(uint32_t gid, Size texture) const;  // pixels from the upper left corner
    };
    struct Layer {
        std::string name;
        int width = 0, height = 0;
        std::span<const uint32_t> tiles;     // row by row from the top; empty when the file has none
        std::shared_ptr<const void> keeper;  // of the tiles
        Vec2 offset;                         // in tiles
        uint8_t opacity = 255;
        bool visible = true;
        Properties properties;
    };
    struct Object {
        std::string name, type;
        Rect place;  // points from the map's lower left corner
        uint32_t gid = 0;
        Properties properties;
    };
    struct ObjectGroup {
        std::string name;
        Vec2 offset;
        std::vector<Object> objects;
        Properties properties;
    };

    std::string file;
    int width = 0, height = 0;
    Size tileSize;
    Orientation orientation = orthogonal;
    std::vector<Tileset> tilesets;
    std::vector<Layer> layers;
    std::vector<ObjectGroup> objectGroups;
    Properties properties;
    std::map<uint32_t, Properties> tileProperties;

    // The lower left corner of a tile, which may lie outside the layer.
    static Vec2 positionOf(Orientation orientation, Size tile, int width, int height, int x, int y);
    static Affine turn(uint32_t flags, Size size);        // within the tile's place
    const Tileset* tilesetFor(const Layer& layer) const;  // by the layer's highest number; null for an empty one
};

class TMXLayer : public Node {
public:
    uint32_t getTileGIDAt(Vec2 tile) const;  // without flags; 0 outside
    void setTileGID(uint32_t gid, Vec2 tile, uint32_t flags = 0);
    Vec2 getPositionAt(Vec2 tile) const;
    void draw(Renderer& renderer, const Affine& transform) override;

private:
    friend class TMXTiledMap;
    CCSafeObject<TMXMapInfo> m_map;
    const TMXMapInfo::Layer* m_layer = nullptr;
    const TMXMapInfo::Tileset* m_tileset = nullptr;
    CCSafeObject<Texture> m_texture;
    std::vector<uint32_t> m_tiles;
};

class TMXTiledMap : public Node {
public:
    static TMXTiledMap* create(const std::string& file);  // null when it can't be read
    TMXLayer* getLayer(const std::string& name) const;
    Size getMapSize() const { return {float(m_map->width), float(m_map->height)}; }
    Size getTileSize() const { return m_map->tileSize; }

private:
    CCSafeObject<TMXMapInfo> m_map;
};
