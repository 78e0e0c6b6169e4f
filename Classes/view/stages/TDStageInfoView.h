#pragma once
// What lies over a battle of the last line: Charge, health, waves and turrets, the buttons, and the menu of the place that is chosen.
#include "view/kit/kit.h"

class TDDozizedoScene;
struct TurretCard;

class TDStageInfoCell : public LayoutCell<TDStageInfoCell> {
public:
    bool init() override { return load("TDStageInfoCell"); }
    void setData(const TurretCard& card);
    void setAffordable(bool affordable);

private:
    BIND_ALL(m_cardSunNum, m_picNode, m_unSelectCardNode, m_levelLab, m_kindSpr);
    CCSafeObject<CCLabelVQ> m_cardSunNum, m_levelLab;
    CCSafeObject<Node> m_picNode, m_unSelectCardNode;
    CCSafeObject<Sprite> m_kindSpr;
};

class TDStageInfoView : public CCAniNode, public LayoutView {
public:
    static TDStageInfoView* create(TDDozizedoScene& scene) { return make<TDStageInfoView>(scene); }
    using CCAniNode::init;
    bool init(TDDozizedoScene& scene);
    void refresh();
    void showMenu();  // of the scene's chosen place
    void showHintNode(const std::string& text);

private:
    BIND_ALL(m_sunLabel, m_bloodLabel, m_enemyWaveLabel, m_maxHeroLabel, m_sunBg, m_bloodBg, m_enemyWaveBg, m_hintNode, m_hintLabel,
             m_pauseBtn, playSeedBtn, autoFightBtn, m_menuNode, m_menuTitle, m_cardNode, m_upgradeBtn, onPauseClick, onChangePlaySpeed,
             onAutoFight, onUpgradeClick);
    void onPauseClick();
    void onChangePlaySpeed();
    void onAutoFight();
    void onUpgradeClick();
    void mark(ControlButton* button, bool on);

    TDDozizedoScene* m_scene = nullptr;  // whose child this is
    CCSafeObject<CCLabelVQ> m_sunLabel, m_bloodLabel, m_enemyWaveLabel, m_maxHeroLabel, m_hintLabel, m_menuTitle;
    CCSafeObject<Node> m_sunBg, m_bloodBg, m_enemyWaveBg, m_hintNode, m_menuNode, m_cardNode;
    CCSafeObject<ControlButton> m_pauseBtn, playSeedBtn, autoFightBtn, m_upgradeBtn;
    ListOf<TDStageInfoCell> m_cards;
    int m_shownCharge = -1;
    Timer m_hint{this};
};
