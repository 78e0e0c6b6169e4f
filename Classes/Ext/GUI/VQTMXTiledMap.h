#pragma once
// The world's ground: a tile map far too large to show whole. Each layer shows the tiles around the camera, and beyond its edges begins
// again, so the ground has no end. Tiles are frames of the sheets, by number.
#include "engine/base/values.h"
#include "engine/fx/tmx.h"
#include "engine/gfx/sprite_frame.h"

class VQTMXLayer : public Node {
public:
    static VQTMXLayer* create(TMXMapInfo* map, const TMXMapInfo::Layer& layer, int wrapSize);  // -1: the layer's width

    void setupTilesByCoordinate(const Vec2& centre, const Vec2& offset);
    void reset() { m_changed = true; }  // shows the tiles anew; changed ones stay changed

    uint32_t getTileGIDAt(const Vec2& tile, uint32_t* flags = nullptr) const;
    // Only tiles in sight change; they show it on the next frame. The map itself stays as it was read.
    void setTileGID(uint32_t gid, const Vec2& tile, uint32_t flags = 0);
    void revertTileGID(const Vec2& tile);
    Vec2 getPositionAt(const Vec2& tile) const;
    std::string getProperty(const std::string& name) const;

    void draw(Renderer& renderer, const Affine& transform) override;

private:
    struct Tile {
        int x, y, source;  // where it is shown; its place in the layer's array
        uint32_t gid;
        CCSafeObject<SpriteFrame> frame;
    };
    void layout();
    int sourceOf(int x, int y) const;  // -1: no tile there
    int indexOf(const Vec2& tile) const;
    uint32_t tileAt(int index) const;

    CCSafeObject<TMXMapInfo> m_map;
    const TMXMapInfo::Layer* m_layer = nullptr;
    uint32_t m_firstGid = 1;
    int m_wrapSize = 0;
    Vec2 m_centre, m_offset;
    bool m_changed = true;
    std::vector<Tile> m_tiles;                // those in sight, in drawing order
    std::map<int, uint32_t> m_overrides;   // changed tiles by place in the array
};

class VQTMXTiledMap : public Node {
public:
    static VQTMXTiledMap* create(const std::string& file, const Vec2& centre);
    // The textures by layer are not needed, since tiles are frames of the sheets.
    bool initWithTMXFile(const std::string& file, const Vec2& centre, const Vec2& offset = {}, int wrapSize = -1, Dictionary* textures = nullptr);
    void updateMap(const Vec2& centre, const Vec2& offset);
    VQTMXLayer* getLayer(const std::string& name) const;
    const TMXMapInfo* getInfo() const { return m_map; }  // sizes, objects, properties

    // Each file is parsed once; its tiles lie in mapped files, so that the system can drop them from memory.
    static TMXMapInfo* getCacheMapInfo(const std::string& file);
    static void setCacheMapInfo(const std::string& file, TMXMapInfo* map);

private:
    CCSafeObject<TMXMapInfo> m_map;
};
