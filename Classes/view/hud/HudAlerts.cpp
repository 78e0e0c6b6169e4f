#include "Ext/notices.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/items/ToolController.h"
#include "controller/mail/MailController.h"
#include "controller/marches/EnemyInfoController.h"
#include "hudKit.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/alliancewar/notices.h"
#include "records/city/notices.h"
#include "records/heroes/notices.h"
#include "records/items/notices.h"
#include "records/mail/notices.h"
#include "records/marches/notices.h"
#include "view/exploration/exploration.h"
#include "view/marches/marches.h"
#include "view/stages/defence.h"
#include "view/tutorial/tutorial.h"
#include "view/world/world.h"

using namespace hud;

static bool isHostile(const EnemyInfo& march) {
    constexpr int hostile[] = {kAttackMarch, kScoutMarch, 2, kRallyMarch, kHuntMarch, kKnightMarch, kZombieMarch, kMissileMarch};
    return std::ranges::count(hostile, march.type) && !(march.type == kAttackMarch && EnemyInfoController::isFriend(march));
}

static bool guidesThroughZombies() {
    const auto& marches = enemyInfo().enemies;
    return marches.size() == 1 && marches[0].type == kZombieMarch && !settings().getStringForKey("zombieGuide").empty();
}

static void showCount(Node* badge, Label* label, int count) {
    badge->setVisible(count > 0);
    label->setString(count > 99 ? "99+" : CC_ITOA(count));
}

void HudAlerts::bind(const Layout& layout) {
    BIND_PART(m_watchNode, m_watchGlow, m_greenWatchNode, m_showAttack, m_fireNode, m_fireGlow, m_reportNode, m_frameEffNode,
              m_allianceHelpAll, m_helpNumText, m_mailBGNode3, m_mailBtnTimes, m_bagBGNode3, m_storeNum, m_helpNumNode, m_helpNumTxt,
              m_alliance, m_alliance1, m_qtipNode);
}

void HudAlerts::start() {
    m_goodsHome = m_bagBGNode3->getPosition();
    m_reportNode->setVisible(false);
    // Each runs now, and whenever one of its names is posted.
    auto follow = [this](std::initializer_list<const char*> names, auto show) {
        m_observers.on(names, show);
        show();
    };
    follow({notice::cityFireChanged, notice::viewChanged, notice::warningChanged}, [this] { updateTime(); });
    follow({notice::warningChanged}, [this] { onShowFrameEff(); });
    follow({notice::mailsChanged, notice::savedMailsChanged, notice::mailsDeleted, notice::mailRead}, [this] { updateMailNum(); });
    follow({notice::applicationsChanged,
            notice::allianceBadges,
            notice::allianceDutiesChanged,
            notice::allianceChanged,
            notice::alliedMarchesChanged},
           [this] { updateHelpData(); });
    follow({notice::newTools}, [this] { refreshGoodsStatus(); });
    follow({notice::heroTips, notice::heroesChanged, notice::toolsChanged}, [this] { m_qtipNode->setVisible(heroes().canImproveAny()); });
    m_observers.on(notice::monsterReportsChanged, [this] { updateReportNode(); });
    m_observers.on(notice::mailsDeleted, [this] {
        if (!mails().findGroup(mailType::hunt)) showNode(false, m_reportNode);
    });
}

// --- alarms

void HudAlerts::showNode(bool show, Node* alarm) {
    alarm->setVisible(show);
    float y = CCCommonUtils::isPad() ? 354 : 337;
    for (Node* each : {m_allianceHelpAll, m_watchNode, m_greenWatchNode, m_fireNode, m_reportNode}) {
        if (!each->isVisible()) continue;
        each->setPositionY(y);
        y += 80;
    }
}

void HudAlerts::updateTime() {
    checkCityFire();
    checkWatchInfo();
    // An open window shows only the inner edge of the alarm's frame, so that its first letters can be read.
    const float off = isWindowOpen() ? 36 : 0;
    m_frameEffNode->setScaleX(1 + off / m_node->getContentSize().width);
    m_frameEffNode->setScaleY(1 + off / m_node->getContentSize().height);
}

void HudAlerts::checkCityFire() {
    const bool burns = sceneId() == kCityScene && data().getExactTimeStamp() * 1000 < data().cityFireTime;
    showNode(burns, m_fireNode);
    if (!burns) m_fireGlow->removeAllChildren();
    else if (!m_fireGlow->getChildrenCount()) ParticleController::burst(m_fireGlow, "CombustionUI_", 2, {-320, 0}, 0, false);
}

void HudAlerts::checkWatchInfo() {
    bool red = false;
    m_marchComes = false;
    std::vector<const char*> odds;
    if (sceneId() == kCityScene || sceneId() == kWorldScene) {
        for (const EnemyInfo& march : enemyInfo().enemies) {
            if (enemyInfo().isIgnored(march.uuid)) continue;
            m_marchComes = true;
            red |= isHostile(march);
            if (march.type != kZombieMarch) continue;
            const double army = player().getArmyPower();
            odds.push_back(army > 1.2 * march.zombieTotalPower ? "icon_green.png"
                           : army < march.zombieTotalPower     ? "icon_red.png"
                                                               : "icon_yellow.png");
        }
        if (m_marchComes) postNotification(notice::burnBuildings);
        else if (isDefenceRunning() && m_hud.m_mainControlNode->isVisible()) red = true;
        else postNotification(notice::putFiresOut);
    }
    showNode(red, m_watchNode);
    showNode(m_marchComes && !red, m_greenWatchNode);
    showZombieOdds(odds);
    if (!red) m_watchGlow->removeAllChildren();
    else if (!m_watchGlow->getChildrenCount())
        if (Node* glow = ParticleController::createParticle("Watchtower", {10, 0})) m_watchGlow->addChild(glow);
}

void HudAlerts::showZombieOdds(const std::vector<const char*>& icons) {
    if (icons == m_odds) return;
    m_odds = icons;
    m_showAttack->removeAllChildren();
    for (const char* name : icons) {
        Sprite* icon = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(name), 41, true);
        icon->setPositionX(-44.f * m_showAttack->getChildrenCount());
        m_showAttack->addChild(icon);
    }
}

// Whoever announces the zombies arms the warning; it comes once, in their last ten seconds.
void HudAlerts::checkZombieAttack() {
    for (const EnemyInfo& march : enemyInfo().enemies) {
        if (march.type != kZombieMarch || enemyInfo().isIgnored(march.uuid)) continue;
        const double left = march.arrival - data().getWorldTime();
        const bool warns = left >= 1 && left <= 10 && settings().getStringForKey("ZombieAttack") == "1";
        settings().setStringForKey("ZombieAttackWin", warns ? "1" : "0");
        if (warns || left < 1) settings().setStringForKey("ZombieAttack", "0");
        if (warns) warnOfHorde();
    }
}

void HudAlerts::onShowFrameEff() {
    constexpr int threats[] = {0, 4, 8, 9};
    m_frameEffNode->removeAllChildren();
    if (!std::ranges::count(threats, enemyInfo().warningLevel)) return;
    if (!std::exchange(m_hasFrameSheet, true)) CCLoadSprite::autoDoResourceByDozizedoIndex(28, m_node);
    Node* frame = CCLoadSprite::createScale9Sprite("Spine/Single/red_frame_test.png");
    frame->setName("redFrame");
    frame->setAnchorPoint(kAnchorMiddle);
    constexpr float kScale = 5;
    frame->setScale(kScale);
    frame->setContentSize(m_node->getContentSize() * (1 / kScale));
    frame->setOpacity(0);
    frame->runAction(RepeatForever::create(Sequence::create(FadeTo::create(1, 200), FadeTo::create(1, 0))));
    m_frameEffNode->addChild(frame);
}

void HudAlerts::calmZombieAlarm() {
    if (guidesThroughZombies()) m_frameEffNode->removeAllChildren();
}

void HudAlerts::onWatchClick() {
    calmZombieAlarm();
    if (m_marchComes || !isDefenceRunning() || sceneId() != kCityScene)
        return void(guidesThroughZombies() ? openMonsterAttackUp() : openWatchtower());
    if (!showNewestZombie()) hint(lang("191002"));
    tellGuide("UI_watchNode");
}

void HudAlerts::updateReportNode() {
    if (m_reportNode->isVisible() || isReportHeldBack()) return;
    showNode(true, m_reportNode);
    m_reportNode->setPositionX(m_reportNode->getPositionX() + 200);
    m_reportNode->runAction(MoveBy::create(1, {-200, 0}));
}

// --- numbers on buttons

void HudAlerts::updateMailNum() { showCount(m_mailBGNode3, m_mailBtnTimes, mails().unreadMails()); }

void HudAlerts::updateHelpData() {
    const bool member = player().isInAlliance();
    const int requests = member ? player().allianceInfo->helpCount : 0;
    showNode(requests > 0, m_allianceHelpAll);
    m_helpNumText->setString(CC_ITOA(requests));
    const bool isOpen = member && !CCCommonUtils::checkWangzhan();
    showCount(m_helpNumNode, m_helpNumTxt, isOpen ? ownAlliance().getAllianceShowNum() - requests : 0);
    updateAllianceStatus();
}

void HudAlerts::updateAllianceStatus() {
    m_alliance->setVisible(player().isInAlliance());
    m_alliance1->setVisible(!player().isInAlliance());
}

void HudAlerts::refreshGoodsStatus() {
    m_bagBGNode3->stopAllActions();
    m_bagBGNode3->setPosition(m_goodsHome);
    showCount(m_bagBGNode3, m_storeNum, int(tools().newGoodsList.size()));
    if (!m_bagBGNode3->isVisible()) return;
    auto hop = [this](float by) {
        return Sequence::create(EaseExponentialIn::create(MoveTo::create(0.2f, m_goodsHome + Vec2(0, by))),
                                MoveTo::create(0.2f, m_goodsHome));
    };
    m_bagBGNode3->runAction(
        RepeatForever::create(Sequence::create(Repeat::create(Sequence::create(hop(3), hop(-3)), 3), DelayTime::create(5))));
}
