#include "linePath.h"
#include <algorithm>
#include <cstdlib>

std::vector<std::vector<PathLine>> linePath(int column, const std::vector<PathEnd>& ends) {
    std::vector<std::vector<PathLine>> steps;
    const auto add = [&](size_t step, const PathLine& line) {
        if (steps.size() <= step) steps.resize(step + 1);
        const auto isSame = [&](const PathLine& other) {
            return other.startColumn == line.startColumn && other.startLevel == line.startLevel && other.endColumn == line.endColumn &&
                   other.endLevel == line.endLevel;
        };
        if (std::ranges::none_of(steps[step], isSame)) steps[step].push_back(line);
    };
    for (const PathEnd& end : ends) {
        const int by = end.column < column ? -1 : 1;
        size_t step = 0;
        add(step++, {column, 0, column, 1, end.lit});
        for (int at = column; at != end.column; at += by) add(step++, {at, 1, at + by, 1, end.lit});
        add(step, {end.column, 1, end.column, 2, end.lit});
    }
    return steps;
}
