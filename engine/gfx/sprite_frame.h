#pragma once
// A named part of a sheet's texture. Sheets leave out clear borders and may turn a frame by 90 degrees.
#include "engine/gfx/texture.h"

class SpriteFrame : public Ref {
public:
    // `rect` in pixels of the texture from its upper left corner, as large as the frame appears (not turned); `offset` of its middle
    // from the middle of the full frame, y up.
    static SpriteFrame* createWithTexture(Texture* texture, Rect rect, bool rotated = false, Vec2 offset = {}, Size originalSize = {});
    Texture* getTexture() const { return m_texture; }
    Rect getRect() const { return m_rect; }
    bool isRotated() const { return m_rotated; }
    Vec2 getOffset() const { return m_offset; }
    Size getOriginalSize() const { return m_originalSize; }
    const std::string& getName() const { return m_name; }
    void setName(std::string name) { m_name = std::move(name); }

private:
    CCSafeObject<Texture> m_texture;
    Rect m_rect;
    bool m_rotated = false;
    Vec2 m_offset;
    Size m_originalSize;
    std::string m_name;
};

struct SheetFrame {
    std::string name;
    Rect rect;
    bool rotated = false;
    Vec2 offset;
    Size originalSize;
};
struct Sheet {
    std::vector<SheetFrame> frames;
    std::string texture;              // file name beside the sheet's
    std::vector<Sheet> furtherPages;  // what doesn't lie on the first texture; loaded and freed with it
};

class SpriteFrameCache {
public:
    static SpriteFrameCache& getInstance();
    // A file's list can be read on any thread, then added on the main thread with its texture.
    static std::shared_ptr<Sheet> readSheet(const std::string& file);
    static std::shared_ptr<Sheet> parseSheet(std::string_view content, const std::string& file);

    static std::string picturePath(const std::string& file, const Sheet& sheet);

    void addSpriteFramesWithFile(const std::string& file);  // loads the texture too; nothing when the file is loaded already
    void addSpriteFrames(const std::string& file, const Sheet& sheet, Texture* texture);
    void addSpriteFrame(SpriteFrame* frame, const std::string& name);
    bool isSpriteFramesWithFileLoaded(const std::string& file);
    void removeSpriteFramesFromFile(const std::string& file);
    void removeSpriteFrames();
    SpriteFrame* getSpriteFrameByName(const std::string& name);  // null when there is none

private:
    void addPage(const std::string& file, const Sheet& page, Texture* texture);

    std::recursive_mutex m_mutex;
    std::unordered_map<std::string, CCSafeObject<SpriteFrame>> m_frames;
    std::unordered_map<std::string, std::vector<std::string>> m_files;  // names that a loaded file brought
};
