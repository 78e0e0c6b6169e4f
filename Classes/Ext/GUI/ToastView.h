#pragma once
// An item's name and description on a small panel, until the next tap anywhere.
#include "CCLabelVQ.h"
#include "CCVQTouchNode.h"
#include "LayoutView.h"
#include "engine/scene/nine_slice.h"

class ToastView : public CCAniNode, public LayoutView {
public:
    // The caller places it beside the anchor and adds it.
    static ToastView* create(const std::string& itemId, Node* anchor) { return make<ToastView>(itemId, anchor); }
    using CCAniNode::init;
    bool init(const std::string& itemId, Node* anchor);
    void setNameAndDes(const std::string& name, const std::string& description);
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override { retainRemoveFromParent(); }

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<CCLabelVQ> m_detailName, m_detailLabel;
    CCSafeObject<Scale9Sprite> m_detailTouch;
};
