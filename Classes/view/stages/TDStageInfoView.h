#pragma once
// What lies over a battle of the last line: Charge, health, waves and turrets, the buttons, and the menu of the place that is chosen.
#include "engine/scene/progress.h"
#include "view/kit/kit.h"

class TDDozizedoScene;
struct TurretCard;

class TDStageInfoCell : public LayoutCell<TDStageInfoCell> {
public:
    bool init() override { return load("TDStageInfoCell"); }
    void setData(const TurretCard& card);
    void setAffordable(bool affordable);

private:
    BIND_ALL(m_cardSunNum, m_picNode, m_unSelectCardNode, m_levelLab, m_kindSpr, m_quality, m_star1, m_star2, m_star3, m_star4, m_star5);
    CCSafeObject<CCLabelVQ> m_cardSunNum, m_levelLab;
    CCSafeObject<Node> m_picNode, m_unSelectCardNode;
    CCSafeObject<Sprite> m_kindSpr, m_quality, m_star1, m_star2, m_star3, m_star4, m_star5;
};

class TDStageInfoView : public CCAniNode, public LayoutView {
public:
    static TDStageInfoView* create(TDDozizedoScene& scene) { return make<TDStageInfoView>(scene); }
    using CCAniNode::init;
    bool init(TDDozizedoScene& scene);
    void refresh();
    void showMenu();  // of the scene's chosen place
    void showHintNode(const std::string& text);
    void addZombieHint(int kind);               // until the player has looked at it
    int armedSkill() const { return m_armed; }  // -1: none
    int takeArmedSkill();
    Node* getGuideNode(const std::string& name);

private:
    BIND_ALL(m_sunLabel, m_bloodLabel, m_enemyWaveLabel, m_maxHeroLabel, m_maxHeroBg, m_sunBg, m_bloodBg, m_enemyWaveBg, m_hintNode,
             m_hintLabel, m_pauseBtn, playSeedBtn, autoFightBtn, m_menuNode, m_menuTitle, m_cardNode, m_upgradeBtn, m_skillNode,
             m_newSkillHintLabel, m_skillBtn1, m_skillBtn2, m_skillBtn3, costNum1, costNum2, costNum3, onPauseClick, onChangePlaySpeed,
             onAutoFight, onUpgradeClick, onSkillBtn1, onSkillBtn2, onSkillBtn3, m_zombieHint1, m_zombieHint2, m_zombieHint3, onShowZombie1,
             onShowZombie2, onShowZombie3, m_continueBtn, onContinueClick, m_skillBtnClose1, m_skillBtnClose2, m_skillBtnClose3);
    void onPauseClick();
    void onChangePlaySpeed();
    void onAutoFight();
    void onUpgradeClick();
    void onContinueClick();  // the demonstration is won when the player has seen enough
    void onSkillBtn1() { onSkillBtn(0); }
    void onSkillBtn2() { onSkillBtn(1); }
    void onSkillBtn3() { onSkillBtn(2); }
    void onSkillBtn(int skill);
    void onShowZombie1() { onShowZombie(0); }
    void onShowZombie2() { onShowZombie(1); }
    void onShowZombie3() { onShowZombie(2); }
    void onShowZombie(size_t hint);
    void showZombieHints();
    void arm(int skill);
    void refreshSkills();
    std::string propertyOf(int skill, const char* what) const;
    void mark(ControlButton* button, bool on);

    TDDozizedoScene* m_scene = nullptr;  // whose child this is
    CCSafeObject<CCLabelVQ> m_sunLabel, m_bloodLabel, m_enemyWaveLabel, m_maxHeroLabel, m_hintLabel, m_menuTitle, m_newSkillHintLabel,
        costNum1, costNum2, costNum3;
    CCSafeObject<Node> m_maxHeroBg, m_sunBg, m_bloodBg, m_enemyWaveBg, m_hintNode, m_menuNode, m_cardNode, m_skillNode, m_skillBtnClose1,
        m_skillBtnClose2, m_skillBtnClose3;
    CCSafeObject<ControlButton> m_pauseBtn, playSeedBtn, autoFightBtn, m_upgradeBtn, m_skillBtn1, m_skillBtn2, m_skillBtn3, m_zombieHint1,
        m_zombieHint2, m_zombieHint3, m_continueBtn;
    std::vector<int> m_newZombies;                      // kinds, the oldest first
    std::vector<CCSafeObject<ProgressTimer>> m_covers;  // of skills that cool down
    int m_armed = -1;
    ListOf<TDStageInfoCell> m_cards;
    int m_shownCharge = -1;
    Timer m_hint{this}, m_continue{this};
};
