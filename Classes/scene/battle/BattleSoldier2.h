#pragma once
// Soldiers of the siege and of the parade ground.
#include "Ext/GUI/OnScreen.h"
#include "Figure.h"
#include "engine/base/weak.h"

enum ActionStatus { ACTION_STANDBY, ACTION_MOVE, ACTION_ATTACK, ACTION_HURT, ACTION_DIE };
void playStatus(Figure& figure, ActionStatus status, int loops, std::function<void()> then, int mostFrames = 12);

// Its figure hangs in `batchNode` and stays there; its arrows and stones fly in `pNode`, while it is on screen itself.
class BattleSoldier2 : public Node {
public:
    static BattleSoldier2* create(Node* batchNode, Node* pNode, int type, int pictureId, const std::string& prefix,
                                  const std::string& endDirection);
    Figure* getIconSpr() const { return m_figure; }
    void setSoldierPosition(Vec2 point);
    Vec2 getSoldierPosition() const { return m_figure->getPosition(); }

    void changeDirect(const std::string& direction, bool play);
    void playAnimation(ActionStatus status, float delay = 0, std::function<void()> then = nullptr, int loops = 0);  // 0: for ever
    void playDie();
    void moveToPosition(std::vector<Vec2> points, float delay, float speed);

    // --- for features to come; nobody uses these yet
    void removeFromBatchNode(float seconds);  // fades; below 0: in its own time

private:
    void animate();
    void playAttack();

    CCSafeObject<Figure> m_figure;
    WeakObject<Node> m_projectiles;
    int m_type = 0, m_loops = Figure::kForever, m_mostFrames = 12;
    ActionStatus m_status = ACTION_STANDBY;
    std::string m_endDirection;
    std::function<void()> m_then;
    Timer m_throws{this}, m_walkStart{this};
};

// A square of the parade ground. Types 1 to 4 are the kinds of soldiers.
class BattleSoldier2Group : public Node {
public:
    static BattleSoldier2Group* create(int groupType, int troopCount);
    void setFigureScale(float scale);
    void playIntro();  // they present arms, and one says the next of their lines

private:
    int m_type = 0, m_dialogIndex = 0;
    std::vector<CCSafeObject<BattleSoldier2>> m_soldiers;
    std::string m_picture;
    Timer m_forget{this};
};
