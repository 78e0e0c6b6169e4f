#pragma once
// A list or grid in an area of a window's layout. A cell is a `TableViewCell` with `create()` and `setData(item)`; cells are made for
// what is in sight and used again. As a member of the window:
//     ListOf<QueueCell> m_list;
//     m_list.make(m_listNode, {640, 230}, [this](int i) { open(m_queues[i]); });
//     m_list.show(m_queues);  // again after a change: the list keeps its place
// In a list of groups each row is a heading with what it holds, and one at most is open. A `QJTotalTmpInfoCell` opens and closes at a tap;
// a cell that has `setOpen(bool)` is told before its data. One that has `setCellSize(Size)` is told that too, when it is made.
#include "CCMultiColTableView.h"
#include "OnScreen.h"
#include "engine/text/label.h"
#include <optional>
#include <typeinfo>

class Busy;

struct ListOptions {
    int columns = 1;
    bool horizontal = false;
    bool growsWithScreen = false;                       // rows are as much higher as the window is than 1136
    bool inPlace = false;                               // as many rows as before keep the finger on a slider, and an open field
    std::function<float(int index)> lengthOf = {};      // of a row, when they differ; 0 hides it. For one column
    std::function<float(int index)> openLengthOf = {};  // makes it a list of groups: the length of the one that is open
    std::function<void()> more = {};                    // pulled past the end and let go: send a request that `fills` the list
    std::string empty = {};                             // key of what stands in place of no rows
    Node* plate = nullptr;                              // of a small window: as high as the rows need, at most as its layout has it
};

// What doesn't depend on the cell's class.
class ListBase : private TableViewDataSource, private CCMultiColTableViewDataSource, private CCMultiColTableViewDelegate {
public:
    ListBase() = default;
    ListBase(const ListBase&) = delete;
    ~ListBase() override;
    void make(Node* area, Size cell, std::function<void(int index)> tapped = nullptr, ListOptions options = {});
    void refresh();  // fills the cells in sight again
    void scrollTo(int index, bool animated = true);
    // In a window that the keyboard raises, so that a short list stays in sight. `foot` is room for something else, below it.
    void fitScreen(float foot = 0);
    bool isInSight(int index) const;  // as a whole
    TableView* table() const { return m_table; }
    int count() const { return m_count; }
    int openGroup() const { return m_openGroup; }  // -1: none
    void setOpenGroup(int index);                  // and brings it into sight
    void setEmptyText(const std::string& key);
    void setHasMore(bool has) { m_hasMore = has; }  // false: the last page has come
    bool hasMore() const { return m_hasMore; }
    // For `CommandBase::fills`: the list waits while the spinner is held. `outdated` is called when it begins to wait for another.
    std::shared_ptr<Busy> waitForRows(std::function<void()> outdated);
    bool isWaiting() const;

protected:
    void showCount(int count, bool keepPlace);
    TableViewCell* shownCell(int index) const;
    virtual TableViewCell* makeCell(int index, Size size) = 0;
    virtual bool fits(TableViewCell* cell, int index) const = 0;  // the row may have been given another
    virtual float lengthOf(int index) const;
    template <class Cell> static TableViewCell* makeSized(Size size) {
        Cell* cell = Cell::create();
        if constexpr (requires { cell->setCellSize(size); }) cell->setCellSize(size);
        return cell;
    }
    virtual void fill(TableViewCell* cell, int index) = 0;

private:
    int numberOfCellsInTableView(TableView*) override { return m_count; }
    TableViewCell* tableCellAtIndex(TableView* table, int index) override;
    Size tableCellSizeForIndex(TableView*, int index) override;
    void tableCellTouched(TableView*, TableViewCell* cell) override;
    void scrollViewDidScroll(ScrollView*) override;
    int numberOfCellsInTableView(CCMultiColTableView*) override { return (m_count + m_options.columns - 1) / m_options.columns; }
    int numberOfGridsInCell(CCMultiColTableView*) override { return m_options.columns; }
    Size gridSizeForTable(CCMultiColTableView*) override { return m_cell; }
    TableViewCell* gridAtIndex(CCMultiColTableView* table, int index) override;
    void gridTouched(CCMultiColTableView*, TableViewCell* grid) override { tableCellTouched(nullptr, grid); }
    TableViewCell* filled(TableViewCell* cell, int index);
    void showNote(const std::string& key, float y);
    void showEmptyText();
    void fitPlate();

    CCSafeObject<TableView> m_table;
    Size m_cell;
    float m_growth = 1;  // of the rows, with the screen
    std::function<void(int)> m_tapped;
    ListOptions m_options;
    std::optional<Observers> m_headings;
    int m_count = 0, m_openGroup = -1;
    float m_most = 0;  // height of the list in its layout
    bool m_shown = false, m_hasMore = true, m_pulled = false, m_hinted = false;
    std::vector<CCSafeObject<TableViewCell>> m_spares;  // of other kinds than were wanted when their turn came
    CCSafeObject<Label> m_note;
    CCSafeObject<Node> m_spinnerPlace;
    std::weak_ptr<Busy> m_waiting;
    std::function<void()> m_outdated;
};

template <class Cell> class ListOf : public ListBase {
public:
    // The list keeps the items: one that shrinks meanwhile does no harm.
    template <class Items> void show(const Items& items, bool keepPlace = true) {
        m_fill = [items](Cell* cell, int index) { cell->setData(items[index]); };
        showCount(int(std::size(items)), keepPlace);
    }
    void show(int count, std::function<void(Cell*, int index)> fill, bool keepPlace = true) {
        m_fill = std::move(fill);
        showCount(count, keepPlace);
    }
    Cell* cellAt(int index) const { return dynamic_cast<Cell*>(shownCell(index)); }  // null: out of sight

private:
    TableViewCell* makeCell(int, Size size) override { return makeSized<Cell>(size); }
    bool fits(TableViewCell* cell, int) const override { return dynamic_cast<Cell*>(cell); }
    void fill(TableViewCell* any, int index) override {
        auto* cell = static_cast<Cell*>(any);
        if constexpr (requires { cell->setOpen(true); }) cell->setOpen(index == openGroup());
        m_fill(cell, index);
    }
    std::function<void(Cell*, int)> m_fill;
};

// Rows of several kinds, each with its own length and the arguments of its cell's `setData`:
//     m_list.add<HeadingRow>(44, lang("105607"));
//     for (const Reward& reward : rewards) m_list.add<RewardRow>(72, reward);
//     m_list.show();  // what was added since the last time
class MixedList : public ListBase {
public:
    template <class Cell, class... Data> int add(float length, Data... data) {  // the row's index
        m_added.push_back(
            {&typeid(Cell), length, makeSized<Cell>, [data...](TableViewCell* cell) { static_cast<Cell*>(cell)->setData(data...); }});
        return int(m_added.size()) - 1;
    }
    void show(bool keepPlace = true) {
        m_rows = std::exchange(m_added, {});
        showCount(int(m_rows.size()), keepPlace);
    }
    template <class Cell> Cell* cellAt(int index) const { return dynamic_cast<Cell*>(shownCell(index)); }

private:
    struct Row {
        const std::type_info* kind;
        float length;
        TableViewCell* (*make)(Size);
        std::function<void(TableViewCell*)> fill;
    };
    TableViewCell* makeCell(int index, Size size) override { return m_rows[index].make(size); }
    bool fits(TableViewCell* cell, int index) const override { return typeid(*cell) == *m_rows[index].kind; }
    float lengthOf(int index) const override { return m_rows[index].length; }
    void fill(TableViewCell* cell, int index) override { m_rows[index].fill(cell); }
    std::vector<Row> m_rows, m_added;
};
