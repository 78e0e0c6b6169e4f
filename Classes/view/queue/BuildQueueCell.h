#pragma once
// A builder in the HUD's column: idle, at work with a countdown, about to finish for free, or locked because his rent is over. It follows
// its queue by itself, and posts `notice::queueListUnfolded` when the column should unfold to show it. Its origin is its middle.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"

class QueueInfo;
class VQSkeletonAnimation;

class BuildQueueCell : public CCAniNode, public LayoutView {
public:
    enum State { kUnknown = -1, kIdle, kWorking, kLocked };
    static constexpr int kFirst = 1101, kSecond = 1102;  // queue ids

    static BuildQueueCell* create(int qid) { return make<BuildQueueCell>(qid); }
    BuildQueueCell();
    ~BuildQueueCell() override;
    using CCAniNode::init;
    bool init(int qid);

    int getCurrState() const { return m_currState; }
    bool isFree() const { return m_isFree; }  // the job can be finished for nothing
    void setQid(int qid);
    void onEnterFrame(float seconds);

    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    void bindLayout(const Layout& layout) override;
    BuildQueueCell* other() const;  // the other builder's cell, when it is on screen
    void become(State state, bool free, int rentLeft);
    void showTime();
    void unfoldForLocked();
    void remindOfRent(const QueueInfo& queue, int rentLeft);
    void blinkRent(int rentLeft, float seconds);
    void addIntroTip();
    void removeIntroTip();
    void showBubble(float seconds);
    void hideBubble();
    void onGuideShowVipInfo();
    void onRevAllianceHelp(int building);
    bool hitsBubble(Touch* touch);
    bool hitsButton(Touch* touch);
    void tapWorking(int building, Touch* touch);
    void tapIdle();

    int m_qid = 0;
    int m_speedupSwitch = 0;
    State m_currState = kUnknown;
    State m_firstSeen = kUnknown;  // of the first builder, when the locked second one last looked
    bool m_isFree = false;
    int m_leftTime = 0, m_showTime = 0, m_writtenTime = -1;
    int m_lastRentLeft = 0;
    float m_animElapsed = 0;

    CCSafeObject<Node> m_Snode, m_iconNode, m_touchNode, m_particleNode, m_info2Node, m_info3Node, m_touchInfo3, m_hand2BG1, m_hand2BG3,
        m_btnSprite, m_introTip;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_hand2Label, m_hand3Label, m_vipInfoLabel, m_btnText;
    CCSafeObject<VQSkeletonAnimation> m_figure;
    Timer m_bubbleTimer{this}, m_hintPause{this};
    Observers m_observers{this};
};
