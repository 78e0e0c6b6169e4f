#pragma once
// What a building is and gives, below the building itself. One button shows all its levels; the other stops its work, tears it down or,
// at the headquarters, begins to move buildings. A panel.
#include "Ext/GUI/WindowKit.h"
#include "buildingTexts.h"

class FunBuildInfo;

class FunBuildView : public ArcPopupBaseView {
public:
    static FunBuildView* create(int buildingId) { return make<FunBuildView>(buildingId); }
    using ArcPopupBaseView::init;
    bool init(int buildingId);
    void onNewLogin() override;

private:
    enum class Action { none, cancel, demolish, move };
    void bindLayout(const Layout& layout) override;
    const FunBuildInfo* building() const;
    struct Job {
        int qid = 0;
        std::string key;
    };
    void showFacts();
    void showAction();
    static bool isRunning(const Job& job);
    bool isStillWorking(const Job& job);
    void askToCancel();
    void onDestroyClick();
    void onMoreClick();

    int m_buildingId = 0;
    std::vector<BuildingFact> m_facts;
    Job m_job;  // that the button stops
    Action m_action = Action::none;

    CCSafeObject<Node> m_mainNode, m_infoList, m_moreNode, m_destroyNode;
    CCSafeObject<ControlButton> m_instantBtn;
    CCSafeObject<CCLabelVQ> m_btnMsgLabel, m_upBtnMsgLabel, m_lvLabel, m_nameLabel, m_nextMsgLabel, m_requestLabel, m_titleLabel;
    Timer m_tick{this};
    Observers m_observers{this};
};
