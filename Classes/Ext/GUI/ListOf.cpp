#include "ListOf.h"
#include "Ext/notices.h"
#include "PopupViewController.h"
#include "WindowKit.h"
#include "engine/ui/control_button.h"
#include "levels.h"
#include "touchTests.h"

static constexpr float kPullForMore = 30;  // points past the end
static constexpr float kFootHeight = 64;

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
    for (Node* part : std::initializer_list<Node*>{m_table, m_note, m_spinnerPlace})
        if (part) part->removeFromParent();
    m_note = nullptr;
    m_spinnerPlace = nullptr;
    m_spares.clear();
    m_shown = false;
    m_options = std::move(options);
    m_options.columns = std::max(m_options.columns, 1);
    m_tapped = std::move(tapped);
    m_growth = m_options.growsWithScreen && !m_options.horizontal ? ScrollView::screenHeightRatio() : 1;
    m_cell = Size(cell.width, cell.height * m_growth);
    m_openGroup = -1;
    m_most = area->getContentSize().height;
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
    m_headings.emplace(m_table).on(notice::headingTapped, [this](TableViewCell* heading) {
        const int index = heading->getIdx();
        if (shownCell(index) == heading) setOpenGroup(index == m_openGroup ? -1 : index);  // else another list's
    });
}

void ListBase::showCount(int count, bool keepPlace) {
    const bool isTapped = m_table && isPointInsideNode(m_table->getParent(), popups().getTouchPoint());
    if (isTapped && count < m_count) popups().restUnderFinger();  // the next row comes up there
    const bool staysInPlace = m_options.inPlace && m_shown && count == m_count;
    m_count = count;
    if (m_openGroup >= count) m_openGroup = -1;
    if (m_table && m_options.plate) fitPlate();
    if (staysInPlace) {
        for (int index = 0; index < count; ++index)
            if (TableViewCell* cell = shownCell(index)) fill(cell, index);
    } else if (m_table) m_table->reloadData(keepPlace);
    m_shown = true;
    showEmptyText();
}

void ListBase::fitPlate() {
    float needed = 0;
    for (int i = 0; i < m_count; i += m_options.columns)
        needed += m_options.columns > 1 ? m_cell.height : tableCellSizeForIndex(m_table, i).height;
    const float height = m_count ? std::min(needed, m_most) : std::min(m_most, 140.f);
    resizeOnPlate(m_options.plate, m_table->getParent(), height);
    m_table->setViewSize({m_table->getViewSize().width, height});
}

void ListBase::setEmptyText(const std::string& key) {
    m_options.empty = key;
    showEmptyText();
}

void ListBase::showEmptyText() {
    if (m_table) showNote(m_shown && m_count == 0 && !isWaiting() ? m_options.empty : "", m_table->getViewSize().height * 0.6f);
}

void ListBase::showNote(const std::string& key, float y) {
    if (m_note) m_note->setVisible(!key.empty());
    if (key.empty() || !m_table->getParent()) return;
    const float width = m_table->getViewSize().width;
    if (!m_note) {
        m_note = CCLabelVQ::create("", 22, {width - 80, 0}, TextHAlignment::center);
        m_note->setName("m_listNote");
        m_note->setColor({0xa9, 0xb6, 0xbc});
        m_note->setAnchorPoint(kAnchorMiddle);
        m_table->getParent()->addChild(m_note);
    }
    m_note->setString(lang(key));
    m_note->setPosition(width / 2, y);
}

std::shared_ptr<Busy> ListBase::waitForRows(std::function<void()> outdated) {
    if (auto before = m_waiting.lock()) {
        before->hide();
        m_outdated();
    }
    m_outdated = std::move(outdated);
    auto busy = std::make_shared<Busy>();
    m_waiting = busy;
    if (!m_table || !m_table->getParent()) return busy;
    if (!m_spinnerPlace) m_table->getParent()->addChild(m_spinnerPlace = Node::create());
    const Size view = m_table->getViewSize();
    m_spinnerPlace->setContentSize({view.width, m_count == 0 ? view.height : kFootHeight});
    busy->show(m_spinnerPlace, -1);
    showEmptyText();
    return busy;
}

bool ListBase::isWaiting() const { return !m_waiting.expired(); }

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

void ListBase::fitScreen(float foot) {
    const Size room = m_table->getParent()->getContentSize();
    const Vec2 fromEnd = m_table->getContentOffset();
    m_table->setViewSize({room.width, std::max(0.f, room.height - foot - levelNode(kPanelLevel)->getPositionY())});
    m_table->setPositionY(foot);
    m_table->setContentOffset(m_table->clampedOffset(fromEnd));
}

void ListBase::setOpenGroup(int index) {
    m_openGroup = index >= 0 && index < m_count ? index : -1;
    refresh();
    if (m_openGroup >= 0 && !isInSight(index)) scrollTo(index, false);
}

bool ListBase::isInSight(int index) const {
    const Node* cell = shownCell(index);
    if (!cell) return false;
    const Rect view({}, m_table->getViewSize()), box(cell->getPosition() + m_table->getContentOffset(), cell->getContentSize());
    return view.containsPoint(box.origin) && view.containsPoint(box.origin + Vec2(box.size));
}

TableViewCell* ListBase::shownCell(int index) const {
    TableViewCell* row = m_table && index >= 0 ? m_table->cellAtIndex(index / m_options.columns) : nullptr;
    if (!row || m_options.columns == 1) return row;
    const size_t place = index % m_options.columns;
    return place < row->getChildrenCount() ? dynamic_cast<TableViewCell*>(row->getChildren()[place].get()) : nullptr;
}

TableViewCell* ListBase::filled(TableViewCell* cell, int index) {
    if (cell && !fits(cell, index)) m_spares.emplace_back(std::exchange(cell, nullptr));
    const auto spare = cell ? m_spares.end() : std::ranges::find_if(m_spares, [&](auto& each) { return fits(each, index); });
    if (spare != m_spares.end()) {
        cell = spare->get();
        cell->retain();
        cell->autorelease();
        m_spares.erase(spare);
    }
    if (!cell) cell = makeCell(index, tableCellSizeForIndex(m_table, index));
    fill(cell, index);
    return cell;
}

TableViewCell* ListBase::tableCellAtIndex(TableView* table, int index) {
    return index < m_count ? filled(table->dequeueCell(), index) : nullptr;
}

TableViewCell* ListBase::gridAtIndex(CCMultiColTableView* table, int index) {
    if (index >= m_count) return nullptr;
    TableViewCell* grid = filled(table->dequeueGrid(), index);
    // A tap belongs to its place, whatever its layout covers.
    grid->setContentSize(m_cell);
    return grid;
}

float ListBase::lengthOf(int index) const {
    const auto& own = index == m_openGroup && m_options.openLengthOf ? m_options.openLengthOf : m_options.lengthOf;
    if (!own || m_options.columns > 1) return m_options.horizontal ? m_cell.width : m_cell.height;
    return own(index) * m_growth;
}

Size ListBase::tableCellSizeForIndex(TableView*, int index) {
    return m_options.horizontal ? Size(lengthOf(index), m_cell.height) : Size(m_cell.width, lengthOf(index));
}

void ListBase::tableCellTouched(TableView*, TableViewCell* cell) {
    int index = cell->getIdx();
    if (!m_tapped || index < 0 || index >= m_count || isClosing(m_table)) return;
    if (ControlButton::playSound) ControlButton::playSound("ui_confirm");
    // The window may make its list anew.
    auto tapped = m_tapped;
    tapped(index);
}

void ListBase::scrollViewDidScroll(ScrollView* view) {
    if (!m_options.more || m_count == 0 || isClosing(view)) return;
    const Vec2 past = view->getContentOffset() - view->clampedOffset(view->getContentOffset());
    const bool pulled = view->isDragging() && m_hasMore && !isWaiting() && (m_options.horizontal ? -past.x : past.y) > kPullForMore;
    const bool hints = view->isDragging() && m_hasMore && !isWaiting() && !m_options.horizontal && past.y > 8;
    if (m_hinted == hints && m_pulled == pulled) return;
    m_hinted = hints;
    showNote(!hints ? "" : pulled ? "105318" : "115189", kPullForMore / 2);
    if (m_pulled == pulled) return;
    m_pulled = pulled;
    if (view->isDragging()) return;
    // The finger has let go, and the list swings back.
    auto more = m_options.more;
    more();
}
