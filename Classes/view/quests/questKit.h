#pragma once
// What the windows of quests share.
#include "controller/quests/QuestController.h"
#include "view/kit/kit.h"

void showQuestIcon(Node* holder, const QuestInfo& quest, float size);  // with its small one in the upper right corner
void showQuestProgress(const QuestInfo& quest, CCLabelVQ* text, Node* bar = nullptr);
void openQuestRewards(const QuestInfo& quest);

// The quest that the game recommends: its button claims the reward, or leads to where it can be fulfilled.
class QuestRecommendedCell : public LayoutCell<QuestRecommendedCell> {
public:
    static constexpr float kHeight = 198;
    bool init() override { return load("QuestRecommendedCell", {dozizedo(22)}); }
    void setData(QuestInfo* quest);
    void setData(QuestInfo* quest, bool isOpen);  // in a list that shows below it what it pays: an arrow tells
    ControlButton* button() const { return m_btnReward; }

private:
    BIND_ALL(m_headNode, m_descTxt, m_progress, m_progressTxt, m_btnReward, m_goInfoBtn, onRewardBtnClick);
    void onRewardBtnClick();
    CCSafeObject<Node> m_headNode, m_progress, m_goInfoBtn;
    CCSafeObject<CCLabelVQ> m_descTxt, m_progressTxt;
    CCSafeObject<ControlButton> m_btnReward;
    CCSafeObject<QuestInfo> m_quest;
};

// Either window of quests: it follows their states, and the tutorial finds its way through it.
class QuestWindow : public PopupBaseView {
public:
    QuestWindow();
    void onShown() override;
    bool onBackKey() override;
    Node* getGuideNode(const std::string& name);

protected:
    virtual void refresh() = 0;
    void showOpened(int heading);  // the row below it, which a tap has opened, comes into sight
    MixedList m_list;
    CCSafeObject<Node> m_listContainer;

private:
    Observers m_observers{this};
};
