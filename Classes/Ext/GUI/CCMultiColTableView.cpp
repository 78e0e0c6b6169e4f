/*
 * Turns a table of rows into a grid. The table is its own source and delegate: when the base asks
 * for a row, tableCellAtIndex fills it with cells from m_source, and when a row is tapped,
 * tableCellTouched finds the cell under the touch and tells m_delegate.
 */
#include "CCMultiColTableView.h"
#include "touchTests.h"

CCMultiColTableView* CCMultiColTableView::create(CCMultiColTableViewDataSource* source, Size viewSize, Node* container) {
    auto* table = createNode<CCMultiColTableView>(viewSize, container);
    table->m_source = source;
    table->setDataSource(table);
    table->setDelegate(table);
    return table;
}

TableViewCell* CCMultiColTableView::dequeueGrid() { return takeFirst(m_gridQueue); }

Size CCMultiColTableView::cellSizeForTable(TableView*) {
    if (!m_source) return {};
    Size grid = m_source->gridSizeForTable(this);
    int count = m_source->numberOfGridsInCell(this);
    // Cells of 100 by 80, three to a row, make a row of 300 by 80, or 100 by 240 in a horizontal
    // table.
    return getDirection() == horizontal ? Size(grid.width, grid.height * count) : Size(grid.width * count, grid.height);
}

TableViewCell* CCMultiColTableView::tableCellAtIndex(TableView*, int index) {
    int rows = m_source->numberOfCellsInTableView(this), count = m_source->numberOfGridsInCell(this);
    TableViewCell* row = dequeueCell();
    if (!row) row = TableViewCell::create();
    // The queue holds the old cells before the row lets go of them, so gridAtIndex can take them
    // again through dequeueGrid.
    for (auto& child : row->getChildren())
        if (auto* grid = dynamic_cast<TableViewCell*>(child.get())) m_gridQueue.emplace_back(grid);
    row->removeAllChildrenWithCleanup(false);
    row->setContentSize(cellSizeForTable(this));

    Size size = m_source->gridSizeForTable(this);
    // With 4 rows of 3, row 0 starts at item 0, or at item 9 when the last row comes first.
    int first = count * (m_horizontalOrder == leftToRight ? index : rows - index - 1);
    for (int place = 0; place < count; ++place) {
        // Ten items in 4 rows of 3 are asked for up to number 11; null for the surplus leaves the
        // place empty.
        TableViewCell* grid = m_source->gridAtIndex(this, first + place);
        if (!grid) continue;
        grid->setIdx(first + place);
        grid->setAnchorPoint({});
        if (getDirection() != horizontal) grid->setPosition(size.width * place, 0);
        else grid->setPosition(0, size.height * (getVerticalFillOrder() == bottomUp ? place : count - 1 - place));
        row->addChild(grid);
    }
    return row;
}

void CCMultiColTableView::onTouchEnded(Touch* touch, Event* event) {
    // tableCellTouched is given no touch, so it is kept here while the base handles the end of it.
    m_lastTouch = touch;
    TableView::onTouchEnded(touch, event);
    m_lastTouch = nullptr;
}

void CCMultiColTableView::tableCellTouched(TableView*, TableViewCell* row) {
    // A copy, because the delegate may change the row while the loop runs.
    auto children = row->getChildren();
    for (auto& child : children) {
        auto* grid = dynamic_cast<TableViewCell*>(child.get());
        if (grid && m_delegate && isTouchInside(grid, m_lastTouch)) m_delegate->gridTouched(this, grid);
    }
}

void CCMultiColTableView::scrollViewDidScroll(ScrollView*) {
    if (m_delegate) m_delegate->scrollViewDidScroll(this);
}
