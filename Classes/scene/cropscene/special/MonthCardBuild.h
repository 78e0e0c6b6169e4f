#pragma once
// The office that sells month cards. A bubble offers one until it is bought.
#include "Ext/GUI/WindowKit.h"

class MonthCardBuild : public CCAniNode, public LayoutView {
public:
    static MonthCardBuild* create() { return make<MonthCardBuild>(); }
    bool init() override;
    void hangPlate(Node* layer);  // over all buildings; once the office stands
    bool takeTap(Touch* touch);   // true: it was for this building
    Node* touchArea() const { return m_clickNode; }

private:
    void bindLayout(const Layout& layout) override;
    void showOffer();

    CCSafeObject<Node> m_clickNode, m_upEffectNode;
    CCSafeObject<CCLabelVQ> m_costTips;
    Observers m_observers{this};
};
