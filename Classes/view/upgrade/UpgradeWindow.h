#pragma once
// What both upgrade windows do: list what a building's next level needs, ask what must be asked, and start the work or buy it at once.
// With a site (`pos` above 0) `buildId` is a type, and the window builds a new one there.
#include "Ext/GUI/WindowKit.h"
#include "UpgradeNeeds.h"
#include "engine/ui/scroll_view.h"
#include "records/city/FunBuildInfo.h"

class RequirementRow;

class UpgradeWindow : public ArcPopupBaseView, private ScrollViewDelegate {
public:
    void updateInfo();                   // shows everything anew
    void refreshView(Dictionary* data);  // turns to the building "buildId"
    Node* getGuideNode(int key);         // the main button, for the building's id or type
    int getBuildId() const { return m_buildId; }

    void onCreateOrUpClick();
    void onInstantClick();

    void onShown() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

    // --- for features to come; nobody uses these yet
    void onYesOpen();      // hires the second builder for one unit of time
    void onGotoSpdView();  // gold ends the job of the builder who is done first

protected:
    struct Style {
        const char* layout;
        float rowHeight;
        ScienceRows sciences;
        RequirementRow* (*makeRow)(const Need&);
    };
    bool initWindow(const Style& style, int buildId, int pos);
    void bindLayout(const Layout& layout) override;
    bool hasBackButton() const override { return false; }            // the HUD shows its own
    virtual void updateParasInfo(const FunBuildInfo& building) = 0;  // what the next level brings
    virtual void npc() = 0;                                          // the adviser

    bool isNew() const { return m_pos > 0; }
    int type() const;
    Sprite* unitPicture(float size);  // of m_soldierId, grey: it can't be had yet
    static Sprite* adviserPicture(const char* frame);
    void setListTop(float y);  // the list of needs reaches up to there

    int m_buildId = 0, m_pos = 0;
    std::string m_soldierId;  // the next unit that the building opens; empty: none
    CCSafeObject<Node> m_iconNode, m_cellList;
    CCSafeObject<ControlButton> m_upBtn;
    CCSafeObject<CCLabelVQ> m_nextLabel, m_nextLvLabel, m_nextMsgLabel;

private:
    std::optional<FunBuildInfo> building() const;
    UpgradeNeeds needsNow() const;
    void showRows();
    void showPrices();
    void showButtons(bool upgrade, bool instant);
    void checkButtonLight();
    void scrollViewDidScroll(ScrollView*) override { checkButtonLight(); }

    using Step = void (UpgradeWindow::*)();
    CallFunc* later(Step step);
    void warnOfDiner(Step then);
    void warnOfShield(Step then);
    void onTouchUpBtn();
    bool offerRent();
    void onOkUp();
    void showWarningInstantUp();
    bool send(int gold, bool forMissing);
    void onLastUp(int missingGold);
    void onOkInstantUp();

    Style m_style{};
    UpgradeNeeds m_needs;  // as the list shows them
    bool m_wasShown = false;
    Timer m_rebuild{this};
    Observers m_observers{this};

    CCSafeObject<ScrollView> m_scrollView;
    CCSafeObject<Node> m_mainNode, m_infoList, m_btnNode, m_inBtnNode;
    CCSafeObject<ControlButton> m_instantBtn;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_lvLabel, m_timeLabel, m_upBtnMsgLabel, m_btnMsgLabel, m_inBtnGoldNum;
};
