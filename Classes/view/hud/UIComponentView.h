#pragma once
// The event icons at the HUD's right edge. The group "btn_on" says which types stand where; features add the types (hudIcons.h).
// One may be pinned on top, the others scroll, and a long list folds behind an arrow.
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/OnScreen.h"
#include <map>

class ScrollView;

class UIComponentCell : public CCVQTouchNode {
public:
    static UIComponentCell* create(int type, Node* window) { return createNode<UIComponentCell>(type, window); }
    using CCVQTouchNode::init;
    bool init(int type, Node* window);  // false: its feature made no icon
    int getType() const { return m_type; }
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    void refreshGuideTipIcon();
    int m_type = 0;
    Node* m_window = nullptr;  // above it; what lies outside is cut off
    CCSafeObject<Node> m_icon;
    Vec2 m_iconHome;
    Observers m_observers{this};
};

class UIComponentView : public Node {
public:
    static UIComponentView* create(Node* holder, Node* arrow) { return createNode<UIComponentView>(holder, arrow); }  // joins the holder
    using Node::init;
    bool init(Node* holder, Node* arrow);

    void updateData(int type, bool listed);
    void resetTypeList();
    void setShowIndex();  // folds or unfolds
    void updateHeroSaleIconStatues();
    UIComponentCell* findCell(int type) const;

private:
    bool isListed(int type) const;
    void follow(int type);  // its icon comes or goes, if it is to
    void showArrow();

    Node* m_holder = nullptr;
    CCSafeObject<Node> m_arrow;
    std::map<int, bool> m_listed;  // by type, where a feature has told
    std::vector<CCSafeObject<UIComponentCell>> m_cells;
    float m_maxHeight = 0;
    bool m_needsArrow = false, m_heroSale = false;
    Timer m_heroSaleEnd{this};
    Observers m_observers{this};
};
