#pragma once
// What covers the whole screen and is no window of the stack: a fallen city, a phone call. As a member, made with `this`. While it is on
// screen, the back key leaves alone what lies behind it, and the tutorial waits.
#include "engine/scene/node.h"

class PopupBaseView;

class ScreenCover {
public:
    explicit ScreenCover(Node* owner, std::function<void()> onBackKey = [] {});
    ~ScreenCover();
    ScreenCover(const ScreenCover&) = delete;
    static ScreenCover* shown();                      // the newest; null: there is none
    bool isUnder(const PopupBaseView* window) const;  // a dialog that came later
    void onBackKey() const { m_onBackKey(); }

private:
    Node* m_owner;
    std::function<void()> m_onBackKey;
};
