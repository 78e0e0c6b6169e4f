#include "table_view.h"
#include <algorithm>

TableView* TableView::create(TableViewDataSource* source, Size viewSize, Node* container) {
    auto* table = createNode<TableView>(viewSize, container);
    table->m_source = source;
    return table;
}

bool TableView::initWithViewSize(Size viewSize, Node* container) {
    setDirection(vertical);
    return ScrollView::initWithViewSize(viewSize, container);
}

void TableView::setViewSize(Size size) {
    if (m_loaded && size == getViewSize()) return;
    const float start = m_loaded ? viewStart() : 0;
    ScrollView::setViewSize(size);
    if (m_loaded) setViewStart(start);
}

Size TableView::tableCellSizeForIndex(int index) { return m_source ? m_source->tableCellSizeForIndex(this, index) : Size(); }

// --- places

void TableView::measure() {
    int count = m_source ? std::max(0, m_source->numberOfCellsInTableView(this)) : 0;
    m_ends.resize(count);
    float end = 0;
    for (int i = 0; i < count; ++i) m_ends[i] = end += lengthOf(tableCellSizeForIndex(i));
    const Size view = getViewSize();
    const float top = minContainerOffset().y;
    setContentSize(getDirection() == horizontal ? Size(end, view.height) : Size(view.width, end));
    if (getDirection() == vertical && m_order == topDown) shiftGlide(minContainerOffset().y - top);
}

float TableView::viewStart() {
    if (getDirection() == horizontal) return -getContentOffset().x;
    return m_order == topDown ? getContentOffset().y - minContainerOffset().y : -getContentOffset().y;
}

void TableView::setViewStart(float start) {
    Vec2 offset = getContentOffset();
    if (getDirection() == horizontal) offset.x = -start;
    else offset.y = m_order == topDown ? minContainerOffset().y + start : -start;
    getContainer()->setPosition(clampedOffset(offset));
    scrolled();
}

void TableView::put(const Row& row) {
    if (!row.cell) return;
    row.cell->setIdx(row.index);
    if (getDirection() == horizontal) row.cell->setPosition(startOf(row.index), 0);
    else row.cell->setPosition(0, m_order == topDown ? getContentSize().height - m_ends[row.index] : startOf(row.index));
}

int TableView::indexAt(Vec2 point) const {
    float along = getDirection() == horizontal ? point.x : m_order == topDown ? getContentSize().height - point.y : point.y;
    auto end = std::upper_bound(m_ends.begin(), m_ends.end(), along);
    return along < 0 || end == m_ends.end() ? -1 : int(end - m_ends.begin());
}

// --- rows

void TableView::recycle(Row& row) {
    if (!row.cell) return;
    if (m_delegate) m_delegate->tableCellWillRecycle(this, row.cell);
    row.cell->reset();
    // What turns or glows in it goes on when it comes back.
    row.cell->removeFromParentAndCleanup(false);
    m_waiting.push_back(std::move(row.cell));
}

TableViewCell* TableView::takeFirst(std::vector<CCSafeObject<TableViewCell>>& waiting) {
    if (waiting.empty()) return nullptr;
    CCSafeObject<TableViewCell> cell = std::move(waiting.front());
    waiting.erase(waiting.begin());
    cell->retain();
    return autoreleased(cell.get());
}
TableViewCell* TableView::dequeueCell() { return takeFirst(m_waiting); }

void TableView::fill() {
    if (m_filling || !m_source) return;
    m_filling = true;
    float start = viewStart(), end = start + lengthOf(getViewSize());
    std::erase_if(m_shown, [&](Row& row) {
        if (m_ends[row.index] > start && startOf(row.index) < end) return false;
        recycle(row);
        return true;
    });
    int index = int(std::upper_bound(m_ends.begin(), m_ends.end(), start) - m_ends.begin());
    for (; index < int(m_ends.size()) && startOf(index) < end; ++index) {
        if (m_ends[index] <= startOf(index)) continue;  // a row of no size
        auto place = std::lower_bound(m_shown.begin(), m_shown.end(), index, [](const Row& row, int index) { return row.index < index; });
        if (place != m_shown.end() && place->index == index) continue;
        Row row{index, sourceHas(index) ? m_source->tableCellAtIndex(this, index) : nullptr};
        if (row.cell) {
            put(row);
            row.cell->setContentSize(tableCellSizeForIndex(index));
            row.cell->removeFromParentAndCleanup(false);
            getContainer()->addChild(row.cell);
        }
        m_shown.insert(place, std::move(row));
    }
    m_filling = false;
}

void TableView::scrolled() {
    fill();
    if (m_delegate) m_delegate->scrollViewDidScroll(this);
    ScrollView::scrolled();
}

void TableView::reloadData(bool keepPlace) {
    // A source that reloads while it is asked.
    if (m_filling) return;
    if (!keepPlace) stopMoving();
    float start = m_loaded && keepPlace ? viewStart() : 0;
    Size before = getContentSize();
    for (Row& row : m_shown) recycle(row);
    m_shown.clear();
    measure();
    // As long as before: whatever moves it, a finger past its end too, goes on.
    if (m_loaded && keepPlace && getContentSize() == before) return scrolled();
    m_loaded = true;
    setViewStart(start);
}

void TableView::shift(int index, int by) {
    for (Row& row : m_shown)
        if (row.index >= index) row.index += by;
    // Rows that come or go above the view don't move what is in sight.
    float start = viewStart(), before = m_ends.empty() ? 0 : m_ends.back();
    bool above = by > 0 ? startOf(index) < start : m_ends[index] <= start;
    size_t rows = m_ends.size() + by;
    measure();
    if (m_ends.size() != rows) return reloadData();  // more changed than was told
    for (Row& row : m_shown) put(row);
    if (above) start += (m_ends.empty() ? 0 : m_ends.back()) - before;
    setViewStart(start);
}

void TableView::insertCellAtIndex(int index) {
    if (!m_filling && index >= 0 && index <= int(m_ends.size())) shift(index, 1);
}

void TableView::removeCellAtIndex(int index) {
    if (m_filling || index < 0 || index >= int(m_ends.size())) return;
    std::erase_if(m_shown, [&](Row& row) {
        if (row.index != index) return false;
        recycle(row);
        return true;
    });
    shift(index, -1);
}

TableViewCell* TableView::cellAtIndex(int index) const {
    for (const Row& row : m_shown)
        if (row.index == index) return row.cell;
    return nullptr;
}

void TableView::onTouchEnded(Touch* touch, Event* event) {
    bool tap = touch->isTap() && m_touches.size() == 1 && m_touches[0] == touch && !m_touchMoved && !m_caught && holdsTouch(touch);
    CCSafeObject<TableViewCell> cell = tap ? cellAtIndex(indexAt(getContainer()->convertTouchToNodeSpace(touch))) : nullptr;
    ScrollView::onTouchEnded(touch, event);
    if (cell && m_delegate && sourceHas(cell->getIdx())) m_delegate->tableCellTouched(this, cell);
}
