/*
 * Lays a random connected patch of floor on a grid, picks a picture for each cell and spreads the
 * flags. generateNewMaze drives it: growPatch draws the places, TiledFourCell turns them into
 * pieces, and the result stays in the public maps until the findings reach another group of five.
 */
#include "MazeController.h"
#include "engine/base/random.h"
#include "records/world/TiledFourCell.h"
#include <utility>
#include <vector>

constexpr int kMazeColumns = 100, kMazeMiddle = 50;

MazeController* MazeController::getInstance() {
    static MazeController instance;
    return &instance;
}

// Places count from 1, row by row: 5051 is the middle at (0, 0), 5052 lies at (68, -34) and 5151
// at (-68, -34).
Vec2 MazeController::getRealPosByIndex(int index) {
    const int x = (index - 1) % kMazeColumns - kMazeMiddle, y = (index - 1) / kMazeColumns - kMazeMiddle;
    return Vec2((x - y) * 68, -(x + y) * 34);
}

// An upright strip on the screen.
static bool isInMazeRegion(int index) {
    const int column = (index - 1) % kMazeColumns - 45, y = (index - 1) / kMazeColumns;
    // Column 0 has rows 46 and 47, column 1 has 45 to 48; from column 2 on there are six each,
    // shifted by one row per column: 44 to 49, then 45 to 50.
    const int first = column <= 2 ? 46 - column : column + 42;
    return column >= 0 && column < 10 && y >= first && y < first + std::min(2 * column + 2, 6);
}

std::set<int> MazeController::growPatch() const {
    std::set<int> patch;
    std::vector<int> candidates{kMazeMiddle * kMazeColumns + kMazeMiddle + 1};
    // A place can be a candidate several times, as only the patch is checked for it. Drawing it
    // again uses up a turn, so the patch may end with fewer than 30 places.
    for (int count = 0; count < 30 && !candidates.empty(); ++count) {
        const auto picked = candidates.begin() + randomInt(0, int(candidates.size()) - 1);
        const int index = *picked;
        candidates.erase(picked);
        patch.insert(index);
        for (int step : {-1, 1, -kMazeColumns, kMazeColumns})
            if (!patch.contains(index + step) && isInMazeRegion(index + step)) candidates.push_back(index + step);
    }
    return patch;
}

void MazeController::generateNewMaze(int findings) {
    // Set before the early return, since the flag moves with each finding: 7 findings mean flag 3
    // of cycle 1.
    openIdx = findings % kFlags + 1;
    if (m_mazeCycle == findings / kFlags) return;
    m_mazeCycle = findings / kFlags;
    pieceMap.clear();
    flagMap.clear();
    std::map<int, TiledFourCell> cells;
    for (int index : growPatch()) TiledFourCell::mark(cells, index, kMazeColumns);
    std::vector<int> inner, edge;
    for (auto& [index, cell] : cells) {
        pieceMap[index] = cell.piece(randomInt(0, 1));
        (cell.getiTotalNum() == TiledFourCell::kFull ? inner : edge).push_back(index);
    }
    // Flags stand on whole floor where there is enough of it.
    for (std::vector<int>* places : {&inner, &edge}) {
        while (places->size() + flagMap.size() > kFlags) places->erase(places->begin() + randomInt(0, int(places->size()) - 1));
        // Numbers run on from the first list to the second: with 2 inner places the edge is cut to
        // 3, which become flags 3 to 5.
        for (int index : *places) flagMap.emplace(int(flagMap.size()) + 1, index);
    }
}
