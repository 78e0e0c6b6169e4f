#pragma once
// One science: what its next level gives and needs, and the buttons that start, buy and speed up its research. A dialog.
#include "ScienceNeeds.h"
#include "researchParts.h"

class SciencePopupView : public PopupBaseView, private ScrollViewDelegate {
public:
    static SciencePopupView* create(int scienceId, int instituteId) { return make<SciencePopupView>(scienceId, instituteId); }
    using PopupBaseView::init;
    bool init(int scienceId, int instituteId);
    void onShown() override;
    Node* getGuideNode(int scienceId) const { return scienceId == m_scienceId && m_upBtn->isEnabled() ? m_upBtn.get() : nullptr; }

private:
    enum class Mode { researchable, researching, complete, locked };
    void bindLayout(const Layout& layout) override;
    const ScienceItemInfo& science() const;
    void updateInfo();
    void showHead();
    void showNeeds();
    void arrange();
    void showTimeLeft();
    void checkButtonLight();
    void scrollViewDidScroll(ScrollView*) override { checkButtonLight(); }
    bool isWaiting() const;
    bool isFree() const;

    void onClickCloseBtn() { closeSelf(); }
    void onBtnTipsClicked();
    void onResearchBtnClick();
    void onInstantClick();
    void onJiaSuBtnClick();
    void lastResearch();
    void onOKInstantResearch();
    void onOKCostCD();
    void onYesCancel();

    int m_scienceId = 0, m_buildingId = 0;
    Mode m_mode = Mode::researchable;
    ScienceNeeds m_needs;
    bool m_speedsUp = false;  // the free speed-up is on its way
    Vec2 m_upPlace, m_infoPlace;
    Node* m_pressed = nullptr;  // the button whose request waits
    Busy m_busy;
    Timer m_tick{this}, m_closing{this};
    Observers m_observers{this};

    CCSafeObject<ScrollView> m_scrollView;
    CCSafeObject<ControlButton> m_instantBtn, m_upBtn, m_jiasuBtn;
    CCSafeObject<Node> m_shalouImg, m_picNode, m_bar, m_timeBar, m_infoNode, m_infoList, m_timeBarNode, m_bigBG, m_smallBG, m_btnNode,
        m_headNode, m_nextNode, m_bigNode, m_smallNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_aboutLabel, m_barLabel, m_curLabel, m_nextLabel, m_curNumLabel, m_nextNumLabel,
        m_btnMsgLabel, m_inBtnGoldNum, m_timeLabel, m_timeLabel2, m_maxMsgLabel;
};
