#pragma once
// Makes a picture answer to a finger, also in a list: a drag is no tap, and what is hidden or scrolled away hears nothing. The touch
// goes on to what lies behind.
#include "Ext/GUI/Touchable.h"

class TapArea : public Touchable<Node> {
public:
    static TapArea* over(Node* node, Rect box, std::function<void()> tapped);  // in the node's points; in place of the one that it has
    static TapArea* over(Node* node, std::function<void()> tapped) { return over(node, {{}, node->getContentSize()}, std::move(tapped)); }
    std::function<void(bool down)> held;  // from the touch until the finger lifts or drags

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onTouchCancelled(Touch*, Event*) override { setDown(false); }
    void onExit() override;

private:
    void setDown(bool down);
    std::function<void()> m_tapped;
    bool m_down = false;
};
