// What the player hears of a horde that comes for his city: a banner in its last seconds, another when it was there, and how it ended.
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "controller/lord/TalentController.h"
#include "controller/mail/MailController.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/base/clock.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/scene/actions.h"
#include "exploration.h"
#include "records/data.h"
#include "records/mail/MailGroups.h"
#include "records/mail/notices.h"
#include "records/marches/notices.h"
#include "view/kit/kit.h"

namespace {

// "ZombieAttackWin": the result of this attack needn't be opened any more. "ZombieShowWin": the player went to the horde.
constexpr const char *kPicture = "ZombiePic", *kSeen = "ZombieAttackWin", *kWentThere = "ZombieShowWin";
std::string noted(const char* key) { return UserDefault::getInstance().getStringForKey(key); }
void note(const char* key, const std::string& value) { UserDefault::getInstance().setStringForKey(key, value); }

std::string pictureOf(const std::string& horde, const char* column, const std::string& otherwise) {
    const std::string frame = CCCommonUtils::getPropById(horde, column) + ".png";
    return CCLoadSprite::getSF(frame) ? frame : otherwise;
}

// --- the result

const MailMonsterInfo* newestAttack() {  // null: no horde has come for the city
    if (const auto* mail = dynamic_cast<MailMonsterCellInfo*>(mails().findGroup(mailType::hunt)))
        for (auto& hunt : mail->monsters)
            if (!hunt->zombieSiegeMail.empty()) return hunt;
    return nullptr;
}

class ZombieAttackWin : public PopupBaseView {
public:
    static ZombieAttackWin* create() { return make<ZombieAttackWin>(); }
    bool init() override {
        talents().makeEndowment();
        if (!load("ZombieAttackGift", {common(109), common(15), itemIcons()})) return false;
        setModelLayerTouchCallback([this](Touch*) { closeSelf(); });
        setTouchEnabled(true);
        m_observers.on(notice::mailsChanged, [this] { setData(); });
        return true;
    }
    void onShown() override { setData(); }

private:
    BIND_ALL(m_nameLV, m_node_false, m_node_win, m_rewardNode, m_powerTitleText, m_powerText, m_woundedTitleText, m_woundedText,
             m_numTitleText, m_numText, m_killTitleText, m_killText, m_posTxt, m_posBG, m_tipText, m_iconNode, m_hand, onOKBtnClick,
             onRewardBtnClick);

    // Of a horde that came; else of the newest hunt, and not of a first kill.
    static const MailMonsterInfo* report() {
        if (const MailMonsterInfo* attack = newestAttack()) return attack;
        const auto* mail = dynamic_cast<MailMonsterCellInfo*>(mails().findGroup(mailType::hunt));
        if (!mail || mail->monsters.empty()) return nullptr;
        const bool skips = mail->monsters[0]->resultKind == MailMonsterInfo::kFirstKill && mail->monsters.size() > 1;
        return mail->monsters[skips];
    }

    void setData() {
        m_iconNode->removeAllChildren();
        const MailMonsterInfo* hunt = report();
        const bool hasLost = hunt && hunt->resultKind == MailMonsterInfo::kSurvived;
        m_node_false->setVisible(hasLost);
        m_hand->setVisible(hasLost);
        m_node_win->setVisible(hunt && !hasLost);
        if (!hunt) return;
        const std::string name = CCCommonUtils::getNameById(hunt->monsterId), level = CCCommonUtils::getPropById(hunt->monsterId, "level");
        m_nameLV->setString(name + "  " + written::level(toInt(level)));
        if (hasLost) {
            Sprite* bust = CCLoadSprite::createSprite(pictureOf(hunt->monsterId, "icon_body", "horde_bust_1.png"));
            CCCommonUtils::setSpriteMaxSize(bust, 270, true)->setAnchorPoint({0.5f, 0.06f});
            m_iconNode->addChild(bust);
            showLosses(*hunt);
            m_place = placeAt(hunt->xy, hunt->serverId);
            m_posTxt->setString(placeText(m_place));
            m_tipText->setString(lang("103757", level, name));
        } else {
            if (Node* own = CCCommonUtils::getPlayerSpine(player().pic)) {
                own->setPositionY(0);
                // All of him is in the picture.
                own->setScale(0.55f);
                m_iconNode->addChild(own);
            }
            RewardGrid::in(m_rewardNode, rewardsOf(hunt->rateReward), {.centred = true, .item = {.named = true}});
        }
    }
    void showLosses(const MailMonsterInfo& hunt) {
        const struct {
            CCLabelVQ *title, *value;
            const char* caption;
            int count;
        } lines[] = {{m_powerTitleText, m_powerText, "102163", -hunt.atkPowerLost},
                     {m_numTitleText, m_numText, "horde_defenders", hunt.total},
                     {m_woundedTitleText, m_woundedText, "105545", hunt.hurt},
                     {m_killTitleText, m_killText, "105544", hunt.dead}};
        for (auto& line : lines) {
            line.title->setString(lang(line.caption));
            line.value->setString(written::count(line.count));
        }
    }

    bool onTouchBegan(Touch* touch, Event*) override {
        m_touchStart = touch->getLocation();
        return m_node_false->isVisible() && isTouchInside(m_posBG, touch);
    }
    void onTouchEnded(Touch* touch, Event*) override {
        constexpr float kDrag = 10;
        if (std::abs(touch->getLocation().y - m_touchStart.y) > kDrag) return;
        const worldGrid::Place place = m_place;
        closeAllWindows();
        showOnWorldMap(place);
    }
    void onOKBtnClick() { closeSelf(); }
    void onRewardBtnClick() { closeSelf(); }

    CCSafeObject<CCLabelVQ> m_nameLV, m_powerTitleText, m_powerText, m_woundedTitleText, m_woundedText, m_numTitleText, m_numText,
        m_killTitleText, m_killText, m_posTxt, m_tipText;
    CCSafeObject<Node> m_node_false, m_node_win, m_rewardNode, m_posBG, m_iconNode, m_hand;
    Vec2 m_touchStart;
    worldGrid::Place m_place;
    Observers m_observers{this};
};

// The reports of a siege's waves stand in a list of their own, the newest on top.
void showResult() {
    const auto* waves = dynamic_cast<MailHeiqishiCellInfo*>(mails().findGroup(mailType::battle));
    const MailMonsterInfo* attack = newestAttack();
    const bool wasWave = waves && waves->isListed() && (!attack || attack->createTime < waves->knights.front()->createTime);
    if (wasWave) mails().openMailReadPop(waves->uid);
    else openDialog(ZombieAttackWin::create());
}

// --- the banners

class ZombieAttack_new : public CCVQTouchNode, public LayoutView {
public:
    static void static_FlyHint(bool isWarning) {
        Node* level = levelNode(kHintLevel);
        if (ZombieAttack_new* banner = level ? make<ZombieAttack_new>(isWarning) : nullptr) level->addChild(banner, 1000);
    }
    using CCVQTouchNode::init;
    bool init(bool isWarning) {
        m_isWarning = isWarning;
        const bool isOverWindow = popups().getCurrViewCount() > 0;
        if (!load(isOverWindow ? "ZombieAttackLine" : "ZombieAttackCCB", {common(109)})) return false;
        setName("ZombieAttack_new");
        setTouchEnabled(true);
        setAnchorPoint(kAnchorMiddle);
        setPosition(window().width / 2, CCCommonUtils::isPad() ? window().height * 0.8f : window().height - 150);
        setScaleY(0);
        runAction(EaseExponentialIn::create(ScaleTo::create(0.2f, 1, 1)));
        m_titleText->setString(lang(isWarning ? "77775050" : "77775051"));
        double seconds = 10;
        if (const EnemyInfo* horde = isWarning ? enemyInfo().firstOfType(kZombieMarch) : nullptr) {
            note(kPicture, pictureOf(horde->uid, "icon", ""));
            seconds = std::clamp(horde->arrival - data().getWorldTime(), 1., seconds);
        }
        m_end = gameClock::now() + seconds;
        if (const std::string picture = noted(kPicture); !picture.empty() && (!isWarning || enemyInfo().firstOfType(kZombieMarch)))
            m_iconNode->addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(picture), 84, true));
        updateTime();
        m_tick.every(1, [this] { updateTime(); });
        m_observers.on(notice::enemiesChanged, [this] {  // the city may have moved out of its way
            if (m_isWarning && !enemyInfo().firstOfType(kZombieMarch) && m_end - gameClock::now() > 1) retainRemoveFromParent();
        });
        return true;
    }
    bool onTouchBegan(Touch* touch, Event*) override { return isTouchInside(m_touchNode, touch); }
    void onTouchEnded(Touch* touch, Event*) override {
        if (!isTouchInside(m_touchNode, touch)) return;
        if (const EnemyInfo* horde = m_isWarning ? enemyInfo().firstOfType(kZombieMarch) : nullptr) {
            note(kSeen, "1");
            note(kWentThere, "1");
            showOnWorldMap(placeAt(horde->attackIndex), {.march = horde->uuid});
        } else if (!m_isWarning && noted(kSeen) == "0") {
            note(kSeen, "1");
            showResult();
        }
        retainRemoveFromParent();
    }

private:
    BIND_ALL(m_iconNode, m_titleText, m_contentText, m_touchNode);
    // By the clock: the horde doesn't wait while the player looks at another app.
    void updateTime() {
        const int left = int(std::ceil(m_end - gameClock::now()));
        if (left > 0) return m_contentText->setString(std::to_string(left - 1));
        if (m_isWarning) {
            note(kWentThere, "0");
            note(kSeen, "0");
            static_FlyHint(false);
        }
        retainRemoveFromParent();
    }

    bool m_isWarning = false;
    double m_end = 0;
    CCSafeObject<Node> m_iconNode, m_touchNode;
    CCSafeObject<CCLabelVQ> m_titleText, m_contentText;
    Timer m_tick{this};
    Observers m_observers{this};
};
}

PopupBaseView* openHordeResult() { return asDialog(ZombieAttackWin::create()); }
void warnOfHorde() { ZombieAttack_new::static_FlyHint(true); }

// The fight on the map has been seen to its end.
void endHordeFight() {
    if (noted(kSeen) == "0" && noted(kWentThere) == "1") showResult();
}
