#pragma once
// The wall: what it still holds and whether it burns, a free repair now and then, and the end of the fire for gold. A panel.
#include "Ext/GUI/WindowKit.h"

class CityDefenseView : public PopupBaseView {
public:
    static CityDefenseView* create(int buildingId) { return make<CityDefenseView>(buildingId); }
    using PopupBaseView::init;
    bool init(int buildingId);
    void onShown() override;

private:
    void bindLayout(const Layout& layout) override;
    void updateInfo();
    void showRepair(double now);
    void showFire(bool burns);
    void onClickAddDefense();
    void onFuFeiClick();
    void onHelpClick();

    CCSafeObject<Node> m_defbar, m_fullbar, m_middleNode, m_smokeNode, m_particalNode, m_rulesNode;
    CCSafeObject<ControlButton> m_defBtn, m_fufeiBtn;
    CCSafeObject<CCLabelVQ> m_defLabel, m_defMsgLabel, m_fireLabel, m_defbarLabel, m_statusTxt, m_statusDesc, m_timeDesc, m_fuFeiValue,
        m_fullTip;
    bool m_showsFire = false;
    Timer m_tick{this};
};
