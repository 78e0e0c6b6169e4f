#pragma once
// What the city makes in an hour. Both are panels.
#include "Ext/GUI/WindowKit.h"

double hourlyIncome(int resource);  // with all bonuses, before anything is eaten

// Rows from the top of the layout that both use.
class ProductionPanel : public PopupBaseView {
public:
    void onShown() override;

protected:
    bool initPanel(int buildingId);
    void showRows(const std::vector<Node*>& rows);
    void showUnderPicture(const std::vector<Node*>& rows);  // four of them
    int m_buildingId = 0;

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_infoList, m_banner;
};

// A row for each resource.
class MainCityView : public ProductionPanel {
public:
    static MainCityView* create(int buildingId) { return make<MainCityView>(buildingId); }
    using PopupBaseView::init;
    bool init(int buildingId);
};

// One resource: where the bonus comes from, and each building that makes it.
class MainCityMoreView : public ProductionPanel {
public:
    static MainCityMoreView* create(int buildingId, int resource) { return make<MainCityMoreView>(buildingId, resource); }
    using PopupBaseView::init;
    bool init(int buildingId, int resource);
    void onNewLogin() override;

private:
    void showMines();
    int m_resource = 0;
    double m_income = 0;  // that is shown
    Timer m_tick{this};
};
