#pragma once
#include "view/kit/kit.h"

// A bundle of an item at its price in gold.
class BatchItemCell : public LayoutCell<BatchItemCell> {
public:
    static constexpr Size kSize{610, 125};
    struct Bundle {
        int itemId = 0, count = 1;
        float price = 0;
        bool showsListPrice = false;  // struck out, when the bundle is cheaper
        bool asks = false;            // before it buys; shows the list price too
    };

    bool init() override { return load("BatchItemCell"); }
    void setData(const Bundle& bundle);

private:
    BIND_ALL(m_picNode, m_nameLabel, m_desLabel, m_buyBtn, m_inBtnGoldNum, m_hotpriceLabel1, m_hotLineSpr1, onClickBuyBtn);
    void onClickBuyBtn();
    void buy(const Bundle& bundle);

    CCSafeObject<Node> m_picNode, m_buyBtn, m_hotLineSpr1;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_inBtnGoldNum, m_hotpriceLabel1;
    Bundle m_bundle;
};
