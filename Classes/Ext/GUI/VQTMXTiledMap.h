#pragma once
// The world's ground: a tile map far too large to show whole. Each layer shows the tiles around the camera, and beyond its edges begins
// again, so the ground has no end. Tiles are frames of the sheets, by number; they are no nodes.
#include "engine/base/values.h"
#include "engine/fx/tmx.h"
#include "engine/scene/sprite.h"
#include <unordered_map>

class VQTMXLayer : public Node {
public:
    // Wrap size -1: the layer's width. One that isn't streamed shows all its tiles.
    static VQTMXLayer* create(TMXMapInfo* map, const TMXMapInfo::Layer& layer, int wrapSize, bool streamed = true);

    void setupTilesByCoordinate(const Vec2& centre, const Vec2& offset);
    void reset();  // looks all pictures up anew; changed tiles stay changed
    bool isInWindow(const Vec2& tile) const;
    size_t tilesRead() const { return m_tilesRead; }  // so far, for measurements

    uint32_t getTileGIDAt(const Vec2& tile, uint32_t* flags = nullptr) const;
    // Only tiles of the window and empty ones change; they show it on the next frame. The map itself stays as it was read.
    void setTileGID(uint32_t gid, const Vec2& tile, uint32_t flags = 0);
    void revertTileGID(const Vec2& tile);
    void removeTileAt(const Vec2& tile) { setTileGID(0, tile); }  // a streamed layer keeps it
    Vec2 getPositionAt(const Vec2& tile) const;
    std::string getProperty(const std::string& name) const;

    void draw(Renderer& renderer, const Affine& transform) override;
    void updateColor() override { reset(); }

    // --- for features to come; nobody uses these yet
    std::string getDescription() const;

private:
    // Each place of the window has the slot of its coordinates modulo the ring's side. So a tile that enters takes the slot of one
    // that has left, and those that stay aren't touched.
    static constexpr int kRing = 64;
    struct Slot {
        bool filled = false;
        int x = 0, y = 0, source = -1;  // where it is shown; its place in the layer's array
        uint32_t flags = 0;
        Vec2 position;
        Sprite* picture = nullptr;  // null: no tile
    };
    struct Rows {
        int first = 0, count = 0;
    };
    Rows rowsOf(int x) const;  // of the window
    const Slot& slotAt(int x, int y);
    Sprite* pictureOf(uint32_t gid);
    void forget(int index);
    int sourceOf(int x, int y) const;  // -1: no tile there
    int indexOf(const Vec2& tile) const;
    uint32_t tileAt(int index) const;

    CCSafeObject<TMXMapInfo> m_map;
    const TMXMapInfo::Layer* m_layer = nullptr;
    uint32_t m_firstGid = 1;
    bool m_streamed = true;
    int m_wrapSize = 0, m_centreX = 0, m_centreY = 0;
    Vec2 m_offset;
    std::vector<Slot> m_ring = std::vector<Slot>(kRing * kRing);
    std::unordered_map<uint32_t, CCSafeObject<Sprite>> m_pictures;  // by number; each is drawn wherever that number lies
    std::map<int, uint32_t> m_overrides;                            // changed tiles by place in the array
    size_t m_tilesRead = 0;
};

class VQTMXTiledMap : public Node {
public:
    static VQTMXTiledMap* create(const std::string& file, const Vec2& centre);
    // The textures by layer are not needed, since tiles are frames of the sheets.
    bool initWithTMXFile(const std::string& file, const Vec2& centre, const Vec2& offset = {}, int wrapSize = -1,
                         Dictionary* textures = nullptr);
    // A small map from its text, shown whole.
    static VQTMXTiledMap* createWithXML(const std::string& text, const std::string& resourcePath = {});
    bool initWithXML(const std::string& text, const std::string& resourcePath);
    void updateMap(const Vec2& centre, const Vec2& offset);

    // Null or "" for what the map hasn't.
    VQTMXLayer* getLayer(const std::string& name) const;
    const TMXMapInfo::ObjectGroup* getObjectGroup(const std::string& name) const;
    std::string getProperty(const std::string& name) const;
    const TMXMapInfo::Properties* getPropertiesForGID(uint32_t gid) const;
    const TMXMapInfo* getInfo() const { return m_map; }  // sizes, orientation

    // Each file is parsed once; its tiles lie in mapped files, so that the system can drop them from memory.
    static TMXMapInfo* getCacheMapInfo(const std::string& file);
    static void setCacheMapInfo(const std::string& file, TMXMapInfo* map);
    // Reads it in the background, so that its first map is quickly there. `then` is called in any case.
    static void prepareMapInfo(const std::string& file, std::function<void()> then);

    // --- for features to come; nobody uses these yet
    std::string getDescription() const;

private:
    void buildWithMapInfo(TMXMapInfo* map, bool streamed, int wrapSize);
    CCSafeObject<TMXMapInfo> m_map;
};
