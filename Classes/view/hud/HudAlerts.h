#pragma once
// What needs the player's attention: the column of alarms, the red frame, and the numbers on the buttons.
#include "HudPart.h"

class HudAlerts : private HudPart {
public:
    using HudPart::HudPart;

    void showNode(bool show, Node* alarm);  // those that are on close up
    void updateTime();                      // fire and watchtower
    void checkZombieAttack();
    void calmZombieAlarm();  // the guide's zombies were noticed
    void onWatchClick();
    void updateReportNode();

    void updateMailNum();
    void updateHelpData();
    void updateAllianceStatus();
    void refreshGoodsStatus();

protected:
    void bind(const Layout& layout);
    void start();

private:
    void checkCityFire();
    void checkWatchInfo();
    void showZombieOdds(const std::vector<const char*>& icons);
    void onShowFrameEff();

    CCSafeObject<Node> m_allianceHelpAll, m_watchNode, m_greenWatchNode, m_fireNode, m_reportNode;
    CCSafeObject<Node> m_watchGlow, m_fireGlow, m_showAttack, m_frameEffNode;
    CCSafeObject<Node> m_mailBGNode3, m_bagBGNode3, m_helpNumNode, m_alliance, m_alliance1, m_qtipNode;
    CCSafeObject<CCLabelVQ> m_mailBtnTimes, m_storeNum, m_helpNumText, m_helpNumTxt;
    std::vector<const char*> m_odds;  // as shown
    Vec2 m_goodsHome;
    bool m_marchComes = false, m_hasFrameSheet = false;
};
