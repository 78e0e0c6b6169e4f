#pragma once
// Offers the second builder: for gold, or for a card from the bag.
#include "Ext/GUI/WindowKit.h"

// The way to the locked builder: the month card, or where there is none the window below.
void offerHire(int qid);

class HireWorkerView : public PopupBaseView {
public:
    static HireWorkerView* create(std::function<void()> onRent) { return make<HireWorkerView>(std::move(onRent)); }
    using PopupBaseView::init;
    bool init(std::function<void()> onRent);
    void onShown() override;

private:
    void bindLayout(const Layout& layout) override;
    void onBtnUseDiamondClicked();
    void onBtnUseCardClicked();

    std::function<void()> m_onRent;
    CCSafeObject<Node> m_sprBG;
    CCSafeObject<ControlButton> m_btnUseDiamond, m_btnUseCard;
    CCSafeObject<CCLabelVQ> m_labUseDiamondCost, m_labWorkTime;
    Observers m_observers{this};
};
