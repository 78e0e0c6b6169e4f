#pragma once
// The survivors in the camp, side by side; a tap tells more of one, and sends him away.
#include "Ext/GUI/Touchable.h"
#include "view/kit/kit.h"

class ExploreSOSPersonCell : public LayoutCell<ExploreSOSPersonCell> {
public:
    bool init() override { return load("ExploreSOSPersonCell"); }
    void setData(int person);
    void setSelected(bool selected) { m_PersonSelected->setVisible(selected); }
    int person() const { return m_person; }
    Node* picture() const { return m_PersonIcon; }

private:
    BIND_ALL(m_flagIcon, m_PersonSelected, m_progressBar, m_PersonIcon);
    void showTime();
    int m_person = 0;
    Timer m_tick{this};
    CCSafeObject<Node> m_flagIcon, m_PersonSelected, m_progressBar, m_PersonIcon;
};

class ExploreSOSPersonView : public Touchable<Node>, public LayoutView {
public:
    static ExploreSOSPersonView* create() { return make<ExploreSOSPersonView>(); }
    bool init() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void reflushData();
    Node* placeOf(int person) const;  // of his picture; null: out of sight

private:
    BIND_ALL(m_moreRight, m_moreLeft, m_listNode, m_showInfor, m_tipsShow, m_personIcon, m_timeBar, m_name, m_timelabel, m_desc,
             m_effectName, m_buffNode, onClickOuster);
    void refreshPersonInfor(int person);
    void onClickOuster();
    void showArrows();
    int m_chosen = 0;
    CCSafeObject<Node> m_moreRight, m_moreLeft, m_listNode, m_showInfor, m_personIcon, m_timeBar, m_buffNode;
    CCSafeObject<CCLabelVQ> m_tipsShow, m_name, m_timelabel, m_desc, m_effectName;
    ListOf<ExploreSOSPersonCell> m_list;
    Timer m_tick{this}, m_arrows{this};
};
