#include "WorldMapGenerater.h"
#include "records/world/TiledFourCell.h"
#include <algorithm>

namespace generated {
constexpr int kSide = 1201, kTiles = kSide * kSide, kBlock = 60;
constexpr int kLastBase = 4, kCentreKind = 3, kPaving = 81;
constexpr int firstCodes[] = {5, 24, 43, 62};  // of each kind of land

static int indexAt(int x, int y) { return x + y * kSide + 1; }
static bool isInner(int x, int y) { return x >= 1 && y >= 1 && x < kSide - 1 && y < kSide - 1; }
static bool isOpen(int code) { return code <= kLastBase || (code >= firstCodes[1] && code < firstCodes[kCentreKind]); }
}

// In each block, at so many points.
template <class F> void WorldMapGenerater::scatter(int least, int more, F atPoint) {
    using namespace generated;
    for (int left = 1; left < kSide; left += kBlock)
        for (int top = 1; top < kSide; top += kBlock)
            for (int count = least + roll(more); count > 0; --count) {
                const int x = left + roll(kBlock), y = top + roll(kBlock);
                atPoint(x, y);
            }
}

void WorldMapGenerater::generateMap() {
    initMap();
    addRelicToMap(600, 600, 52, 52);
    for (int kind = 0; kind < generated::kCentreKind; ++kind) {
        std::set<int> chosen;
        scatter(5, 6, [&](int x, int y) { addTileFourCells(x, y, 3 + roll(47), chosen); });
        addTileFourLand(kind, chosen);
    }
    addMoutains();
    addLandDecoration();
}

void WorldMapGenerater::initMap() {
    decoration.assign(generated::kTiles + 1, 0);
    terrain = decoration;
    for (uint8_t& code : terrain) code = uint8_t(1 + roll(generated::kLastBase));
}

void WorldMapGenerater::addRelicToMap(int x, int y, int width, int height) {
    std::set<int> chosen;
    for (int i = 0; i < width * height; ++i) chosen.insert(generated::indexAt(x - width / 2 + i % width, y - height / 2 + i / width));
    addTileFourLand(generated::kCentreKind, chosen);
    for (int i = 0; i < 7 * 7; ++i) terrain[generated::indexAt(x - 3 + i % 7, y - 3 + i / 7)] = generated::kPaving;
}

void WorldMapGenerater::addTileFourLand(int kind, const std::set<int>& chosen) {
    std::map<int, TiledFourCell> cells;
    for (int index : chosen) TiledFourCell::mark(cells, index, generated::kSide);
    for (auto& [index, cell] : cells) {
        if (index > generated::kTiles) break;
        terrain[index] = uint8_t(generated::firstCodes[kind] + cell.piece(roll(2)) - 1);
        if (kind == 0 && cell.getiTotalNum() == TiledFourCell::kFull && roll(20) == 0) decoration[index] = 137;
    }
}

bool WorldMapGenerater::mayJoin(int index, const std::set<int>& chosen) const {
    using namespace generated;
    if (!isInner((index - 1) % kSide, (index - 1) / kSide)) return false;
    for (int i = 0; i < 9; ++i)
        if (const int near = index + (i / 3 - 1) * kSide + i % 3 - 1; chosen.contains(near) || terrain[near] > kLastBase) return false;
    return true;
}

void WorldMapGenerater::addTileFourCells(int x, int y, int size, std::set<int>& chosen) {
    std::set<int> taken;
    std::vector<int> candidates;
    auto offer = [&](int index) {
        if (!taken.contains(index) && mayJoin(index, chosen)) candidates.push_back(index);
    };
    offer(generated::indexAt(x, y));
    for (; size > 0 && !candidates.empty(); --size) {
        const auto picked = candidates.begin() + roll(int(candidates.size()));
        const int index = *picked;
        candidates.erase(picked);
        taken.insert(index);
        for (int step : {-1, 1, -generated::kSide, generated::kSide}) offer(index + step);
    }
    chosen.merge(taken);
}

void WorldMapGenerater::addMountain(int x, int y) {
    using namespace generated;
    if (!isInner(x, y)) return;
    const int index = indexAt(x, y), parts[] = {index, index - 1, index - kSide - 1, index - kSide};
    if (std::ranges::any_of(parts, [&](int part) { return decoration[part] != 0; })) return;
    if (std::ranges::none_of(parts, [&](int part) { return isOpen(terrain[part]); })) return;
    int code = 99 + 4 * roll(3);
    for (int part : parts) decoration[part] = uint8_t(code++);
}

void WorldMapGenerater::addMoutains() {
    scatter(5, 6, [this](int x, int y) {
        addMountain(x, y);
        for (auto [right, down] : {std::pair{2, 0}, {2, 2}, {0, 2}})
            if (roll(2)) addMountain(x + right, y + down);
    });
}

void WorldMapGenerater::addLandDecoration() {
    scatter(450, 300, [this](int x, int y) {
        const int index = generated::indexAt(x, y);
        if (!decoration[index] && generated::isOpen(terrain[index])) decoration[index] = uint8_t(125 + roll(roll(4) == 3 ? 12 : 5));
    });
}
