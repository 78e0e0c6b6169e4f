#pragma once
// The plan of a ruin that is being searched: a random patch of floor with five flags, one for each finding. Every five findings have
// a plan of their own.
#include "engine/base/geometry.h"
#include <map>
#include <set>

class MazeController {
public:
    static constexpr int kFlags = 5;
    static MazeController* getInstance();

    void generateNewMaze(int findings);  // keeps the plan while the findings are of the same five
    static Vec2 getRealPosByIndex(int index);

    std::map<int, int> pieceMap;  // place on the grid -> number of its picture
    std::map<int, int> flagMap;   // 1 to 5 -> place
    int openIdx = -1;             // the flag that the troops are at

private:
    std::set<int> growPatch() const;
    int m_mazeCycle = -1;
};
