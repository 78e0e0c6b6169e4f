/*
 * Adapts a table that knows only rows to one that deals in items. The table serves the base
 * privately as source and delegate, and passes the questions on to a public source and the taps
 * and scrolling to a public delegate. Item numbers run through the rows: with three in each, row 2
 * begins at item 6. Both objects are plain pointers, so their owner has to keep them alive or set
 * them to null.
 */
#pragma once
// A list whose rows hold several grid cells side by side. The window gives the number of rows, the cells in each, their size, and fills
// one for each item.
#include "engine/ui/table_view.h"

class CCMultiColTableView;
// Turns round the order of the rows, not that of the cells within one.
enum CCTableViewHorizontalFillOrder { leftToRight = 0, lastRowFirst = 1 };

// Numbers and sizes are asked for anew whenever a row is built, so the answers must agree with
// each other until the table is loaded again.
class CCMultiColTableViewDataSource {
public:
    virtual ~CCMultiColTableViewDataSource() = default;
    virtual TableViewCell* gridAtIndex(CCMultiColTableView* table,
                                       int item) = 0;  // takes one of `dequeueGrid` where there is one; null: an empty place
    // Rounded up by the source: ten items with three in a row need 4.
    virtual int numberOfCellsInTableView(CCMultiColTableView* table) = 0;  // rows, not items
    virtual int numberOfGridsInCell(CCMultiColTableView* table) = 0;
    // One size for all cells; a row's size is this times the number in it.
    virtual Size gridSizeForTable(CCMultiColTableView* table) = 0;
};

class CCMultiColTableViewDelegate : public TableViewDelegate {
public:
    // The item's number is the cell's index, set when its row was filled.
    virtual void gridTouched(CCMultiColTableView*, TableViewCell* /*grid*/) {}
};

class CCMultiColTableView : public TableView, private TableViewDataSource, private TableViewDelegate {
public:
    static CCMultiColTableView* create(CCMultiColTableViewDataSource* source, Size viewSize, Node* container = nullptr);

    virtual CCMultiColTableViewDataSource* getMultiTableViewDataSource() const { return m_source; }
    virtual void setMultiTableViewDataSource(CCMultiColTableViewDataSource* source) { m_source = source; }
    virtual CCMultiColTableViewDelegate* getMultiColTableViewDelegate() const { return m_delegate; }
    virtual void setMultiColTableViewDelegate(CCMultiColTableViewDelegate* delegate) { m_delegate = delegate; }
    virtual CCTableViewHorizontalFillOrder getHorizontalFillOrder() const { return m_horizontalOrder; }
    virtual void setHorizontalFillOrder(CCTableViewHorizontalFillOrder order) { m_horizontalOrder = order; }
    TableViewCell* dequeueGrid();

    void onTouchEnded(Touch* touch, Event* event) override;
    using TableView::tableCellSizeForIndex;

private:
    // Without a source there are no rows, so tableCellAtIndex, which uses the source unchecked,
    // has nothing to build.
    int numberOfCellsInTableView(TableView*) override { return m_source ? m_source->numberOfCellsInTableView(this) : 0; }
    Size cellSizeForTable(TableView*) override;
    TableViewCell* tableCellAtIndex(TableView*, int index) override;
    void tableCellTouched(TableView*, TableViewCell* row) override;
    void scrollViewDidScroll(ScrollView*) override;

    // Not owned, like the delegate below.
    CCMultiColTableViewDataSource* m_source = nullptr;
    CCMultiColTableViewDelegate* m_delegate = nullptr;
    CCTableViewHorizontalFillOrder m_horizontalOrder = leftToRight;
    // Cells from rows that were filled anew, waiting for dequeueGrid.
    std::vector<CCSafeObject<TableViewCell>> m_gridQueue;
    // Set only while onTouchEnded runs.
    CCSafeObject<Touch> m_lastTouch;
};
