#pragma once
// The three steps into an alliance, each with a banner now and then: 1 accept an invitation, 2 say hello, 3 move to the leader; -1: done.
// The stage stands in the player's record.
#include "HudPart.h"

class HudInvites : private HudPart {
public:
    using HudPart::HudPart;

    bool getSanBuQuShowed() const { return m_out; }  // the banner is out now
    void saveSanBuQuStage(int done);
    void onLeaveAllianceForSanBuQu() { resetBanner(); }
    void guideChangeNameEnd();
    void updateAllianceInvites();
    static bool checkAllInviteCondition();

    void askForLeaderPoint();
    void checkBanner();  // each second
    void resetBanner();

    // --- for features to come; nobody uses these yet
    void guideChangeNameBegin();

protected:
    void bind(const Layout& layout);
    void start();

private:
    void offerInvitation();
    void showBanner(const std::string& pic, const std::string& customUrl, const std::string& title, const std::string& text, float delay);
    void playInvitesFade(bool in);
    void onJoinAllianceBtnClick();
    void acceptInvitation();
    void sayHello();

    CCSafeObject<Node> m_moveNode, m_kuangnode, m_invite, m_flags[2];
    CCSafeObject<CCLabelVQ> m_title, m_tomic;
    std::vector<std::string> m_candidates;  // mails that are still to be offered; the newest is last
    std::string m_offered;                  // the one on the banner
    int m_ticks = 0;
    bool m_out = false;
};
