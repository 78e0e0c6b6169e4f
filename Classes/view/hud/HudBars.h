#pragma once
// Which of the HUD's bars are there. That is computed, never switched: from the scene, and from the record of the topmost view that has
// one.
#include "HudPart.h"

struct HudRecord;

class HudBars : private HudPart {
public:
    using HudPart::HudPart;
    void showBars();  // after anything that they depend on has changed

    // These write into the record of the view on top, and end with it: nobody calls their opposites on leaving.
    void setPopupTitleName(const std::string& title);
    void showResourceBar(bool show, bool withGold);
    void showResources() { showResourceBar(true, m_goldNewNode->isVisible()); }
    void hideResources() { showResourceBar(false, m_goldNewNode->isVisible()); }

    void UIHide();  // for what needs the whole screen
    void UIMove(bool in);
    void showGameUIButton();
    void hideGameUIButton();

    void onPopupReturnClick();
    void shineOnBackBtn();
    void removeShineOnBackBtn();

    CCSafeObject<Node> m_mainControlNode, m_UserNode, m_inUiTitle;  // a window may hang buttons of its own into the last
    CCSafeObject<ControlButton> m_popupReturnBtn, m_closeBtn;

    // --- for features to come; nobody uses these yet
    void showResBar() { showBars(); }
    void CheckGuideUIShow() { showBars(); }
    void showUIQuestNode(bool show);
    void showPopupView(int type);
    void showTitleName();
    void showTopBar();
    void hideTopBar();
    void showGoldNode();
    void showEquipOrBagBtn(int type);
    void showPopupHelp(bool show);
    void showCloseBtn(bool show);
    void setResourceButtonPos(bool popup);
    bool getShowGameUI() const { return m_showGameUI; }

protected:
    void bind(const Layout& layout);
    void start();

private:
    void write(const std::function<void(HudRecord&)>& change);
    void showTitleBar(const HudRecord& record);
    void modifyTopUIStyle(int style);
    void onSceneChanged();
    void onCloseBtnClick();
    void onPopupBtnHelp();
    void onEquipBagBtnClick();
    void onEquipCrtBtnClick();
    void onWriteMailBtnClick();
    void onDelMailOPClick();
    void onCancelDelMailClick();
    void onDelAllMailClick();

    struct Slider {
        CCSafeObject<Node> node;
        Vec2 home, away;
    };
    std::vector<CCSafeObject<Node>> m_bars;  // one for each row of the table
    std::vector<Slider> m_sliders;
    CCSafeObject<Node> m_upNode, m_uiTitle, m_goldNewNode, m_otherPartNode, m_popupTitleBg2, m_promptNode, m_shine;
    CCSafeObject<Node> m_popupHelp, m_EquipBagNode, m_EquipCrtNode, m_mailBtnsNode, m_delMailOpBtn, m_cancelDelMailBtn;
    CCSafeObject<CCLabelVQ> m_popupTitleName;
    WeakObject<Node> m_mailEditor;  // the mail list, while it is in edit mode
    float m_helpX = 0;
    int m_closeStyle = 0;
    bool m_showGameUI = true, m_showQuestNode = true, m_slidIn = true, m_hidden = false;
};
