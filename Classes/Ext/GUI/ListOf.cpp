#include "ListOf.h"
#include "LayoutView.h"

static constexpr float kPullForMore = 30;  // points past the end

ListBase::~ListBase() {
    if (!m_table) return;
    m_table->setDataSource(nullptr);
    m_table->setDelegate(nullptr);
    if (auto* grid = dynamic_cast<CCMultiColTableView*>(m_table.get())) {
        grid->setMultiTableViewDataSource(nullptr);
        grid->setMultiColTableViewDelegate(nullptr);
    }
}

void ListBase::make(Node* area, Size cell, std::function<void(int)> tapped, ListOptions options) {
    if (m_table) m_table->removeFromParent();
    m_options = std::move(options);
    m_options.columns = std::max(m_options.columns, 1);
    m_tapped = std::move(tapped);
    m_cell = cell;
    m_openGroup = -1;
    if (m_options.growsWithScreen && !m_options.horizontal) m_cell.height *= ScrollView::screenHeightRatio();
    Size view = area->getContentSize();
    if (m_options.columns > 1) {
        auto* grid = CCMultiColTableView::create(this, view);
        grid->setMultiColTableViewDelegate(this);
        m_table = grid;
    } else {
        m_table = TableView::create(this, view);
        m_table->setDelegate(this);
    }
    m_table->setDirection(m_options.horizontal ? ScrollView::horizontal : ScrollView::vertical);
    area->addChild(m_table);

    m_headings.reset();
    if (!m_options.openLengthOf) return;
    m_headings.emplace(m_table).on("total.tmp.info.select", [this](TableViewCell* heading) {
        const int index = heading->getIdx();
        if (shownCell(index) == heading) setOpenGroup(index == m_openGroup ? -1 : index);  // else another list's
    });
}

void ListBase::showCount(int count, bool keepPlace) {
    m_count = count;
    if (m_openGroup >= count) m_openGroup = -1;
    if (m_table) m_table->reloadData(keepPlace);
}

void ListBase::refresh() {
    if (m_table) m_table->reloadData();
}

void ListBase::scrollTo(int index, bool animated) {
    if (!m_table || index < 0 || index >= m_count) return;
    float start = 0;
    for (int row = 0; row < index / m_options.columns; ++row) start += lengthOf(row);
    Vec2 offset = m_options.horizontal ? Vec2(-start, 0) : Vec2(0, m_table->minContainerOffset().y + start);
    m_table->setContentOffset(m_table->clampedOffset(offset), animated);
}

void ListBase::setOpenGroup(int index) {
    m_openGroup = index >= 0 && index < m_count ? index : -1;
    refresh();
    if (!m_table || m_openGroup < 0) return;
    Node* group = shownCell(index);
    const Rect view({}, m_table->getViewSize()),
        box = group ? Rect(group->getPosition() + m_table->getContentOffset(), group->getContentSize()) : Rect();
    if (!group || !view.containsPoint(box.origin) || !view.containsPoint(box.origin + Vec2(box.size))) scrollTo(index, false);
}

TableViewCell* ListBase::shownCell(int index) const {
    TableViewCell* row = m_table && index >= 0 ? m_table->cellAtIndex(index / m_options.columns) : nullptr;
    if (!row || m_options.columns == 1) return row;
    const size_t place = index % m_options.columns;
    return place < row->getChildrenCount() ? static_cast<TableViewCell*>(row->getChildren()[place].get()) : nullptr;
}

TableViewCell* ListBase::filled(TableViewCell* cell, int index) {
    if (!cell) cell = makeCell();
    fill(cell, index);
    return cell;
}

TableViewCell* ListBase::tableCellAtIndex(TableView* table, int index) {
    return index < m_count ? filled(table->dequeueCell(), index) : nullptr;
}

TableViewCell* ListBase::gridAtIndex(CCMultiColTableView* table, int index) {
    if (index >= m_count) return nullptr;
    TableViewCell* grid = filled(table->dequeueGrid(), index);
    grid->setContentSize(m_cell);  // a tap belongs to its place, whatever its layout covers
    return grid;
}

float ListBase::lengthOf(int index) const {
    const auto& own = index == m_openGroup && m_options.openLengthOf ? m_options.openLengthOf : m_options.lengthOf;
    if (!own || m_options.columns > 1) return m_options.horizontal ? m_cell.width : m_cell.height;
    return own(index) * (m_options.growsWithScreen && !m_options.horizontal ? ScrollView::screenHeightRatio() : 1);
}

Size ListBase::tableCellSizeForIndex(TableView*, int index) {
    return m_options.horizontal ? Size(lengthOf(index), m_cell.height) : Size(m_cell.width, lengthOf(index));
}

void ListBase::tableCellTouched(TableView*, TableViewCell* cell) {
    int index = cell->getIdx();
    if (!m_tapped || index < 0 || index >= m_count || isClosing(m_table)) return;
    auto tapped = m_tapped;  // the window may make its list anew
    tapped(index);
}

void ListBase::scrollViewDidScroll(ScrollView* view) {
    if (!view->isDragging()) m_asked = false;
    if (!m_options.more || m_asked || !view->isDragging() || isClosing(view)) return;
    Vec2 pulled = view->getContentOffset() - view->clampedOffset(view->getContentOffset());
    if ((m_options.horizontal ? -pulled.x : pulled.y) <= kPullForMore) return;
    m_asked = true;
    auto more = m_options.more;
    more();
}
