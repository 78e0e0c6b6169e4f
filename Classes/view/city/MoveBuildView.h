#pragma once
// Two places are picked: swap what stands there? For a permit, or for its price. A tap beside it takes the second place back.
#include "Ext/GUI/WindowKit.h"

class MoveBuildView : public PopupBaseView {
public:
    static MoveBuildView* create() { return make<MoveBuildView>(); }
    bool init() override;

private:
    void bindLayout(const Layout& layout) override;
    void onRemoveAnimationPlayBack(bool keep) override;
    void onOKClick();

    int m_gold = 0;
    bool m_confirmed = false;
    CCSafeObject<Node> m_touchNode, m_goldNode, m_toolNode, m_iconNode;
    CCSafeObject<CCLabelVQ> m_inBtnGoldNum;
};
