#pragma once
// The lines from a skill to those that it leads to: down, along, and down again, as unit pieces of a grid. What several links share is
// drawn once, and lit as the first of them is.
#include <vector>

struct PathLine {
    int startColumn, startLevel, endColumn, endLevel;  // level 0: the skill, 1: where it branches, 2: the row below
    bool lit;
    bool isLevel() const { return startLevel == endLevel; }
};
struct PathEnd {
    int column;
    bool lit;
};
std::vector<std::vector<PathLine>> linePath(int column, const std::vector<PathEnd>& ends);  // step by step, from the skill outwards
