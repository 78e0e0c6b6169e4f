#pragma once
// A line of research in the HUD's column: free, at work, or locked while there is no month card for the second one.
#include "Ext/GUI/WindowKit.h"

class VQSkeletonAnimation;

class ScienceQueueCell : public CCAniNode, public LayoutView {
public:
    enum State { kLocked = -1, kIdle, kWorking };
    static ScienceQueueCell* create(int qid) { return make<ScienceQueueCell>(qid); }
    using CCAniNode::init;
    bool init(int qid);
    int getCurrState() const { return m_currState; }

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    void bindLayout(const Layout& layout) override;
    void onEnterFrame(float seconds);
    void become(State state, bool isFree);
    bool isSecond() const { return m_qid % 10 == 2; }
    bool isOnButton(Touch* touch) const;

    int m_qid = 0, m_scienceId = 0, m_showTime = 0;
    State m_currState = kIdle;
    bool m_freeShown = false;
    float m_aniTimer = 0;
    VQSkeletonAnimation* m_figure = nullptr;
    CCSafeObject<Node> m_iconNode, m_Snode, m_touchNode, m_btnSprite;
    CCSafeObject<CCLabelVQ> m_timeLabel;
};
