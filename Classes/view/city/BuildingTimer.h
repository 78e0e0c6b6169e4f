#pragma once
// Over a building: how long something that it does still lasts. The layout has "m_countDownNode", shown meanwhile, with "m_countDown" in
// it; "m_bar", which fills, and "m_steamNode", where it smokes, may be missing.
#include "Ext/GUI/WindowKit.h"

struct BuildingTimerLook {
    const char* layout;
    int (*secondsLeft)();
    double (*partDone)() = nullptr;
};

class BuildingTimer : public Node, public LayoutView {
public:
    static BuildingTimer* create(const BuildingTimerLook& look) { return make<BuildingTimer>(look); }
    bool init(const BuildingTimerLook& look);
    using Node::init;

protected:
    void bindLayout(const Layout& layout) override;
    virtual void refreshState();

private:
    BuildingTimerLook m_look{};
    int m_shownSeconds = -1;
    CCSafeObject<Node> m_countDownNode, m_steamNode, m_bar;
    CCSafeObject<CCLabelVQ> m_countDown;
    Timer m_tick{this};
};
