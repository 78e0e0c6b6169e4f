#pragma once
// The player's gold, counting up and down to each new amount. The HUD has one, and so have the store's windows.
#include "HudPart.h"

class UIComponentGold : public Node, public LayoutView {
public:
    static UIComponentGold* create(long gold) { return make<UIComponentGold>(gold); }
    using Node::init;
    bool init(long gold);
    void setGoldValue(long gold);

private:
    void bindLayout(const Layout& layout) override;
    void step();

    CCSafeObject<CCLabelVQ> m_goldNum;
    CCSafeObject<Node> m_goldIcon;
    long m_target = 0, m_shown = 0;
    Timer m_counting{this};
};
