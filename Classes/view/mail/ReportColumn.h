#pragma once
// Things one below the other, in an area that scrolls.
//     m_column.make(m_listContainer);
//     m_column.clear();
//     m_column.add(header), m_column.add(section, 20);
//     m_column.finish();
#include "engine/base/safe_object.h"
#include "engine/ui/scroll_view.h"

// Hangs a node from a line, by what it takes up, and answers its height.
float hang(Node* holder, Node* node, float middle, float top);
void bringIntoSight(const Node* box);  // one that opens where the area ends: until all of it is in sight

class ReportColumn {
public:
    void make(Node* area);
    void clear();
    void add(Node* node, float gap = 12);  // from wherever it was; in the middle, shown
    void addGap(float height) { m_end -= height; }
    void finish();             // the view scrolls as far as there is something, and stays where it was
    void stretch(float more);  // the last thing has grown, or shrunk: what stands above it stays in its place
    float height() const { return -m_end; }
    float width() const { return m_view->getViewSize().width; }
    ScrollView* view() const { return m_view; }

private:
    CCSafeObject<ScrollView> m_view;
    CCSafeObject<Node> m_content;
    float m_end = 0;  // y of the next thing, from 0 down
    bool m_wasFinished = false;
};
