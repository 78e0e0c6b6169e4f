/*
 * Multiplies the height of a row by the screen's ratio if all rows are scaled or this one was
 * added: at 1.5, 80 becomes 120.
 */
#include "CCQJScrollView.h"

float CCQJScrollView::addCell(Node* node, float height) {
    if (node) addChild(node);
    return height;
}

CCQJTableView* CCQJTableView::create(TableViewDataSource* source, Size viewSize, Node* container, bool) {
    auto* table = createNode<CCQJTableView>(viewSize, container);
    table->setDataSource(source);
    // After the source is set, as the rows come from it.
    table->measure();
    return table;
}

Size CCQJTableView::tableCellSizeForIndex(int row) {
    Size size = TableView::tableCellSizeForIndex(row);
    if (m_allScaled || m_scaledRows.count(row)) size.height *= screenHeightRatio();
    return size;
}
