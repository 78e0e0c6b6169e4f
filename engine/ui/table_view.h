#pragma once
// A list whose rows are made only while they are in sight, and used again for others.
#include "engine/ui/scroll_view.h"

class TableViewCell : public Node {
public:
    static TableViewCell* create() { return createNode<TableViewCell>(); }
    int getIdx() const { return m_index; }
    void setIdx(int index) { m_index = index; }
    virtual void reset() { m_index = -1; }  // out of sight, waits for its next use

private:
    friend class TableView;
    int m_index = -1;
};

class TableViewDelegate : public ScrollViewDelegate {
public:
    virtual void tableCellTouched(TableView*, TableViewCell*) {}  // a touch that didn't scroll
    virtual void tableCellWillRecycle(TableView*, TableViewCell*) {}
};

class TableViewDataSource {
public:
    virtual ~TableViewDataSource() = default;
    virtual int numberOfCellsInTableView(TableView* table) = 0;
    virtual TableViewCell* tableCellAtIndex(TableView* table, int index) = 0;  // takes one of `dequeueCell` where there is one; null: none
    virtual Size cellSizeForTable(TableView*) { return {}; }
    virtual Size tableCellSizeForIndex(TableView* table, int) { return cellSizeForTable(table); }
};

class TableView : public ScrollView {
public:
    enum VerticalFillOrder { topDown = 0, bottomUp = 1 };
    static TableView* create(TableViewDataSource* source, Size viewSize, Node* container = nullptr);
    bool initWithViewSize(Size viewSize, Node* container) override;

    void setDataSource(TableViewDataSource* source) { m_source = source; }
    void setDelegate(TableViewDelegate* delegate) { m_delegate = delegate; }
    VerticalFillOrder getVerticalFillOrder() const { return m_order; }
    void setViewSize(Size size) override;

    // The same rows stay in sight, as far as the list still reaches; `false` begins at its start.
    virtual void reloadData(bool keepPlace = true);
    float viewStart();  // how far the list's start has left the view
    void setViewStart(float points);
    void insertCellAtIndex(int index);
    void removeCellAtIndex(int index);            // after the source dropped it; the others stay where they are
    TableViewCell* cellAtIndex(int index) const;  // null: out of sight
    TableViewCell* dequeueCell();                 // null: make one
    virtual Size tableCellSizeForIndex(int index);

    void onTouchEnded(Touch*, Event*) override;

    // --- for features to come; nobody uses these yet
    void setVerticalFillOrder(VerticalFillOrder order) { m_order = order; }

protected:
    static TableViewCell* takeFirst(std::vector<CCSafeObject<TableViewCell>>& waiting);  // null: none waits
    void scrolled() override;
    void measure();  // all rows, and the content's size

private:
    struct Row {
        int index;
        CCSafeObject<TableViewCell> cell;
    };  // the source may have no cell for it
    float lengthOf(Size size) const { return getDirection() == horizontal ? size.width : size.height; }
    float startOf(int index) const { return index > 0 ? m_ends[index - 1] : 0; }
    bool sourceHas(int index) {
        return m_source && index < m_source->numberOfCellsInTableView(this);
    }  // it may have shrunk since the last reload
    void put(const Row& row);
    void shift(int index, int by);  // a row came or went there
    void fill();                    // makes what came into sight, takes back what left it
    void recycle(Row& row);
    int indexAt(Vec2 contentPoint) const;  // -1: none

    TableViewDataSource* m_source = nullptr;
    TableViewDelegate* m_delegate = nullptr;
    VerticalFillOrder m_order = topDown;
    std::vector<float> m_ends;                           // of the rows, from the list's start
    std::vector<Row> m_shown;                            // by index
    std::vector<CCSafeObject<TableViewCell>> m_waiting;  // the oldest first
    bool m_loaded = false, m_filling = false;
};
