#pragma once
// The price of a piece of land, and the button that buys it. A panel over the city.
#include "Ext/GUI/WindowKit.h"
#include "view/upgrade/UpgradeCell.h"

class TileOpenView : public ArcPopupBaseView {
public:
    static TileOpenView* create(int tileId) { return make<TileOpenView>(tileId); }
    using ArcPopupBaseView::init;
    bool init(int tileId);
    void onShown() override;

private:
    void bindLayout(const Layout& layout) override;
    void updateInfo();
    bool canPay() const;
    void onMoreClick();

    int m_tileId = 0;
    std::vector<std::pair<int, int>> m_costs;  // resource, amount
    std::vector<CCSafeObject<UpgradeCell>> m_rows;
    CCSafeObject<Node> m_mainNode, m_infoList, m_upBtn_mid, m_destroyNode, m_titleSpr;
    CCSafeObject<ControlButton> m_upBtn;
    CCSafeObject<CCLabelVQ> m_upBtnMsgLabel, m_nextMsgLabel;
    Observers m_observers{this};
};
