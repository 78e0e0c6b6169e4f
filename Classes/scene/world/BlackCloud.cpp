/*
 * Covers maps with two kinds of cloud. The fog reads its stored cells in init and replays each
 * through setFogAroundPt, the step that openFog uses for new ones; it merges corner bits in
 * m_cells, picks the tile to show and stores cells that have become full. checkFog and
 * getFogOpenPercent go by the stored cells, not by the tiles. The cloud layer places its children
 * anew at each visit, from where its grandparent stands.
 */
#include "BlackCloud.h"
#include "Ext/shorthands.h"
#include "controller/city/FogController.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"

bool BlackCloud::init(const std::string& key, int openWidth, int openHeight) {
    m_map = TMXTiledMap::create("cloud2.tmx");
    if (!Layer::init() || !m_map || !(m_clouds = m_map->getLayer("cloudLayer"))) return false;
    m_key = key;
    m_openSize = {float(openWidth), float(openHeight)};
    m_map->setScale(0.5f);
    addChild(m_map, 1);
    // The key and the open size must be set by now, as the replay uses both. It runs over a copy,
    // so storing cells on the way doesn't disturb it.
    for (Vec2 cell : openCells()) setFogAroundPt(cell);
    return true;
}

std::vector<Vec2> BlackCloud::openCells() const {
    std::vector<Vec2> cells;
    const std::string stored = FogController::getFogOpenArea(m_key);
    for (std::string_view cell : splitText(stored, ","))
        if (const auto numbers = splitText(cell, "_"); numbers.size() == 2) cells.emplace_back(toInt(numbers[0]), toInt(numbers[1]));
    return cells;
}

Vec2 BlackCloud::getMapTiledPos(Vec2 point) const {
    const Size cell = cellSize();
    const float top = cell.height * m_map->getMapSize().height;
    // Rows count from the top, while y grows upward. Truncation goes toward zero, so the first
    // half cell gives 0 and not -1.
    return {std::trunc(point.x / cell.width - 0.5f), std::trunc((top - point.y) / cell.height - 0.5f)};
}

void BlackCloud::openFog(Vec2 point, int radius) {
    const Vec2 centre = getMapTiledPos(point);
    // The steps allowed along both axes together, in whole-number division: radius 1 gives 0, the
    // centre alone; radius 2 gives 1, a cross of five cells; radius 5 gives 5, a diamond whose
    // tips the loops cut off.
    const int reach = radius + ((2 * radius - 1) / 3 - 1) / 2 - 1;
    for (int i = 1 - radius; i < radius; ++i)
        for (int j = 1 - radius; j < radius; ++j)
            if (std::abs(i) + std::abs(j) <= reach) setFogAroundPt(centre + Vec2(i, j));
}

void BlackCloud::setFogAroundPt(Vec2 cell) {
    // The corners of the nine cells that touch the middle one, row by row from the top.
    constexpr int corners[] = {4, 4 | 8, 8, 4 | 1, TiledFourCell::kFull, 8 | 2, 1, 1 | 2, 2};
    const Size map = m_map->getMapSize();
    if (cell.x < 0 || cell.y >= map.height || cell.x >= map.width - m_openSize.width / 2 || cell.y < map.height - m_openSize.height / 2)
        return;
    for (int i = 0; i < 9; ++i) {
        const int x = int(cell.x) + i % 3 - 1, y = int(cell.y) + i / 3 - 1;
        if (x < 0 || y < 0 || x >= map.width || y >= map.height) continue;
        TiledFourCell& touched = m_cells[{x, y}];
        touched.set(corners[i]);
        const int sum = touched.getiTotalNum();
        // The low two bits choose the group of four and the high two the place in it: corners 4
        // and 8 make 12, which is tile 0 * 4 + 3 + 1 = 4.
        m_clouds->setTileGID(sum % 4 * 4 + sum / 4 + 1, Vec2(x, y));
        if (sum == TiledFourCell::kFull) FogController::saveFogOpenArea(m_key, fmt::format("{}_{}", x, y));
    }
}

bool BlackCloud::checkFog(int x, int y) const {
    const Size size = cellSize();
    return std::ranges::any_of(openCells(), [&](Vec2 cell) {
        return Rect({cell.x * size.width, (m_map->getMapSize().height - cell.y - 1) * size.height}, size * 2).containsPoint(Vec2(x, y));
    });
}

int BlackCloud::getFogOpenPercent(int total) const {
    // Four cells count as one opening: 25 stored of 400 give 25 * 100 / 100 = 25. Below 4 the
    // divisor would be 0.
    if (total >= 4) return int(openCells().size()) * 100 / (total / 4);
    logWarn("a fog of {} cells has no share that is open", total);
    return 0;
}

void CloudLayer::addCloud(Node* cloud, Vec2 ratio, Vec2 offset) {
    addChild(cloud);
    m_clouds.push_back({cloud, ratio, offset});
}

void CloudLayer::visit(Renderer& renderer, const Affine& parent, bool parentMoved) {
    if (Node* map = getParent() ? getParent()->getParent() : nullptr) {
        // The point that is looked at, with its sign turned. A cloud with offset 300 and ratio 0.5
        // stands at 300 when the view is there; with the view at 400 it goes to (-400 + 300) * 0.5
        // + 300 = 250.
        const Vec2 camera = (map->getPosition() - Vec2(window()) / 2) / map->getScale();
        for (auto& [node, ratio, offset] : m_clouds)
            node->setPosition((camera.x + offset.x) * ratio.x + offset.x, (camera.y + offset.y) * ratio.y + offset.y);
    }
    Node::visit(renderer, parent, parentMoved);
}
