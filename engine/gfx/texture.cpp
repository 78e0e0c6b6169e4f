/*
 * Makes textures from files or from pixels in memory and keeps them under a path or key. A texture
 * that knows its file can lose its pixels and get them back: textureOf() may put off the decoding,
 * fetchPixels() catches up before a frame is drawn, and releaseUnseen() lets go of what has not
 * been seen for a while. The cache's mutex guards its map and is not held while addImage()
 * decodes.
 */
#include "texture.h"
#include "decoders.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

Texture* Texture::create(std::shared_ptr<Pixels> pixels) {
    if (!pixels) return nullptr;
    auto* texture = autoreleased(new Texture());
    texture->setPixels(pixels->width, pixels->height);
    texture->pixels = std::move(pixels);
    return texture;
}

Texture* Texture::createTarget(int width, int height) {
    auto* texture = autoreleased(new Texture());
    texture->setPixels(width, height);
    texture->m_target = true;
    return texture;
}

Texture* Texture::white() {
    static CCSafeObject<Texture> texture = [] {
        auto pixels = std::make_shared<Pixels>();
        pixels->width = pixels->height = 1;
        // One opaque white pixel leaves the vertex colour as it is, so pieces without a texture
        // can use the same programs.
        pixels->bytes = {255, 255, 255, 255};
        return create(pixels);
    }();
    return texture;
}

size_t Texture::bytes() const {
    size_t pixels = size_t(m_width) * m_height;
    // Reckoned from the size, so it also works when the pixels are gone. A picture with a twin
    // counts half a byte a pixel, the rate of etc1Size(), and the twin is added; others count 4,
    // so 100 x 100 makes 40000.
    return m_alpha ? pixels / 2 + m_alpha->bytes() : pixels * 4;
}

void Texture::letGo() {
    if (m_alpha) m_alpha->letGo();
    pixels = nullptr;
    // The store's end puts its GL names on the list of those to be freed, so this needs no GL
    // context. The size stays.
    store = nullptr;
}

void Texture::update(int x, int y, int width, int height, const uint8_t* bytes) {
    size_t unit = pixels && pixels->kind == Pixels::alpha ? 1 : 4;
    // Copied, so the caller's buffer may go after the call. Pixels still held get the same change
    // below, or they would differ from the patch.
    m_patches.push_back({x, y, width, height, {bytes, bytes + size_t(width) * height * unit}});
    // The place must lie within the picture. In one 100 wide with 4 bytes a pixel, x 5 and y 2
    // start at byte (2 * 100 + 5) * 4 = 820.
    if (pixels)
        for (int row = 0; row < height; ++row)
            std::memcpy(&pixels->bytes[(size_t(y + row) * m_width + x) * unit], bytes + size_t(row) * width * unit, width * unit);
}

TextureCache& TextureCache::getInstance() {
    static TextureCache* cache = new TextureCache;
    return *cache;
}

// Unpacked from where the system has it: a copy of the file would cost more than the unpacking.
std::shared_ptr<Pixels> decodeFile(const std::string& path) {
    std::shared_ptr<Pixels> pixels;
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat about{};
    // An empty file stops here, as mmap() refuses a length of 0.
    if (file >= 0 && fstat(file, &about) == 0 && about.st_size > 0) {
        const size_t size = size_t(about.st_size);
        void* const data = mmap(nullptr, size, PROT_READ, MAP_PRIVATE | MAP_POPULATE, file, 0);
        if (data != MAP_FAILED) {
            // The pixels must not point into the mapping, which ends on the next line.
            pixels = decodePicture(data, size);
            munmap(data, size);
        }
    }
    if (file >= 0) close(file);
    if (!pixels) logWarn("no picture in {}", path);
    return pixels;
}

// Windows load whole sheets for a few pictures of them. So what the main thread asks for is only decoded when it is first drawn; workers
// are asked to spare it that, and decode now.
static Texture* textureOf(const std::string& path) {
    // Null on a worker and for kinds other than our packed one; the file is then decoded at once.
    const auto size = isMainThread() ? packedSize(path) : nullptr;
    Texture* texture = Texture::create(size ? size : decodeFile(path));
    if (texture) texture->file = path;
    // The empty picture has served to tell the size. With a file but no pixels, the texture is one
    // that Renderer::finish() hands to fetchPixels().
    if (size) texture->pixels = nullptr;
    return texture;
}

void fetchPixels(std::vector<Texture*> textures) {
    // Sorting brings repeats together for unique(), so no file is decoded twice for the same
    // texture.
    std::ranges::sort(textures);
    const auto repeated = std::ranges::unique(textures);
    textures.erase(repeated.begin(), repeated.end());
    std::vector<Picture> found(textures.size());
    // Each job writes to its own place in `found`, so they need no lock; the textures are changed
    // afterwards, on the calling thread.
    runTogether(textures.size(), [&](size_t i) { found[i] = decodeFile(textures[i]->file); });
    // A file that can't be decoded gives the white pixel instead of null.
    for (size_t i = 0; i < textures.size(); ++i) textures[i]->pixels = found[i] ? found[i] : Texture::white()->pixels;
}

// Colour pictures without alpha have a twin beside them: "x.pkm" and "x_alpha.pkm".
static Texture* withTwin(Texture* texture, const std::string& path) {
    if (!texture || !texture->pixels || texture->pixels->kind != Pixels::etc1) return texture;
    size_t dot = path.rfind('.');
    // "a/x.pkm" becomes "a/x_alpha.pkm".
    std::string twin = path.substr(0, dot) + "_alpha" + path.substr(dot);
    if (FileUtils::exists(twin)) texture->setAlphaTexture(textureOf(twin));
    return texture;
}

CCSafeObject<Texture> TextureCache::addImage(const std::string& file) {
    std::string path = FileUtils::getInstance().fullPathForFilename(file);
    if (path.empty()) {
        logWarn("no picture {}", file);
        return nullptr;
    }
    if (auto known = getTextureForKey(path)) return known;
    Texture* texture = withTwin(textureOf(path), path);
    std::lock_guard lock(m_mutex);
    if (texture) m_textures[path] = texture;
    return texture;
}

CCSafeObject<Texture> TextureCache::addImage(std::shared_ptr<Pixels> pixels, const std::string& key) {
    if (auto known = getTextureForKey(key)) return known;
    Texture* texture = Texture::create(std::move(pixels));
    std::lock_guard lock(m_mutex);
    if (texture) m_textures[key] = texture;
    return texture;
}

CCSafeObject<Texture> TextureCache::getTextureForKey(const std::string& key) {
    std::lock_guard lock(m_mutex);
    auto found = m_textures.find(key);
    // A key is tried as it stands first, since pictures from memory are kept under any name. Those
    // from files stand under their full path, so a relative name is looked up once more that way.
    if (found == m_textures.end() && !key.empty() && key[0] != '/')
        found = m_textures.find(FileUtils::getInstance().fullPathForFilename(key));
    return found == m_textures.end() ? nullptr : found->second;
}

void TextureCache::removeTextureForKey(const std::string& key) {
    std::lock_guard lock(m_mutex);
    if (!m_textures.erase(key)) m_textures.erase(FileUtils::getInstance().fullPathForFilename(key));
}

void TextureCache::removeTexture(Texture* texture) {
    std::lock_guard lock(m_mutex);
    // Searched by pointer, because the texture doesn't know its key.
    std::erase_if(m_textures, [texture](auto& entry) { return entry.second.get() == texture; });
}

// The cache holds one reference itself; more than that means somebody else has the texture too.
static bool isUsed(const Texture& texture) { return texture.getReferenceCount() > 1; }

void TextureCache::removeUnusedTextures() {
    std::lock_guard lock(m_mutex);
    std::erase_if(m_textures, [](auto& entry) { return !isUsed(*entry.second); });
}

size_t TextureCache::count() {
    std::lock_guard lock(m_mutex);
    return m_textures.size();
}

size_t TextureCache::bytes() {
    std::lock_guard lock(m_mutex);
    size_t sum = 0;
    for (auto& [key, texture] : m_textures)
        if (texture->isHeld()) sum += texture->bytes();
    return sum;
}

void TextureCache::releaseUnseen(float now, size_t room) {
    constexpr float patience = 10;
    std::lock_guard lock(m_mutex);
    std::vector<Texture*> unseen;
    size_t held = 0;
    for (auto entry = m_textures.begin(); entry != m_textures.end();) {
        Texture* texture = entry->second;
        // Starts its patience now. A negative time would otherwise look long past: at 100 seconds,
        // -1 would already be forgotten.
        if (texture->lastDrawn < 0) texture->lastDrawn = now;  // it has just come
        const bool isForgotten = now - texture->lastDrawn > patience;
        if (isForgotten && !isUsed(*texture)) {
            entry = m_textures.erase(entry);
            continue;
        }
        if (texture->isHeld()) {
            held += texture->bytes();
            // Without a file the pixels couldn't be read again, so such textures keep them. One in
            // use gives them up only after the patience has run out.
            if (!texture->file.empty() && (isForgotten || !isUsed(*texture))) unseen.push_back(texture);
        }
        ++entry;
    }
    // Longest unseen first, so the forgotten ones come before those that may return.
    std::ranges::sort(unseen, {}, &Texture::lastDrawn);
    for (Texture* texture : unseen) {
        // Of a window that has just closed.
        const bool mayComeAgain = now - texture->lastDrawn <= patience;
        // Forgotten textures go until the rest fits `room`, recent ones just down to one and a
        // half times that: with room for 100, down to 150. Returning is right in both cases,
        // because whatever follows was drawn no earlier and has the same limit or a higher one.
        if (held <= (mayComeAgain ? room + room / 2 : room)) return;
        held -= texture->bytes();
        texture->letGo();
    }
}
