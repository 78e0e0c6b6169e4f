#pragma once
// A cell whose four corners belong to an area or not. Their sum names the picture that shows the area's edge there.
#include <map>

class TiledFourCell {
public:
    enum Corner { rightTop = 1, leftTop = 2, rightBottom = 4, leftBottom = 8 };
    static constexpr int kFull = 15;

    void set(int corners) { m_corners |= corners; }
    int getiTotalNum() const { return m_corners; }
    // Land has a second picture of each straight edge, numbered from 16.
    int piece(bool second) const {
        constexpr int straight[] = {3, 5, 10, 12};
        for (int i = 0; i < 4; ++i)
            if (second && m_corners == straight[i]) return 16 + i;
        return m_corners;
    }

    // Lights a corner of each of the four cells that meet at a place of a grid.
    static void mark(std::map<int, TiledFourCell>& cells, int index, int columns) {
        cells[index].set(rightBottom);
        cells[index + 1].set(leftBottom);
        cells[index + columns].set(rightTop);
        cells[index + columns + 1].set(leftTop);
    }

private:
    int m_corners = 0;
};
