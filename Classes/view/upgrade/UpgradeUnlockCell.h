#pragma once
// The small cells of the upgrade windows: a heading, and what the next level opens or gives.
#include "Ext/GUI/WindowKit.h"

class UpgradeTitleCell : public Node, public LayoutView {
public:
    static UpgradeTitleCell* create(const std::string& title) { return make<UpgradeTitleCell>(title); }
    using Node::init;
    bool init(const std::string& title);

private:
    void bindLayout(const Layout& layout) override;
    CCSafeObject<CCLabelVQ> m_titleLabel;
};

// Picture and name of a configuration record; a touch tells more.
class UpgradeUnlockCell : public CCVQTouchNode, public LayoutView {
public:
    static UpgradeUnlockCell* create(const std::string& id) { return make<UpgradeUnlockCell>(id); }
    using CCVQTouchNode::init;
    bool init(const std::string& id);
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

protected:
    void bindLayout(const Layout& layout) override;
    void showRecord(const std::string& id, float pictureSize);

    std::string m_id;
    CCSafeObject<Node> m_buildIcon, m_touchCell;
    CCSafeObject<CCLabelVQ> m_buildName;
};

// A line of the adviser's frame. With an id that names no record, such as a building's own, it is empty until it is told what to show.
class UpgradeUnlockCellNew : public UpgradeUnlockCell {
public:
    static UpgradeUnlockCellNew* create(const std::string& id) { return make<UpgradeUnlockCellNew>(id); }
    using CCVQTouchNode::init;
    bool init(const std::string& id);
    void setIconAndTxt(Sprite* picture, const std::string& text);
    void setThreeTxts(const std::string& title, const std::string& now, const std::string& change);
    void setOneTxts(const std::string& text);

private:
    void bindLayout(const Layout& layout) override;
    void showOnly(Node* content);

    CCSafeObject<Node> m_cellnode1, m_cellnode2, m_cellnode3;
    CCSafeObject<CCLabelVQ> m_output, m_text1, m_text2, m_celltext3;
};
