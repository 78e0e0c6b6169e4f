#pragma once
// Pictures in memory and on the graphics card. Colours are premultiplied by their alpha everywhere.
// A texture can be made on any thread from decoded pixels; its size is known at once, and the main thread uploads it at first use.
#include "engine/base/geometry.h"
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include "engine/base/unfilled.h"
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

struct Pixels {
    enum Kind : uint8_t { rgba, alpha, etc1 };  // etc1: 8 bytes for each 4 x 4 block, colour only
    int width = 0, height = 0;
    Kind kind = rgba;
    std::vector<uint8_t, Unfilled<uint8_t>> bytes;  // `resize` leaves new ones as they come
};

// Tells the kind by the first bytes, whatever the file is called. Null for a damaged picture, an unknown kind, or a side of more than 4,096
// pixels.
std::shared_ptr<Pixels> decodePicture(const void* data, size_t size);
std::shared_ptr<Pixels> decodeFile(const std::string& fullPath);  // null and one log line when there is none
bool encodePng(const Pixels& pixels, std::vector<uint8_t>& out);
std::shared_ptr<Pixels> scaledDown(const Pixels& pixels, int maxWidth, int maxHeight);

class Texture : public Ref {
public:
    static Texture* create(std::shared_ptr<Pixels> pixels);  // autoreleased
    static Texture* createTarget(int width, int height);     // to draw into
    static Texture* white();                                 // one white pixel: plain colour, and the stand-in for what is missing

    int getPixelsWide() const { return m_width; }
    int getPixelsHigh() const { return m_height; }
    Size getContentSize() const { return {float(m_width), float(m_height)}; }
    Vec2 getTexel() const { return m_texel; }             // a pixel as a share of the whole
    Texture* getAlphaTexture() const { return m_alpha; }  // of pictures whose alpha lies in a twin file
    void setAlphaTexture(Texture* twin) { m_alpha = twin; }

    enum Wrap : uint8_t { clamp, repeat };
    void setAntiAlias(bool smooth) {
        m_smooth = smooth;
        m_changed = true;
    }
    void setWrap(Wrap wrap) {
        m_wrap = wrap;
        m_changed = true;
    }
    size_t bytes() const;  // on the graphics card
    bool isHeld() const { return pixels || store; }
    void letGo();  // its file gives it again when it is drawn

    // For text atlases: writes a rectangle. The pixels are kept until the next frame.
    void update(int x, int y, int width, int height, const uint8_t* bytes);

    // What the back end that draws keeps with a texture.
    struct Store;
    std::shared_ptr<Store> store;
    std::shared_ptr<Pixels> pixels;  // let go once uploaded, when `file` can give them again
    std::string file;                // where they came from
    float lastDrawn = -1;            // seconds of the renderer's time; below 0: never, and nobody has asked yet

private:
    friend class GlesBackend;
    struct Patch {
        int x, y, width, height;
        std::vector<uint8_t> bytes;
    };
    void setPixels(int width, int height) {
        m_width = width;
        m_height = height;
        m_texel = {1.f / float(width), 1.f / float(height)};
    }
    int m_width = 0, m_height = 0;
    Vec2 m_texel{1, 1};
    bool m_target = false, m_smooth = true, m_changed = false;
    Wrap m_wrap = clamp;
    CCSafeObject<Texture> m_alpha;
    std::vector<Patch> m_patches;
};

// By full path or any other key. Every call may come from any thread, and holds what it gives: another may empty the cache.
class TextureCache {
public:
    static TextureCache& getInstance();
    CCSafeObject<Texture> addImage(const std::string& file);  // null and one log line when there is none, or it is damaged
    CCSafeObject<Texture> addImage(std::shared_ptr<Pixels> pixels, const std::string& key);
    CCSafeObject<Texture> getTextureForKey(const std::string& key);
    void removeTextureForKey(const std::string& key);
    void removeTexture(Texture* texture);
    void removeUnusedTextures();
    size_t count();
    size_t bytes();  // of what is held now

    // Sheets are loaded for all that a scene or a window may show, and much of it is never seen. When there is more than `room`, what
    // wasn't drawn for ten seconds gives its memory back, the longest unseen first. On the main thread.
    void releaseUnseen(float now, size_t room = 128 << 20);

private:
    std::recursive_mutex m_mutex;
    std::unordered_map<std::string, CCSafeObject<Texture>> m_textures;
};
