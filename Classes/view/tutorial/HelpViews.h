#pragma once
// Help for the player: what to do next, long pages, and question marks behind single words.
#include "Ext/GUI/PopupBaseView.h"

class CCWebView;

struct HelpItem {  // something that a new player could do next
    int id = 0;
    std::string nameKey, icon;  // the picture without ".png"
    bool enabled = false, first = false;
};
std::vector<HelpItem> helpItems(int list);  // 1 or 2, as things stand now
void goToHelpItem(int id);                  // refuses one that can't be done

// One thing to do; grey while it can't be done. Its tag is the item's id.
class HelpBoxInfoCell : public CCAniNode, public LayoutView {
public:
    using Choose = std::function<void(int id)>;
    static HelpBoxInfoCell* create(const HelpItem& item, const Choose& choose) { return make<HelpBoxInfoCell>(item, choose); }
    using CCAniNode::init;
    bool init(const HelpItem& item, const Choose& choose);
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    void bindLayout(const Layout& layout) override;
    Choose m_choose;
    CCSafeObject<Node> m_icon, m_first;
    CCSafeObject<Sprite> m_bg;
    CCSafeObject<CCLabelVQ> m_name_label;
};

// Five of them, and the way to the support's answers. A tap anywhere else closes it.
class HelpPopupView : public PopupBaseView {
public:
    static HelpPopupView* create() { return make<HelpPopupView>(); }
    bool init() override;
    void show(const std::vector<HelpItem>& firstList, const std::vector<HelpItem>& secondList);
    HelpBoxInfoCell::Choose onChoice = goToHelpItem;
    Node* getGuideNode() const { return m_node3->getParent() ? m_node3.get() : nullptr; }

private:
    void bindLayout(const Layout& layout) override;
    void onHelpClick();
    CCSafeObject<Node> m_node1, m_node2, m_node3, m_node4, m_node5;
};

// A plate around a web page; the caller loads the page.
class HelpView : public PopupBaseView {
public:
    static HelpView* create() { return make<HelpView>(); }
    bool init() override;

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<Node> m_infoList;
    CCWebView* m_webView = nullptr;  // a child of the list's node
};

// The question marks. What they tell stands in the configuration's group "explain", by the key of the label's text.
class ExplainController : public Ref {
public:
    static ExplainController* getInstance();
    static void purgeData();
    void init();  // reads the group anew
    void clearExplainList() { m_textKeys.clear(); }
    std::string getTextID(const std::string& itemId) const;  // "": nothing to explain

    Sprite* addExplainNode(const std::string& itemId, CCLabelVQ* label, int maxSize = 0);  // the mark; null: none

    // --- for features to come; nobody uses these yet
    bool onTouchExplainNode(const std::string& itemId, Node* mark, Touch* touch, bool show);  // on the mark or its label

private:
    std::map<std::string, std::string> m_textKeys;
};
