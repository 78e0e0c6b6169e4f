// What the Radar knows of the marches that come, and the first victory over a level of hordes.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "controller/marches/EnemyInfoController.h"
#include "controller/marches/QJMissileController.h"
#include "marches.h"
#include "records/marches/notices.h"
#include "scene/world/mapKit.h"
#include "view/reports/ReportView.h"

namespace {
const char* purposeOf(const EnemyInfo& enemy) {
    switch (enemy.type) {
        case kScoutMarch: return "radar_scouts";
        case kTradeMarch: return "radar_trade";
        case kRallyMarch: return "radar_rally";
        case kJoinRallyMarch:
        case kReinforceMarch:
        case kBountyMarch: return "radar_help";
        case kMissileMarch: return "109508";
        default: return EnemyInfoController::isFriend(enemy) ? "radar_help" : "radar_attack";
    }
}

std::string knownTroops(const EnemyInfo& enemy) {
    if (enemy.type == kMissileMarch) return QJMissileController::getName(enemy.missileId);
    if (isOneOf(enemy.type, {kScoutMarch, kTradeMarch}) && enemy.isKnown) return "";
    if (enemy.totalTroops == 0) return lang("radar_too_weak");
    std::vector<std::string> parts;
    for (auto [id, count] : enemy.soldiers)
        parts.push_back(fmt::format("{} {}", CCCommonUtils::getNameById(std::to_string(id)), written::times(count)));
    if (!enemy.heroId.empty()) parts.push_back(CCCommonUtils::getNameById(enemy.heroId) + " " + written::level(enemy.heroLevel));
    return fmt::format("{}\n{}", lang("radar_total", written::count(enemy.totalTroops)), fmt::join(parts, lang("2210045")));
}

class WatchtowerCell : public LayoutCell<WatchtowerCell> {
public:
    bool init() override { return load("WatchtowerCell"); }
    float heightFor(const EnemyInfo& enemy) {
        constexpr float kWithoutText = 204;
        m_troopLabel->setString(knownTroops(enemy));
        return kWithoutText + (m_troopLabel->getString().empty() ? 0 : std::ceil(m_troopLabel->getContentSize().height));
    }
    void setData(const EnemyInfo& enemy) {
        const float height = heightFor(enemy);
        setContentSize({getContentSize().width, height});
        m_bg->setContentSize({getContentSize().width - 4, height - 4});
        m_topNode->setPositionY(height);
        const bool isKnown = enemy.isKnown, isFriend = EnemyInfoController::isFriend(enemy);
        const LordFace sender{enemy.uid, isKnown ? enemy.name : lang("radar_unknown"), enemy.allianceTag, enemy.pic, enemy.picVer};
        m_uuid = enemy.uuid;
        m_target = enemy.defenceIndex;
        PlayerHead::in(m_headNode, sender, 84);
        m_nameLabel->setString(sender.nameWithTag());
        m_kindLabel->setString(lang(isKnown ? purposeOf(enemy) : "radar_something"));
        m_kindLabel->setColor(isFriend ? palette::green : palette::red);
        m_placeLabel->setString(isKnown ? lang("radar_way", enemy.attackText, enemy.defenceText) : "");
        m_arrival.start([this, isKnown](int seconds) { m_timeLabel->setString(isKnown ? written::countdown(seconds) : "?"); },
                        enemy.lastArrival());
        m_ignoreBtn->setVisible(!isFriend);
        m_goBtn->setVisible(worldGrid::isIndex(m_target));
        showIgnored();
    }

private:
    BIND_ALL(m_bg, m_topNode, m_headNode, m_nameLabel, m_kindLabel, m_placeLabel, m_troopLabel, m_timeLabel, m_ignoreBtn, m_goBtn,
             onIgnoreClick, onGoClick);
    void showIgnored() { CCCommonUtils::setButtonTitle(m_ignoreBtn, lang(enemyInfo().isIgnored(m_uuid) ? "radar_heed" : "radar_ignore")); }
    void onIgnoreClick() {
        const std::string uuid = m_uuid;
        enemyInfo().isIgnored(uuid) ? enemyInfo().onUnIgnoreEnemy(uuid) : enemyInfo().onIgnoreEnemy(uuid);
        showIgnored();
        popups().waitForPause();  // the button for the opposite comes up there
        enemyInfo().onEnterFrame();
    }
    void onGoClick() { showOnWorldMap(placeAt(m_target), {.march = m_uuid}); }

    CCSafeObject<Node> m_bg, m_topNode, m_headNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_kindLabel, m_placeLabel, m_troopLabel, m_timeLabel;
    CCSafeObject<ControlButton> m_ignoreBtn, m_goBtn;
    std::string m_uuid;
    int m_target = 0;
    Countdown m_arrival{this};
};

class WatchtowerView : public PopupBaseView {
public:
    static WatchtowerView* create() { return make<WatchtowerView>(); }
    bool init() override {
        if (!load("WatchtowerView")) return false;
        m_ruler = WatchtowerCell::create();
        m_list.make(m_listNode, {616, 204}, nullptr, {.lengthOf = [this](int row) { return m_heights[row]; }, .empty = "radar_quiet"});
        m_observers.on(notice::enemiesChanged, [this] { onShown(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("102278"));
        std::vector<EnemyInfo> coming = enemyInfo().enemies;
        std::ranges::stable_sort(coming, {}, &EnemyInfo::lastArrival);
        m_heights.clear();
        for (const EnemyInfo& enemy : coming) m_heights.push_back(m_ruler->heightFor(enemy));
        m_list.show(coming);
    }

private:
    BIND_ALL(m_listNode);
    CCSafeObject<Node> m_listNode;
    CCSafeObject<WatchtowerCell> m_ruler;  // is never shown
    std::vector<float> m_heights;
    ListOf<WatchtowerCell> m_list;
    Observers m_observers{this};
};

class FirstKillView : public PopupBaseView {
public:
    static FirstKillView* create(const std::string& monsterId, const Rewards& rewards) { return make<FirstKillView>(monsterId, rewards); }
    using PopupBaseView::init;
    bool init(const std::string& monsterId, const Rewards& rewards) {
        if (!load("FirstKillView", {itemIcons()})) return false;
        const int level = toInt(CCCommonUtils::getPropById(monsterId, "level"));
        icon(m_picNode, CCCommonUtils::getPropById(monsterId, "icon_body") + ".png", 190);
        m_nameLabel->setString(CCCommonUtils::getNameById(monsterId) + " " + written::level(level));
        m_nextLabel->setString(opensNextHorde(monsterId) ? lang("first_kill_next", level + 1) : "");
        RewardGrid::in(m_rewardNode, rewards, {.centred = true});
        return true;
    }
    Node* claimButton() const { return m_claimBtn; }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_nextLabel, m_rewardNode, m_claimBtn, onClaimClick);
    void onClaimClick() {
        tellGuide("first_kill_reward");
        closeSelf();
    }
    CCSafeObject<Node> m_picNode, m_rewardNode, m_claimBtn;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_nextLabel;
};
}

PopupBaseView* openWatchtower() { return asPanel(WatchtowerView::create()); }

PopupBaseView* openFirstKill(const std::string& monsterId, const Rewards& rewards) {
    return asDialog(FirstKillView::create(monsterId, rewards));
}

Node* firstKillGuideNode(PopupBaseView* window) {
    const auto* view = dynamic_cast<FirstKillView*>(window);
    return view ? view->claimButton() : nullptr;
}
