#pragma once
// The helicopter on its pad: it flies out on a mission, stays away as long as the mission's queue runs, and comes back with a bubble.
// The player gets it with the second day's reward; until then only the pad and its horn are there.
#include "Ext/GUI/WindowKit.h"

class DozizedoScene;

// Over the pad: the time that the mission still takes, or the bubble.
class RescueHelicopterState : public CCAniNode, public LayoutView {
public:
    static RescueHelicopterState* create() { return make<RescueHelicopterState>(); }
    bool init() override;
    void showProgressBar(bool visible);  // and counts down
    void showGetBubble(bool visible);
    bool isHeliBubbleVisible() const { return m_resHeliNode->isVisible(); }

    std::function<void()> onGet, onTimeUp;

private:
    void bindLayout(const Layout& layout) override;
    void onHeliBtnClick() { onGet(); }
    void showTime();

    CCSafeObject<Node> m_upNode, m_bar, m_bar2, m_iconNode, m_resHeliNode, m_heliIconNode, m_jiuyuanLabel;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_msgLabel;
    Observers m_observers{this};
    Timer m_tick{this};
};

class RescueHelicopter : public Node {
public:
    static RescueHelicopter* create(DozizedoScene& city) { return autoreleased(new RescueHelicopter(city)); }
    void setNamePos(Vec2 middle);  // puts it on the map
    void checkHelicopterStatus();

    void addFlyCount();  // a flight is asked for; while the helicopter is away, it waits
    void launch();
    bool isAway() const { return m_away; }
    static bool isInService();  // the player has it, and may send it
    Node* touchArea() const { return m_horn; }
    bool takeTap(Touch* touch);  // true: it was for the helicopter

    // --- for features to come; nobody uses these yet
    Sprite* getHelicopterSpr() const { return m_helicopter; }

private:
    explicit RescueHelicopter(DozizedoScene& city) : m_city(city) {}
    void createHelicopter();
    void showState(bool back);
    void spinRotor(const char* heading);
    void raiseDust(float scale);
    void fly(FiniteTimeAction* way, void (RescueHelicopter::*then)());
    void helicopterGoTurn(), helicopterDisappear(), helicopterFlyBack(), helicopterReturn(), prepareToLand(), helicopterLanded();
    void secondRewardCallback();
    void onClickThis();
    void helicopterGetCall();
    void leadOn();

    DozizedoScene& m_city;
    CCSafeObject<Sprite> m_helicopter, m_horn;
    CCSafeObject<RescueHelicopterState> m_state;
    bool m_away = false, m_busy = false;
    int m_flyCount = 0;
    Observers m_observers{this};
    Timer m_launches{this}, m_return{this}, m_tap{this};
};
