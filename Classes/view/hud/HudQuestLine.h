#pragma once
// The strip with the quest that the game recommends next, or with the chapter that runs.
#include "HudPart.h"
#include "records/quests/QuestInfo.h"

class HudQuestLine : private HudPart {
public:
    using HudPart::HudPart;

    void onQuestStateUpdate(Ref* claimed = nullptr);
    bool isQuestNeedGuide() const;

    void showQuest();        // the list of all
    void onQuestBtnClick();  // claims, or goes
    void onClickTarget();
    void pressQuestButtons(bool down);

    void onQuestGuide(bool show);  // a frame of fire around "go", for new players
    void hideQuestRect();
    bool isQuestIconVisible() const { return m_questIcon->isVisible(); }
    void hideQuest();  // until the telephone has brought it
    void telephoneShowAni();

protected:
    void bind(const Layout& layout);
    void start();

private:
    bool isComplete() const;  // the reward waits
    std::string lineText() const;
    void addLine(const std::string& text, Color3B color, float y);
    void showButtons(bool complete);
    void pointToQuest();
    void showQuestAni();
    void showQuestAniEnd();

    CCSafeObject<Node> m_questIcon, m_telepIcon, m_bigKuang, m_questTipBG, m_canGet, m_questNameNode, m_questAnimNode;
    CCSafeObject<Node> m_questGotoBg, m_questReceiveBg, m_claimGlow;
    CCSafeObject<CCLabelVQ> m_questTipNum;
    CCSafeObject<QuestInfo> m_recommendQuest;
};
