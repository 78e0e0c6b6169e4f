#pragma once
// A board in the city: what it makes in an hour, or how many soldiers it has.
#include "Ext/GUI/WindowKit.h"

class ResourceShowCell : public CCAniNode, public LayoutView {
public:
    enum Kind { stores, soldiers };
    static ResourceShowCell* create(Kind kind) { return make<ResourceShowCell>(kind); }
    using CCAniNode::init;
    bool init(Kind kind);
    bool takeTap(Touch* touch);

    static std::string numberChange(int amount);  // "+1.5k"
    static std::string troopsText(long long soldiers);

private:
    void bindLayout(const Layout& layout) override;
    void updateResShow();
    void showOpenStores();

    Kind m_kind = stores;
    int m_mainLevel = 0;
    std::array<int, 4> m_hourly{};
    CCSafeObject<Node> m_touchNode, m_food, m_wood, m_stell, m_stone;
    CCSafeObject<CCLabelVQBMFont> m_foodLabel, m_woodLabel, m_stellLabel, m_stoneLabel, m_solderLabel;
    CCSafeObject<CCLabelVQ> m_hlabel;
    Observers m_observers{this};
    Timer m_refresh{this};
};
