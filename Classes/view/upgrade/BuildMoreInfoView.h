#pragma once
// What each level of a building gives, with the present one marked. A dialog.
#include "Ext/GUI/WindowKit.h"

// The "information" of a record: "|" parts rows, ";" cells and "*" lines; a line is a text key and up to two numbers, parted by ",".
// The first row is the header, so a row's number is its level.
using LevelTable = std::vector<std::vector<std::vector<std::string>>>;  // rows, cells, lines as shown
LevelTable readLevelTable(const std::string& information);
void addLevelTable(Node* area, const std::string& heading, const LevelTable& table, int markedRow, int buildingType = 0);  // scrolls

class BuildMoreInfoView : public PopupBaseView {
public:
    // With a level of 0 or more the id names a type of building, and no row is marked.
    static BuildMoreInfoView* create(int buildingId, bool = false, int level = -1) { return make<BuildMoreInfoView>(buildingId, level); }
    using PopupBaseView::init;
    bool init(int buildingId, int level);

private:
    void bindLayout(const Layout& layout) override;
    void showTable(int type, const std::string& name, const std::string& information, int markedRow);
    void onCloseClick() { closeSelf(); }

    CCSafeObject<Node> m_infoList, m_mainNode, m_listbg, m_tabdecoration;
    CCSafeObject<CCLabelVQ> m_titleText, m_titletips;
};
