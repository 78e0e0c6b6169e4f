#pragma once
// What the windows of research share among themselves.
#include "controller/research/ScienceController.h"
#include "engine/scene/progress.h"
#include "view/kit/kit.h"

class ScienceListViewEx;

constexpr int kFirstQuestScience = 700200;
bool isFirstResearchQuest();  // the recommended quest asks for that science

ScrollView* addScienceList(Node* area);  // vertical, as large as the area
void scrollToTop(ScrollView* list, float contentHeight);
ProgressTimer* barOfTaggedSprite(Node* holder, Vec2 from);  // its sprite with tag 110 becomes a bar that grows from this edge

PopupBaseView* makeScienceInfoDetail(int scienceId);
PopupBaseView* makeScienceUnLockLimit(int fieldId, ScienceListViewEx* page);
PopupBaseView* makeScienceMaxView(int fieldId);
PopupBaseView* makeScienceListView(int instituteId);

// The two forms of the institute's page.
class ScienceFieldsPage : public PopupBaseView {
public:
    void onShown() override;
    void onNewLogin() override { refresh(); }
    void onExit() override;

protected:
    bool initPage(const char* layout, int instituteId);
    virtual void refresh() = 0;  // every second, and when research has changed
    virtual void onReady() {}
    void openTree(int fieldId, int focusId, int handId);  // behind the page's fading
    void onClearCDClick();
    static ScienceItemInfo* firstRunning();

    int m_buildingId = 0;
    bool m_ready = false;
    CCSafeObject<Node> m_infoList;
    CCSafeObject<CCLabelVQ> m_desLabel;
    CCSafeObject<ScrollView> m_scrollView;

private:
    Timer m_tick{this}, m_leaving{this};
    Observers m_observers{this};
};
