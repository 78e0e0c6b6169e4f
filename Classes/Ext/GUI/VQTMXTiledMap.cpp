#include "VQTMXTiledMap.h"
#include "Ext/CCLoadSprite.h"
#include "engine/base/log.h"
#include "engine/gfx/renderer.h"
#include "engine/host/files.h"
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// --- the window of tiles

VQTMXLayer* VQTMXLayer::create(TMXMapInfo* map, const TMXMapInfo::Layer& layer, int wrapSize) {
    auto* node = autoreleased(new VQTMXLayer());
    node->m_map = map;
    node->m_layer = &layer;
    if (auto* tileset = map->tilesetFor(layer)) node->m_firstGid = tileset->firstGid;
    node->m_wrapSize = wrapSize < 0 ? layer.width : wrapSize;
    node->setName(layer.name);
    node->setOpacity(layer.opacity);
    Size tile = map->tileSize;
    node->setContentSize({float(layer.width) * tile.width, float(layer.height) * tile.height});
    Vec2 o = layer.offset;
    switch (map->orientation) {
    case TMXMapInfo::orthogonal: node->setPosition(o.x * tile.width, -o.y * tile.height); break;
    case TMXMapInfo::isometric: node->setPosition(tile.width / 2 * (o.x - o.y), tile.height / 2 * (-o.x - o.y)); break;
    case TMXMapInfo::staggered: node->setPosition(o.x * tile.width + (int(std::abs(o.y)) % 2 ? tile.width / 2 : 0), -o.y * tile.height / 2); break;
    case TMXMapInfo::hexagonal: break;
    }
    return node;
}

void VQTMXLayer::setupTilesByCoordinate(const Vec2& centre, const Vec2& offset) {
    m_centre = centre;
    m_offset = offset;
    m_changed = true;
}

int VQTMXLayer::sourceOf(int x, int y) const {
    int n = m_wrapSize;
    if (x < 0 || y < 0 || x >= n || y >= n) {
        if (n == 151) {
            // Around the small map lie only the tiles of one strip of it, on every second place.
            if ((std::abs(x) + std::abs(y)) % 2 || m_layer->name == "ground") return -1;
            int m = (x + y) / 2, d = std::abs(x - m) % 5, b = (m + 1600) % 16 + 32;
            std::tie(x, y) = m > x ? std::pair(b - d, b + d) : std::pair(b + d, b - d);
        } else if (n > 0) {
            x = (x + n) % n;
            y = (y + n) % n;
        }
    }
    return indexOf({float(x), float(y)});
}

void VQTMXLayer::layout() {
    m_changed = false;
    m_tiles.clear();
    std::unordered_map<uint32_t, SpriteFrame*> frames;
    auto add = [&](int x, int y) {
        int source = sourceOf(x, y);
        uint32_t tile = source < 0 ? 0 : tileAt(source), gid = tile & ~TMXMapInfo::kFlags;
        if (gid == 0) return;
        SpriteFrame*& frame = frames[gid];
        if (!frame) frame = CCLoadSprite::loadResource(m_layer->name == "tile" ? fmt::format("{:03}.png", gid) : fmt::format("{:04}.png", int(gid - m_firstGid) + 1));
        m_tiles.push_back({x, y, source, tile, frame});
    };
    int cx = int(m_centre.x), cy = int(m_centre.y);
    if (m_map->orientation == TMXMapInfo::isometric) {
        for (int i = 0; i < 36; ++i) {  // a diamond cut off at its sides, as the screen sees it
            int first = i <= 10 ? cy - 9 - i : cy - 29 + i, count = i <= 10 ? 2 * (i + 1) : i <= 25 ? 22 : 74 - 2 * i;
            for (int k = 0; k < count; ++k) add(cx - 18 + i, first + k);
        }
    } else if (m_map->orientation == TMXMapInfo::orthogonal) {
        for (int x = cx - 5; x < cx + 5; ++x)
            for (int y = cy - 13; y < cy + 13; ++y) add(x, y);
    }
}

void VQTMXLayer::draw(Renderer& renderer, const Affine& transform) {
    if (m_changed) layout();
    uint32_t color = packColor(getDisplayedColor(), getDisplayedOpacity());
    for (const Tile& tile : m_tiles) {
        Rect rect = tile.frame->getRect();
        Size full = tile.frame->getOriginalSize();
        Texture* texture = tile.frame->getTexture();
        if (!texture) continue;
        Vec2 at = getPositionAt({float(tile.x), float(tile.y)}) + m_offset;
        Affine place = transform * Affine{1, 0, 0, 1, at.x, at.y};
        if (!renderer.isVisible(place.bounds({{}, full}))) continue;
        if (uint32_t flags = tile.gid & TMXMapInfo::kFlags) place = place * TMXMapInfo::turn(flags, full);
        Vec2 corner = Vec2((full.width - rect.size.width) / 2, (full.height - rect.size.height) / 2) + tile.frame->getOffset();
        float wide = 1.f / float(texture->getPixelsWide()), high = 1.f / float(texture->getPixelsHigh());
        renderer.quad({texture, nullptr, kBlendNormal, nullptr}, place, {corner, rect.size},
                      {rect.origin.x * wide, rect.origin.y * high, rect.size.width * wide, rect.size.height * high}, color);
    }
}

// --- tiles by number

int VQTMXLayer::indexOf(const Vec2& tile) const {
    int x = int(std::floor(tile.x)), y = int(std::floor(tile.y));
    return x >= 0 && y >= 0 && x < m_layer->width && y < m_layer->height && !m_layer->tiles.empty() ? x + y * m_layer->width : -1;
}

uint32_t VQTMXLayer::tileAt(int index) const {
    auto changed = m_overrides.find(index);
    return changed != m_overrides.end() ? changed->second : m_layer->tiles[index];
}

uint32_t VQTMXLayer::getTileGIDAt(const Vec2& tile, uint32_t* flags) const {
    int index = indexOf(tile);
    uint32_t gid = index < 0 ? 0 : tileAt(index);
    if (flags) *flags = gid & TMXMapInfo::kFlags;
    return gid & ~TMXMapInfo::kFlags;
}

void VQTMXLayer::setTileGID(uint32_t gid, const Vec2& tile, uint32_t flags) {
    if (m_changed) layout();
    int index = indexOf(tile);
    if (index < 0 || gid < m_firstGid || tileAt(index) == (gid | flags)) return;
    int x = int(std::floor(tile.x)), y = int(std::floor(tile.y));
    bool shown = std::any_of(m_tiles.begin(), m_tiles.end(), [&](const Tile& each) { return each.x == x && each.y == y; });
    if (!shown && tileAt(index) != 0) return;
    m_overrides[index] = gid | flags;
    m_changed = true;
}

void VQTMXLayer::revertTileGID(const Vec2& tile) { m_changed |= m_overrides.erase(indexOf(tile)) > 0; }

Vec2 VQTMXLayer::getPositionAt(const Vec2& tile) const {
    return TMXMapInfo::positionOf(m_map->orientation, m_map->tileSize, m_layer->width, m_layer->height, int(std::floor(tile.x)), int(std::floor(tile.y)));
}

std::string VQTMXLayer::getProperty(const std::string& name) const {
    auto found = m_layer->properties.find(name);
    return found == m_layer->properties.end() ? "" : found->second;
}

// --- the map

static std::map<std::string, CCSafeObject<TMXMapInfo>>& mCaches() {
    static auto* maps = new std::map<std::string, CCSafeObject<TMXMapInfo>>;
    return *maps;
}

// Moves the tiles to a file that is mapped for reading. When anything fails, they stay in memory.
static void mapTiles(TMXMapInfo::Layer& layer, const std::string& path) {
    size_t size = layer.tiles.size_bytes();
    if (!FileUtils::write(path, layer.tiles.data(), size)) return logWarn("{}: can't be written, its tiles stay in memory", path);
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat state {};
    void* mapped = file >= 0 && fstat(file, &state) == 0 && size_t(state.st_size) == size ? mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0) : MAP_FAILED;
    if (file >= 0) close(file);
    if (mapped == MAP_FAILED) return logWarn("{}: can't be mapped, its tiles stay in memory", path);
    layer.tiles = {static_cast<const uint32_t*>(mapped), layer.tiles.size()};
    layer.keeper = std::shared_ptr<const void>(mapped, [size](const void* tiles) { munmap(const_cast<void*>(tiles), size); });
}

TMXMapInfo* VQTMXTiledMap::getCacheMapInfo(const std::string& file) {
    auto found = mCaches().find(file);
    return found == mCaches().end() ? nullptr : found->second.get();
}

void VQTMXTiledMap::setCacheMapInfo(const std::string& file, TMXMapInfo* map) {
    int number = 0;
    for (auto& layer : map->layers)
        if (!layer.tiles.empty()) mapTiles(layer, fmt::format("{}{}_{}.mfl", FileUtils::getInstance().getWritablePath(), file, number++));
    mCaches()[file] = map;
}

VQTMXTiledMap* VQTMXTiledMap::create(const std::string& file, const Vec2& centre) {
    auto* map = autoreleased(new VQTMXTiledMap());
    return map->initWithTMXFile(file, centre) ? map : nullptr;
}

bool VQTMXTiledMap::initWithTMXFile(const std::string& file, const Vec2& centre, const Vec2& offset, int wrapSize, Dictionary*) {
    m_map = getCacheMapInfo(file);
    if (!m_map) {
        m_map = TMXMapInfo::load(file);
        if (!m_map) return false;
        setCacheMapInfo(file, m_map);
    }
    int number = 0;
    Size whole;
    for (auto& layer : m_map->layers) {
        if (!layer.visible) continue;
        VQTMXLayer* node = VQTMXLayer::create(m_map, layer, wrapSize);
        node->setupTilesByCoordinate(centre, offset);
        addChild(node, number, number);
        ++number;
        whole = {std::max(whole.width, node->getContentSize().width), std::max(whole.height, node->getContentSize().height)};
    }
    setContentSize(whole);
    return true;
}

void VQTMXTiledMap::updateMap(const Vec2& centre, const Vec2& offset) {
    for (auto& child : getChildren())
        if (auto* layer = dynamic_cast<VQTMXLayer*>(child.get())) layer->setupTilesByCoordinate(centre, offset);
}

VQTMXLayer* VQTMXTiledMap::getLayer(const std::string& name) const { return dynamic_cast<VQTMXLayer*>(getChildByName(name)); }
