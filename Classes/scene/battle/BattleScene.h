#pragma once
// The replay of the fight in `BattleObjectManager`. It announces each step and each round; the units do the rest.
#include "BattleUnit.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/HFViewport.h"
#include "Ext/GUI/LayoutView.h"
#include "engine/ui/control_button.h"

constexpr float kRoundSeconds = 0.8f;  // at the slowest speed
constexpr Color3B kReplayRed{255, 0, 0};
Node* addReplayLabel(Node* parent, const std::string& text, Vec2 place, Color3B color = {255, 255, 255}, float size = 22);

class BattleScene : public Layer, public LayoutView, public ITouchDelegate {
public:
    static BattleScene* create() { return make<BattleScene>(); }
    bool init() override;
    static void goBackMainScene();

    BattleUnit* getUnitByIndex(int side, int index) const;  // troops only; null: none
    Node* getSoldierNode() const { return m_soldierNode; }
    Node* getBloodNode() const { return m_bloodNode; }

private:
    void bindLayout(const Layout& layout) override;
    void setView();
    void initBattle();
    void placeSide(const BattlePlayer& player);
    void destory();
    void replay();
    void setSpeed(float step);
    void onGoBackSelector() { goBackMainScene(); }
    void onX1click() { setSpeed(1); }
    void onX2click() { setSpeed(0.5f); }
    void onX3click() { setSpeed(1.f / 3); }

    void updateSequence(float seconds);
    bool canPlay(const BattleResult& step) const;
    void showArmyForce();
    void checkEnd();

    CCSafeObject<Node> m_battleNode, m_bgNode, m_soldierNode, m_forceNode, m_bloodNode;
    CCSafeObject<ControlButton> m_x1Btn, m_x2Btn, m_x3Btn;
    CCSafeObject<CCLabelVQ> m_sLabel;
    std::vector<CCSafeObject<BattleUnit>> m_troops[2], m_generals;  // troops by side
    BattleObjectManager m_battle;
    int m_round = 0;
    float m_time = 0;
    Observers m_observers{this};
    Timer m_endCheck{this}, m_order{this}, m_result{this};
};
