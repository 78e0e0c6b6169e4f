#pragma once
// A row of the mail lists. A tap opens it, a swipe to the left uncovers its delete button.
#include "records/mail/MailInfo.h"
#include "view/kit/kit.h"

struct MailRow {
    CCSafeObject<MailInfo> mail;  // null: the row at the end, which tells that there is more
    bool isFolder = false;        // it stands for the mail's whole folder

    std::string uid() const { return isFolder ? "" : mail->uid; }  // these two name it in the selection
    int folder() const { return isFolder ? mail->tabType : 0; }
};

class MailCell : public LayoutCell<MailCell> {
public:
    static constexpr float kHeight = 125, kLoadRowHeight = 60;
    bool init() override;
    void setData(const MailRow& row);

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchMoved(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    void onTouchCancelled(Touch*, Event*) override;

private:
    BIND_ALL(m_moveNode, m_picNode, m_nameText, m_timeText, m_summaryText, m_rewardNode1, m_mailRwardIcon, m_saveMark, m_unreadNode,
             m_editNode, m_sprSel, m_deleteBG, m_touchShade, m_readShade, m_loadLabel);
    void showTexts();
    void showAmounts(const Rewards& amounts);
    void showDelState();
    void onTap(Touch* touch);
    void slide(bool open);

    MailRow m_row;
    enum { kResting, kSwiping, kScrolling } m_gesture = kResting;
    static inline WeakObject<MailCell> s_openRow;
    CCSafeObject<Node> m_moveNode, m_picNode, m_rewardNode1, m_mailRwardIcon, m_saveMark, m_unreadNode, m_editNode, m_sprSel, m_deleteBG,
        m_touchShade, m_readShade;
    CCSafeObject<CCLabelVQ> m_nameText, m_timeText, m_summaryText, m_loadLabel;
    Observers m_observers{this};
};
using MailSystemCell = MailCell;  // a folder's own list has the same rows
