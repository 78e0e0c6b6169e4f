#pragma once
// A titled section of a report. It grows by the rows that it is given, from the top down:
//     auto* section = DetectBgCell::create(lang("105530"));
//     for (const Soldiers& soldiers : defence) section->addRow(ArmyRow::create(soldiers));
#include "view/kit/kit.h"

class DetectBgCell : public Node, public LayoutView {
public:
    static constexpr float kWidth = 616;
    static DetectBgCell* create(const std::string& title = "", const std::string& tag = "") { return make<DetectBgCell>(title, tag); }
    using Node::init;
    bool init(const std::string& title, const std::string& tag);

    void setTitle(const std::string& title, const std::string& left = "", const std::string& right = "");
    void setNumTitle(const std::string& left, const std::string& right) { setTitle("", left, right); }  // a caption and its value
    void setBarColour(Color3B colour) { m_titleBG->setColor(colour); }
    void addRow(Node* row, float gap = 0);
    void addPair(Node* left, Node* right, float gap = 0);  // side by side; the second may be null
    void addGap(float height) { setBgHeight(getBgCellHeight() + height); }
    int getBgCellHeight() const { return int(getContentSize().height); }
    void setBgHeight(float height);  // never shrinks

private:
    BIND_ALL(m_bg, m_barNode, m_titleBG, m_title, m_title1, m_title2, m_rowNode);
    CCSafeObject<Node> m_bg, m_barNode, m_titleBG, m_rowNode;  // the last hangs at the top, and the rows below it
    CCSafeObject<CCLabelVQ> m_title, m_title1, m_title2;
};
