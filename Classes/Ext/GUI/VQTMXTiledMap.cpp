#include "VQTMXTiledMap.h"
#include "Ext/CCLoadSprite.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/gfx/renderer.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include "engine/scene/child.h"
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// --- the window of tiles

VQTMXLayer* VQTMXLayer::create(TMXMapInfo* map, const TMXMapInfo::Layer& layer, int wrapSize, bool streamed) {
    auto* node = autoreleased(new VQTMXLayer());
    node->m_map = map;
    node->m_layer = &layer;
    if (auto* tileset = map->tilesetFor(layer)) node->m_firstGid = tileset->firstGid;
    node->m_streamed = streamed;
    node->m_wrapSize = wrapSize < 0 ? layer.width : wrapSize;
    node->setName(layer.name);
    node->setOpacity(layer.opacity);
    Size tile = map->tileSize;
    node->setContentSize({float(layer.width) * tile.width, float(layer.height) * tile.height});
    Vec2 o = layer.offset;
    switch (map->orientation) {
        case TMXMapInfo::orthogonal: node->setPosition(o.x * tile.width, -o.y * tile.height); break;
        case TMXMapInfo::isometric: node->setPosition(tile.width / 2 * (o.x - o.y), tile.height / 2 * (-o.x - o.y)); break;
        case TMXMapInfo::staggered:
            node->setPosition(o.x * tile.width + (int(std::abs(o.y)) % 2 ? tile.width / 2 : 0), -o.y * tile.height / 2);
            break;
        case TMXMapInfo::hexagonal: break;
    }
    return node;
}

void VQTMXLayer::setupTilesByCoordinate(const Vec2& centre, const Vec2& offset) {
    m_centreX = int(centre.x);
    m_centreY = int(centre.y);
    m_offset = offset;
}

void VQTMXLayer::reset() {
    std::ranges::fill(m_ring, Slot());
    m_pictures.clear();
}

VQTMXLayer::Rows VQTMXLayer::rowsOf(int x) const {
    const int i = x - m_centreX + 18, y = m_centreY;
    if (m_map->orientation == TMXMapInfo::orthogonal && i >= 13 && i < 23) return {y - 13, 26};
    if (m_map->orientation != TMXMapInfo::isometric || i < 0 || i >= 36) return {};
    // What the screen sees of the diamonds: 592 in an upright rectangle.
    return i <= 10 ? Rows{y - 9 - i, 2 * (i + 1)} : Rows{y - 29 + i, i <= 25 ? 22 : 74 - 2 * i};
}

bool VQTMXLayer::isInWindow(const Vec2& tile) const {
    if (!m_streamed) return indexOf(tile) >= 0;
    const Rows rows = rowsOf(int(std::floor(tile.x)));
    return tile.y >= float(rows.first) && tile.y < float(rows.first + rows.count);
}

int VQTMXLayer::sourceOf(int x, int y) const {
    int n = m_wrapSize;
    if (m_streamed && (x < 0 || y < 0 || x >= n || y >= n)) {
        if (n == 151) {
            // Around the small map lie only the tiles of one strip of it, on every second place.
            if ((std::abs(x) + std::abs(y)) % 2 || m_layer->name == "ground") return -1;
            int m = (x + y) / 2, d = std::abs(x - m) % 5, b = (m + 1600) % 16 + 32;
            std::tie(x, y) = m > x ? std::pair(b - d, b + d) : std::pair(b + d, b - d);
        } else if (n > 0) {
            x = (x % n + n) % n;
            y = (y % n + n) % n;
        }
    }
    return indexOf({float(x), float(y)});
}

Sprite* VQTMXLayer::pictureOf(uint32_t gid) {
    CCSafeObject<Sprite>& picture = m_pictures[gid];
    if (picture) return picture;
    picture = CCLoadSprite::createSprite(m_layer->name == "tile" ? fmt::format("{:03}.png", gid)
                                                                 : fmt::format("{:04}.png", int(gid - m_firstGid) + 1));
    picture->setColor(getDisplayedColor());
    picture->setOpacity(getDisplayedOpacity());
    return picture;
}

const VQTMXLayer::Slot& VQTMXLayer::slotAt(int x, int y) {
    Slot& slot = m_ring[(x & (kRing - 1)) * kRing + (y & (kRing - 1))];
    if (slot.filled && slot.x == x && slot.y == y) return slot;
    ++m_tilesRead;
    const int source = sourceOf(x, y);
    const uint32_t tile = source < 0 ? 0 : tileAt(source), gid = tile & ~TMXMapInfo::kFlags;
    return slot = {true, x, y, source, tile & TMXMapInfo::kFlags, getPositionAt({float(x), float(y)}), gid ? pictureOf(gid) : nullptr};
}

// From the back to the front: what stands on a tile covers the tiles behind it.
void VQTMXLayer::draw(Renderer& renderer, const Affine& transform) {
    auto show = [&](int x, int y) {
        const Slot& slot = slotAt(x, y);
        if (!slot.picture) return;
        Affine place = transform;
        const Vec2 corner = transform * (slot.position + m_offset);
        place.tx = corner.x;
        place.ty = corner.y;
        slot.picture->draw(renderer, slot.flags ? place * TMXMapInfo::turn(slot.flags, slot.picture->getContentSize()) : place);
    };
    if (m_streamed) {
        for (int x = m_centreX - 18; x < m_centreX + 18; ++x)
            for (auto [y, left] = rowsOf(x); left > 0; --left) show(x, y++);
    } else {
        for (int y = 0; y < m_layer->height; ++y)
            for (int x = 0; x < m_layer->width; ++x) show(x, y);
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

// A tile may be shown at several places, where the map begins again.
void VQTMXLayer::forget(int index) {
    for (Slot& slot : m_ring)
        if (slot.source == index) slot.filled = false;
}

void VQTMXLayer::setTileGID(uint32_t gid, const Vec2& tile, uint32_t flags) {
    const int index = indexOf(tile);
    if (index < 0) return logWarn("TMXLayer: invalid position");
    if (gid != 0 && gid < m_firstGid) return logWarn("TMXLayer: invalid gid");
    if ((gid == 0 && m_streamed) || tileAt(index) == (gid | flags) || (tileAt(index) != 0 && !isInWindow(tile))) return;
    m_overrides[index] = gid | flags;
    forget(index);
}

void VQTMXLayer::revertTileGID(const Vec2& tile) {
    if (const int index = indexOf(tile); m_overrides.erase(index)) forget(index);
}

Vec2 VQTMXLayer::getPositionAt(const Vec2& tile) const {
    return TMXMapInfo::positionOf(
        m_map->orientation, m_map->tileSize, m_layer->width, m_layer->height, int(std::floor(tile.x)), int(std::floor(tile.y)));
}

std::string VQTMXLayer::getProperty(const std::string& name) const { return valueIn(m_layer->properties, name); }
std::string VQTMXLayer::getDescription() const {
    return fmt::format("<TMXLayer | tag = {}, size = {},{}>", getTag(), m_layer->width, m_layer->height);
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
    struct stat state{};
    void* mapped = file >= 0 && fstat(file, &state) == 0 && size_t(state.st_size) == size
                       ? mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0)
                       : MAP_FAILED;
    if (file >= 0) close(file);
    if (mapped == MAP_FAILED) return logWarn("{}: can't be mapped, its tiles stay in memory", path);
    layer.tiles = {static_cast<const uint32_t*>(mapped), layer.tiles.size()};
    layer.keeper = std::shared_ptr<const void>(mapped, [size](const void* tiles) { munmap(const_cast<void*>(tiles), size); });
}

TMXMapInfo* VQTMXTiledMap::getCacheMapInfo(const std::string& file) { return objectIn(mCaches(), file); }

static void mapAllTiles(const std::string& file, TMXMapInfo* map) {
    int number = 0;
    for (auto& layer : map->layers)
        if (!layer.tiles.empty()) mapTiles(layer, fmt::format("{}{}_{}.mfl", FileUtils::getInstance().getWritablePath(), file, number++));
}

void VQTMXTiledMap::setCacheMapInfo(const std::string& file, TMXMapInfo* map) {
    mapAllTiles(file, map);
    mCaches()[file] = map;
}

void VQTMXTiledMap::prepareMapInfo(const std::string& file, std::function<void()> then) {
    if (getCacheMapInfo(file)) return then();
    runOnWorker([file, then = std::move(then)] {
        CCSafeObject<TMXMapInfo> map = TMXMapInfo::load(file);
        if (map) mapAllTiles(file, map);
        runOnMainThread([file, map, then] {
            if (map) mCaches()[file] = map;
            then();
        });
    });
}

VQTMXTiledMap* VQTMXTiledMap::create(const std::string& file, const Vec2& centre) {
    auto* map = autoreleased(new VQTMXTiledMap());
    return map->initWithTMXFile(file, centre) ? map : nullptr;
}

bool VQTMXTiledMap::initWithTMXFile(const std::string& file, const Vec2& centre, const Vec2& offset, int wrapSize, Dictionary*) {
    TMXMapInfo* map = getCacheMapInfo(file);
    if (!map) {
        map = TMXMapInfo::load(file);
        if (!map) return false;
        setCacheMapInfo(file, map);
    }
    buildWithMapInfo(map, true, wrapSize);
    updateMap(centre, offset);
    return true;
}

VQTMXTiledMap* VQTMXTiledMap::createWithXML(const std::string& text, const std::string& resourcePath) {
    auto* map = autoreleased(new VQTMXTiledMap());
    return map->initWithXML(text, resourcePath) ? map : nullptr;
}

bool VQTMXTiledMap::initWithXML(const std::string& text, const std::string& resourcePath) {
    TMXMapInfo* map = TMXMapInfo::parse(text, resourcePath);
    if (map) buildWithMapInfo(map, false, -1);
    return map;
}

void VQTMXTiledMap::buildWithMapInfo(TMXMapInfo* map, bool streamed, int wrapSize) {
    if (map->tilesets.empty()) logWarn("{}: TMXTiledMap: Map not found. Please check the filename.", map->file);
    m_map = map;
    int number = 0;
    Size whole;
    for (auto& layer : map->layers) {
        if (!layer.visible) continue;
        VQTMXLayer* node = VQTMXLayer::create(map, layer, wrapSize, streamed);
        addChild(node, number, number);
        ++number;
        whole = {std::max(whole.width, node->getContentSize().width), std::max(whole.height, node->getContentSize().height)};
    }
    setContentSize(whole);
}

void VQTMXTiledMap::updateMap(const Vec2& centre, const Vec2& offset) {
    for (auto& child : getChildren())
        if (auto* layer = dynamic_cast<VQTMXLayer*>(child.get())) layer->setupTilesByCoordinate(centre, offset);
}

VQTMXLayer* VQTMXTiledMap::getLayer(const std::string& name) const { return childOf<VQTMXLayer>(this, name); }

const TMXMapInfo::ObjectGroup* VQTMXTiledMap::getObjectGroup(const std::string& name) const {
    return firstWith(m_map->objectGroups, name, &TMXMapInfo::ObjectGroup::name);
}

std::string VQTMXTiledMap::getProperty(const std::string& name) const { return valueIn(m_map->properties, name); }

const TMXMapInfo::Properties* VQTMXTiledMap::getPropertiesForGID(uint32_t gid) const { return findIn(m_map->tileProperties, gid); }

std::string VQTMXTiledMap::getDescription() const {
    return fmt::format("<TMXTiledMap | Tag = {}, Layers = {}", getTag(), getChildrenCount());
}
