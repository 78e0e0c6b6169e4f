#pragma once
// News that roll through the top of the screen.
#include "CCVQTouchNode.h"
#include "Ext/hook.h"
#include "LayoutView.h"
#include "OnScreen.h"
#include <array>

// One line, led by an icon if there is one, rolls through a window that is centred on the node. After its passes it goes; 0: never.
class FlyRollingText : public Node {
public:
    static FlyRollingText* create(const std::string& text, float width, float fontSize, Color3B color, float speed, int passes,
                                  const std::string& icon = "") {
        return createNode<FlyRollingText>(text, width, fontSize, color, speed, passes, icon);  // null without speed
    }
    using Node::init;
    bool init(std::string text, float width, float fontSize, Color3B color, float speed, int passes, const std::string& icon);
    float getRollingTime() const { return m_rollingTime; }  // of all passes

private:
    float m_rollingTime = 0;
};

enum FlyHintType { kHintServerUpdate = 0, kHintKingdom = 1, kHintCommon = 2, kHintChat = 3 };

// Opens, lets its text roll once and folds away; it goes when its time has come. A server update's opens again at its marks. Whoever makes
// it places it.
class FlySystemUpdateHint : public CCAniNode, public LayoutView {
public:
    static constexpr std::array kMarks{900, 600, 300, 60};  // seconds before a server update
    // The time is the server's, in milliseconds. Null while the chat screen covers the game: it shows the notice itself.
    static FlySystemUpdateHint* create(double time, bool showAtOnce, const std::string& text, int kind, const std::string& icon);
    using CCAniNode::init;
    bool init(double time, bool showAtOnce, const std::string& text, int kind, const std::string& icon);
    float getRollTime() const { return m_rollTime + 0.6f; }  // of one showing, with opening and folding

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    void bindLayout(const Layout& layout) override;
    void loop();
    void open();
    FlyRollingText* makeText() const;
    const Hook<void()>* tapAction() const;  // null: a tap leads nowhere
    CCSafeObject<Node> m_container, m_clickArea;
    std::string m_text, m_icon;
    double m_time = 0;
    float m_rollTime = 0;
    int m_kind = kHintCommon, m_secondsLeft = 0;
    bool m_showAtOnce = false;
    Timer m_timer{this};
    Observers m_observers{this};
};
