#pragma once
// The menu over an empty site: the kinds of building that may stand there, to swipe through. The site shows the chosen one, and the
// button opens its window.
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/game/Carousel.h"
#include "records/city/buildingTypes.h"

class BuildListView : public ArcPopupBaseView {
public:
    static BuildListView* create(int pos) { return make<BuildListView>(pos); }
    using PopupBaseView::init;
    bool init(int pos);

    // "build": the button. A type: the menu turns to it, and there is no node to point at.
    Node* getGuideNode(const std::string& name);
    int getSelectedType() const { return m_selectedId; }  // 0: there is nothing to offer

    void onShown() override;
    void onCreateOrUpClick();
    void onCloseView();

private:
    void bindLayout(const Layout& layout) override;
    bool hasBackButton() const override { return false; }  // the HUD shows its own
    void updateInfo();
    void showTypes();
    void refeash(int index);
    void arcButtonClick();
    void showPreview();
    bool isSwitchedOff() const;
    bool isInnerBuilding() const { return !citySites::isField(m_pos); }

    int m_pos = 0, m_selectedId = 0, m_guideTargetId = 0;
    bool m_wasShown = false, m_initEnded = false;
    std::vector<int> m_buildIds;  // in the arc's order: the last one stands leftmost
    Timer m_opening{this};

    CCSafeObject<ArcScrollView> m_arcView;
    CCSafeObject<Node> m_btnNode1, m_arcNode, m_upNode, m_titleLvNode, m_titleLvBG;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_lockLabel, m_numLabel;
    CCSafeObject<ControlButton> m_upBtn;
};
