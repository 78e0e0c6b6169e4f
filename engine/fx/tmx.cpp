/*
 * Reads TMX map text into a TMXMapInfo and shows its layers as textured quads. Reading starts at
 * parse and runs through read, readLayer and readTiles; damage found on the way is thrown as
 * DamagedMap and ends in parse as a log line and a null result. TMXTiledMap::create then makes a
 * TMXLayer for each visible layer, which points into the shared info but draws from its own copy
 * of the tile numbers. Those numbers carry turn flags in their top three bits, so they are masked
 * before being compared with a tileset's firstGid.
 */
#include "tmx.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/gfx/renderer.h"
#include "engine/host/files.h"
#include "engine/host/plist.h"
#include "engine/host/zip.h"
#include "engine/scene/child.h"
#include <openssl/evp.h>
#include <rapidxml/rapidxml.hpp>

// A few packed bytes can stand for a layer of any size.
static constexpr int kMostTiles = 1 << 22;  // of a layer

namespace {
struct DamagedMap {
    std::string what;
};
using XmlNode = rapidxml::xml_node<>;

// Borrows the node, so it must not outlive the document or the text that was parsed in place. What
// text() returns is a copy and may be kept.
struct Element {  // attributes with defaults
    const XmlNode* node;
    std::string text(const char* name, const char* absent = "") const {
        auto* attribute = node->first_attribute(name);
        return attribute ? std::string(attribute->value(), attribute->value_size()) : absent;
    }
    int whole(const char* name, int absent = 0) const { return node->first_attribute(name) ? toInt(text(name)) : absent; }
    float number(const char* name, float absent = 0) const {
        float value = node->first_attribute(name) ? float(toDouble(text(name))) : absent;
        // Infinity and NaN count as absent, so the size checks and casts further on meet finite
        // numbers.
        return std::isfinite(value) ? value : absent;
    }
    template <class Each> void each(const char* name, Each each) const {
        for (auto* child = node->first_node(name); child; child = child->next_sibling(name)) each(Element{child});
    }
    TMXMapInfo::Properties properties() const {
        TMXMapInfo::Properties result;
        each("properties", [&](Element list) {
            list.each("property", [&](Element one) {
                // A property's value stands either in an attribute or as the element's own text. A
                // repeated name replaces the earlier value.
                result[one.text("name")] =
                    one.node->first_attribute("value") ? one.text("value") : std::string(one.node->value(), one.node->value_size());
            });
        });
        return result;
    }
};

Bytes fromBase64(std::string_view text) {
    std::string packed;
    // Files wrap and indent the base64, but EVP_DecodeBlock takes no white space between
    // characters and needs a multiple of four.
    for (char c : text)
        if (!std::isspace(static_cast<unsigned char>(c))) packed += c;
    Bytes bytes(packed.size() / 4 * 3);
    int size = EVP_DecodeBlock(bytes.data(), reinterpret_cast<const uint8_t*>(packed.data()), int(packed.size()));
    if (size < 0) throw DamagedMap{"broken base64"};
    // EVP_DecodeBlock counts padding as decoded zero bytes, so they are cut off here: "QUI=" gives
    // size 3 and padding 1, leaving the 2 bytes "AB". For empty text or nothing but "=",
    // find_last_not_of gives npos, which the + 1 wraps to 0; the min in the next line then keeps
    // the size from going below zero.
    size_t padding = packed.size() - std::min(packed.size(), packed.find_last_not_of('=') + 1);
    bytes.resize(size_t(size) - std::min(size_t(size), padding));
    return bytes;
}

// Takes the three ways a file can write its tiles: base64, perhaps compressed, comma-separated
// numbers, or one element per tile. All end in the same count check.
std::vector<uint32_t> readTiles(Element data, size_t count) {
    std::vector<uint32_t> tiles;
    std::string encoding = data.text("encoding"), compression = data.text("compression");
    std::string_view text{data.node->value(), data.node->value_size()};
    if (encoding == "base64") {
        Bytes bytes = fromBase64(text);
        if (!compression.empty()) {
            auto inflated = inflateBytes(bytes.data(), bytes.size(), count * 4);
            if (!inflated) throw DamagedMap{inflated.failure().what};
            bytes = std::move(*inflated);
        }
        // TMX writes each number as four little-endian bytes; copying them straight over relies on
        // a machine of the same order.
        tiles.resize(bytes.size() / 4);
        std::memcpy(tiles.data(), bytes.data(), tiles.size() * 4);
    } else if (encoding == "csv") {
        // Rows end in line breaks, hence the trimming. toLong and not toInt, because a flipped
        // tile's number, such as 2147483649, is beyond a 32-bit int.
        for (std::string_view number : splitText(text, ",")) tiles.push_back(uint32_t(toLong(trimmed(number))));
    } else {
        data.each("tile", [&](Element tile) { tiles.push_back(uint32_t(toLong(tile.text("gid")))); });
    }
    // indexOf and draw work out places from the layer's width and height alone, so a different
    // count would lead to reads outside the tiles or to places outside the layer.
    if (tiles.size() != count) throw DamagedMap{fmt::format("{} tiles instead of {}", tiles.size(), count)};
    return tiles;
}

TMXMapInfo::Layer readLayer(Element element) {
    TMXMapInfo::Layer layer;
    layer.name = element.text("name");
    layer.width = element.whole("width");
    layer.height = element.whole("height");
    // Dividing avoids the overflow that width * height could have. 2048 x 2048 is just allowed,
    // 2049 x 2048 is not. The height is known to be at least 1 by the time it divides.
    if (layer.width < 1 || layer.height < 1 || layer.width > kMostTiles / layer.height)
        throw DamagedMap{"a layer has no size, or is too large"};
    layer.offset = {element.number("x"), element.number("y")};
    // Clamped first so that the result fits a byte, then rounded: 0.5 gives 127.5 + 0.5 = 128.
    layer.opacity = uint8_t(std::clamp(element.number("opacity", 1), 0.f, 1.f) * 255 + 0.5f);
    layer.visible = element.whole("visible", 1) != 0;
    layer.properties = element.properties();
    if (auto* data = element.node->first_node("data")) {
        // The span points into this vector's memory and the keeper owns it. Copies of the layer
        // share both, so the numbers live as long as the last copy; the vector is const because
        // growing it would leave the spans dangling.
        auto tiles = std::make_shared<const std::vector<uint32_t>>(readTiles({data}, size_t(layer.width) * layer.height));
        layer.tiles = *tiles;
        layer.keeper = tiles;
    }
    return layer;
}

// Fills the map in place; when it throws, parse gives up the half-filled map. The map's size must
// come first, as tilesets take it for their default and objects need it to turn their y over.
void read(Element root, TMXMapInfo& map) {
    map.width = root.whole("width");
    map.height = root.whole("height");
    map.tileSize = {root.number("tilewidth"), root.number("tileheight")};
    if (map.width < 1 || map.height < 1 || map.tileSize.width <= 0 || map.tileSize.height <= 0) throw DamagedMap{"the map has no size"};
    // In the order of TMXMapInfo::Orientation, since the index found is cast to it.
    static constexpr const char* orientations[] = {"orthogonal", "hexagonal", "isometric", "staggered"};
    auto* found = std::find(std::begin(orientations), std::end(orientations), root.text("orientation", "orthogonal"));
    if (found == std::end(orientations)) throw DamagedMap{"unknown orientation"};
    map.orientation = TMXMapInfo::Orientation(found - orientations);
    map.properties = root.properties();

    root.each("tileset", [&](Element each) {
        TMXMapInfo::Tileset set;
        set.name = each.text("name");
        // At least 1, because 0 stands for an empty place: draw skips numbers below firstGid and
        // would otherwise show a picture there.
        set.firstGid = uint32_t(std::max(each.whole("firstgid", 1), 1));
        set.tileSize = {each.number("tilewidth", map.tileSize.width), each.number("tileheight", map.tileSize.height)};
        set.spacing = each.whole("spacing");
        set.margin = each.whole("margin");
        // rectForGid divides by tile size plus spacing, which these checks keep above zero.
        if (set.tileSize.width <= 0 || set.tileSize.height <= 0 || set.spacing < 0 || set.margin < 0)
            throw DamagedMap{"a tileset has no size"};
        each.each("image", [&](Element image) { set.image = image.text("source"); });
        each.each("tile", [&](Element tile) {
            // The file numbers tiles within their set, the map across all sets: id 3 in a set that
            // starts at 17 is stored under 20.
            if (auto properties = tile.properties(); !properties.empty())
                map.tileProperties[set.firstGid + uint32_t(tile.whole("id"))] = std::move(properties);
        });
        map.tilesets.push_back(std::move(set));
    });
    root.each("layer", [&](Element each) { map.layers.push_back(readLayer(each)); });
    root.each("objectgroup", [&](Element each) {
        TMXMapInfo::ObjectGroup group{each.text("name"), {each.number("x"), each.number("y")}, {}, each.properties()};
        each.each("object", [&](Element one) {
            // The file measures y down from the top, to the object's upper edge; here it goes up
            // from the bottom, to the lower edge. In a map 10 tiles of 32 high, y 64 and height 32
            // give 320 - 64 - 32 = 224.
            float height = one.number("height"), y = map.height * map.tileSize.height - one.number("y") - height;
            group.objects.push_back({one.text("name"),
                                     one.text("type"),
                                     {one.number("x"), y, one.number("width"), height},
                                     uint32_t(toLong(one.text("gid"))),
                                     one.properties()});
        });
        map.objectGroups.push_back(std::move(group));
    });
}
}

TMXMapInfo* TMXMapInfo::load(const std::string& file) { return parseFile<TMXMapInfo>(file); }

TMXMapInfo* TMXMapInfo::parse(std::string_view text, const std::string& file) {
    auto* map = autoreleased(new TMXMapInfo());
    map->file = file;
    // rapidxml writes into the text and its nodes point there, so the copy is declared before the
    // document and outlives it. The first message stays when the XML is sound but has no "map" at
    // its root.
    std::string copy(text), damage = "no tile map";  // parsed in place
    try {
        rapidxml::xml_document<> document;
        // Must come before parsing: rapidxml calls itself for each nested element, and deep
        // nesting could use up the stack.
        if (!isXmlDepthSafe(text)) throw DamagedMap{"too deep"};
        document.parse<0>(copy.data());
        if (auto* root = document.first_node("map")) {
            read({root}, *map);
            return map;
        }
    } catch (const rapidxml::parse_error& error) {
        damage = error.what();
    } catch (const DamagedMap& error) {
        damage = error.what;
    }
    logWarn("{}: damaged tile map: {}", file, damage);
    return nullptr;
}

// The number must not be below firstGid. With tiles of 32, spacing 2, margin 1 and a texture 136
// wide, (136 - 2 + 2) / 34 = 4 columns; number 6 in a set from 1 has index 5, so column 1 and row
// 1, at 35, 35. One column is the least, as a narrower texture would mean dividing by zero.
Rect TMXMapInfo::Tileset::rectForGid(uint32_t gid, Size texture) const {
    int column = std::max(1, int((texture.width - 2 * margin + spacing) / (tileSize.width + spacing)));
    int index = int((gid & ~kFlags) - firstGid);
    return {margin + index % column * (tileSize.width + spacing),
            margin + index / column * (tileSize.height + spacing),
            tileSize.width,
            tileSize.height};
}

// x and y count tiles from the top left, while the result goes up from the bottom, so y is
// subtracted from the height.
Vec2 TMXMapInfo::positionOf(Orientation orientation, Size tile, int width, int height, int x, int y) {
    float w = tile.width, h = tile.height;
    switch (orientation) {
        // A step in x goes half a tile right and down, a step in y half a tile left and down. For
        // 4 x 4 tiles of 64 x 32, the first lies at 96, 96 and the last at 96, 0.
        case isometric: return {w / 2 * float(width + x - y - 1), h / 2 * float(2 * height - x - y - 2)};
        case staggered: return {float(x) * w + (y % 2 == 1 ? w / 2 : 0), float(height - y - 1) * h / 2};
        // Columns overlap by a quarter of a tile, and odd ones hang half a tile lower, so their
        // bottom tile lies at -h / 2.
        case hexagonal: return {float(x) * w * 3 / 4, float(height - y - 1) * h - (x % 2 == 1 ? h / 2 : 0)};
        case orthogonal: break;
    }
    return {float(x) * w, float(height - y - 1) * h};
}

Affine TMXMapInfo::turn(uint32_t flags, Size size) {
    // First about the falling diagonal, then mirrored.
    Affine turned;
    // Upper left and lower right corners stay, the other two change places. The ratios make a tile
    // that isn't square still fill its place. With kFlippedX after it, this is a quarter turn
    // clockwise.
    if (flags & kFlippedDiagonally) turned = Affine{0, -size.height / size.width, -size.width / size.height, 0, size.width, size.height};
    if (flags & kFlippedX) turned = Affine{-1, 0, 0, 1, size.width, 0} * turned;
    if (flags & kFlippedY) turned = Affine{1, 0, 0, -1, 0, size.height} * turned;
    return turned;
}

// A layer is drawn from a single tileset. Searching from the back relies on the sets standing in
// rising order of firstGid: with sets from 1 and 101, a highest number of 150 picks the second.
// Unmasked flags would make a turned tile the highest.
const TMXMapInfo::Tileset* TMXMapInfo::tilesetFor(const Layer& layer) const {
    uint32_t last = 0;
    for (uint32_t tile : layer.tiles) last = std::max(last, tile & ~kFlags);
    for (size_t k = tilesets.size(); k-- > 0;)
        if (last >= tilesets[k].firstGid) return &tilesets[k];
    return nullptr;
}

// --- shown as it is

TMXTiledMap* TMXTiledMap::create(const std::string& file) {
    TMXMapInfo* info = TMXMapInfo::load(file);
    if (!info) return nullptr;
    auto* map = autoreleased(new TMXTiledMap());
    map->m_map = info;
    int number = 0;
    for (auto& layer : info->layers) {
        // Hidden layers get no node and use up no number, so getLayer has nothing to find for
        // them.
        if (!layer.visible) continue;
        auto* node = autoreleased(new TMXLayer());
        node->m_map = info;
        // Points into the info's vector, as does m_tileset; the layers and tilesets must not be
        // added to or removed while nodes use them.
        node->m_layer = &layer;
        // A copy, so that setTileGID changes this node and not the numbers shared through the
        // info.
        node->m_tiles.assign(layer.tiles.begin(), layer.tiles.end());
        node->m_tileset = info->tilesetFor(layer);
        // An empty layer has no highest number to choose by; the first set lets tiles that are put
        // in later show up.
        if (!node->m_tileset && !info->tilesets.empty()) node->m_tileset = &info->tilesets[0];
        if (node->m_tileset)
            node->m_texture =
                TextureCache::getInstance().addImage(FileUtils::getInstance().fullPathFromRelativeFile(node->m_tileset->image, file));
        node->setName(layer.name);
        node->setOpacity(layer.opacity);
        node->setContentSize({float(layer.width) * info->tileSize.width, float(layer.height) * info->tileSize.height});
        map->setContentSize({std::max(map->getContentSize().width, node->getContentSize().width),
                             std::max(map->getContentSize().height, node->getContentSize().height)});
        map->addChild(node, number, number);
        ++number;
    }
    return map;
}

TMXLayer* TMXTiledMap::getLayer(const std::string& name) const { return childOf<TMXLayer>(this, name); }

static int indexOf(const TMXMapInfo::Layer& layer, Vec2 tile, size_t count) {
    int x = int(std::floor(tile.x)), y = int(std::floor(tile.y));
    return x >= 0 && y >= 0 && x < layer.width && y < layer.height && count > 0 ? x + y * layer.width : -1;
}

uint32_t TMXLayer::getTileGIDAt(Vec2 tile) const {
    int index = indexOf(*m_layer, tile, m_tiles.size());
    return index < 0 ? 0 : m_tiles[index] & ~TMXMapInfo::kFlags;
}

// Outside the layer nothing happens. The tileset isn't chosen again, so a number below its
// firstGid leaves the place blank. getTileGIDAt drops the flags, so writing its result back needs
// them passed again to keep a tile turned.
void TMXLayer::setTileGID(uint32_t gid, Vec2 tile, uint32_t flags) {
    int index = indexOf(*m_layer, tile, m_tiles.size());
    if (index >= 0) m_tiles[index] = gid | flags;
}

Vec2 TMXLayer::getPositionAt(Vec2 tile) const {
    return TMXMapInfo::positionOf(m_map->orientation, m_map->tileSize, m_layer->width, m_layer->height, int(tile.x), int(tile.y));
}

void TMXLayer::draw(Renderer& renderer, const Affine& transform) {
    // A texture is set only along with a tileset, so this also covers the uses of m_tileset below.
    if (!m_texture || getDisplayedOpacity() == 0) return;
    uint32_t color = packColor(getDisplayedColor(), getDisplayedOpacity());
    Size whole = m_texture->getContentSize();
    for (size_t i = 0; i < m_tiles.size(); ++i) {
        uint32_t gid = m_tiles[i] & ~TMXMapInfo::kFlags, flags = m_tiles[i] & TMXMapInfo::kFlags;
        // Skips empty places and tiles of earlier sets; in rectForGid their index would come out
        // below zero.
        if (gid < m_tileset->firstGid) continue;
        // The position comes from the map's tile size, the extent from the tileset's, so larger
        // tiles reach up and to the right of their place.
        Rect place{getPositionAt({float(i % m_layer->width), float(i / m_layer->width)}), m_tileset->tileSize};
        if (!renderer.isVisible(transform.bounds(place))) continue;
        Rect rect = m_tileset->rectForGid(gid, whole);
        Rect part{
            rect.origin.x / whole.width, rect.origin.y / whole.height, rect.size.width / whole.width, rect.size.height / whole.height};
        // Applied from right to left: turned within its own box, moved to its place, then put
        // through the node's transform. Turning never leaves the box, so the visibility test above
        // could use the place as it is.
        renderer.quad({m_texture, nullptr, kBlendNormal, nullptr},
                      transform * Affine{1, 0, 0, 1, place.origin.x, place.origin.y} * TMXMapInfo::turn(flags, place.size),
                      {{}, place.size},
                      part,
                      color);
    }
}
