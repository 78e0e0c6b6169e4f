#pragma once
// Lists whose rows grow with the screen.
#include "engine/ui/table_view.h"
#include <set>

class CCQJScrollView : public ScrollView {
public:
    static CCQJScrollView* create(bool = true) { return createNode<CCQJScrollView>(); }
    static CCQJScrollView* create(Size viewSize, Node* container = nullptr, bool = true) {
        return createNode<CCQJScrollView>(viewSize, container);
    }

    // --- for features to come; nobody uses these yet
    float addCell(Node* node, float height);  // the height, for the sum
};

class CCQJTableView : public TableView {
public:
    static CCQJTableView* create(TableViewDataSource* source, Size viewSize, Node* container, bool = true);
    static CCQJTableView* create(TableViewDataSource* source, Size viewSize, bool = true) { return create(source, viewSize, nullptr); }
    static CCQJTableView* create(bool = true) { return create(nullptr, {}, nullptr); }

    // Heights times the screen's ratio: of all rows, or of those that were added.
    virtual bool getAllScreenHeightPercent() const { return m_allScaled; }
    virtual void setAllScreenHeightPercent(bool all) { m_allScaled = all; }
    void addScreenHeightPercent(int row) { m_scaledRows.insert(row); }
    Size tableCellSizeForIndex(int row) override;

    // --- for features to come; nobody uses these yet
    void removeScreenHeightPercent(int row) { m_scaledRows.erase(row); }

private:
    bool m_allScaled = true;
    std::set<int> m_scaledRows;
};
