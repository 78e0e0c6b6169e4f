// The day's chests: for members who have signed in, and for what all have given.
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "commands/mail/MailCommands.h"
#include "controller/mail/MailController.h"
#include "controller/quests/DailyActiveController.h"
#include "engine/base/convert.h"
#include "engine/scene/progress.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/mail/mailTypes.h"
#include "records/quests/notices.h"
#include "servicesKit.h"
#include "view/quests/quests.h"

namespace {

using CCCommonUtils::splitString;

// "7,200200,2|7,200300,1"
Rewards rewardsIn(const std::string& list) {
    Rewards rewards;
    for (const std::string& entry : splitString(list, "|"))
        if (const auto parts = splitString(entry, ","); parts.size() > 2) rewards.push_back(Reward::item(toInt(parts[1]), toInt(parts[2])));
    return rewards;
}

struct Chest {
    int needs = 0;
    Rewards rewards = {};
    bool isOpen = false, isReady = false;
    CommandBase* (*request)(const Chest& chest, int place) = nullptr;  // that opens it, not sent yet
};

// --- what the records say

int mostSigns() {  // for the last chest
    const Dictionary& needs = *ownAlliance().signRewards;
    return needs.getInt("k" + needs.getString("k0"));
}

// The log's first entry is the chest that was opened last.
bool hasOpenedElsewhere() {
    for (const std::string& entry : splitString(player().alSignRewardLog, ","))
        if (const auto parts = splitString(entry, "_"); parts.size() > 1 && parts[1] != ownAlliance().uid) return true;
    return false;
}

std::vector<Chest> signChests() {
    const Dictionary& tiers = *ownAlliance().signRewards;
    const int lastOpened = toInt(player().alSignRewardLog);
    std::vector<Chest> chests;
    for (int number = 1; number <= shownCount(tiers.getInt("k0")); ++number) {
        const std::string needs = tiers.getString("k" + std::to_string(number));
        chests.push_back({.needs = toInt(needs),
                          .rewards = rewardsIn(tiers.getString("r" + needs)),
                          .request = [](const Chest& chest, int) -> CommandBase* {
                              return new AllianceSignReceiveRewardCommand(std::to_string(chest.needs));
                          }});
    }
    bool isNext = !hasOpenedElsewhere();
    for (Chest& chest : chests) {
        chest.isOpen = lastOpened > 0 && chest.needs <= lastOpened;
        if (chest.isOpen) continue;
        chest.isReady = isNext && ownAlliance().signCount >= chest.needs;
        isNext = false;
    }
    return chests;
}

std::vector<Chest> contributionChests() {
    const auto needs = splitString(ownAlliance().allianceContributionList, "|"),
               rewards = splitString(ownAlliance().allianceContributionRewardList, ";");
    std::vector<Chest> chests;
    for (int place = 0; place < int(needs.size()); ++place)
        if (!needs[place].empty())
            chests.push_back(
                {.needs = toInt(needs[place]),
                 .rewards = place < int(rewards.size()) ? rewardsIn(rewards[place]) : Rewards(),
                 .isOpen = place <= ownAlliance().greenState,
                 .isReady = place == ownAlliance().greenState + 1 && ownAlliance().allianceCurrentContribution >= toInt(needs[place]),
                 .request = [](const Chest&, int at) -> CommandBase* { return new AllianceContriReceiveRewardCommand(at); }});
    return chests;
}

// --- the preview of a chest

class RwdShowView : public PopupBaseView {
public:
    static RwdShowView* create(const Chest& chest, int place) { return make<RwdShowView>(chest, place); }
    using PopupBaseView::init;
    bool init(const Chest& chest, int place) {
        if (!load("RwdShowTipsView")) return false;
        m_chest = chest;
        m_place = place;
        closeOutside(m_touchNode);
        RewardGrid::in(m_rewardNode, chest.rewards, {.size = 100, .gap = 34, .centred = true, .item = {.named = true}});
        showButton(chest.isReady);
        m_btnOk->setVisible(!chest.isOpen);
        return true;
    }
    void onNewLogin() override { closeSelf(); }  // the chest may have been opened, and the answer lost

private:
    void showButton(bool isReady) {
        CCCommonUtils::setButtonTitle(m_btnOk, lang(isReady ? "5000109" : "133268").c_str());
        m_btnOk->setEnabled(isReady);
    }
    void onClickOkBtn() {
        m_btnOk->setEnabled(false);
        m_chest.request(m_chest, m_place)
            ->busy(m_btnOk)
            ->then(this, [this] { closeSelf(); })
            ->orElse(this, [this] { showButton(true); })
            ->sendAndRelease();
    }
    BIND_ALL(m_touchNode, m_rewardNode, m_btnOk, onClickOkBtn);
    CCSafeObject<Node> m_touchNode, m_rewardNode;
    CCSafeObject<ControlButton> m_btnOk;
    Chest m_chest;
    int m_place = 0;
};

// --- one panel for both kinds

class ChestCell : public LayoutCell<ChestCell> {
public:
    bool init() override { return load("AllianceChestCell"); }
    void setData(const Chest& chest, int place, const char* closedHint) {
        setName(fmt::format("chest:{}", place));
        m_chest = chest;
        m_place = place;
        m_closedHint = closedHint;
        m_giftCount->setString(written::count(chest.needs));
        icon(m_giftIcon, chest.isOpen ? "boxopen.png" : "boxclose.png", 110);
        m_rewardButton->setVisible(chest.isReady);
        m_unrewardButton->setVisible(!chest.isOpen && !chest.isReady);
        TapArea::over(m_giftIcon, {{-60, -60}, {120, 120}}, [this] { openDialog(RwdShowView::create(m_chest, m_place)); });
    }

private:
    void onClickReceiveReward() { m_chest.request(m_chest, m_place)->busy(m_rewardButton)->sendAndRelease(); }
    void onClickReward() { flyHintOf(lang(m_closedHint)); }
    BIND_ALL(m_giftCount, m_giftIcon, m_rewardButton, m_unrewardButton, onClickReceiveReward, onClickReward);
    CCSafeObject<CCLabelVQ> m_giftCount;
    CCSafeObject<Node> m_giftIcon;
    CCSafeObject<ControlButton> m_rewardButton, m_unrewardButton;
    Chest m_chest;
    int m_place = 0;
    const char* m_closedHint = "";
};

// Hears a finger that goes from one side to the other.
class SwipeArea : public Touchable<Node> {
public:
    static void over(Node* node, std::function<void(int step)> swiped) {
        auto* area = createNode<SwipeArea>();
        area->setContentSize(node->getContentSize());
        area->m_swiped = std::move(swiped);
        node->addChild(area);
        area->setTouchEnabled(true);
    }
    bool onTouchBegan(Touch* touch, Event*) override { return isNodeVisible(this) && isTouchInside(this, touch); }
    void onTouchEnded(Touch* touch, Event*) override {
        constexpr float kLeast = 150;
        if (!isTouchInside(this, touch)) return;
        const Vec2 way = touch->getLocation() - touch->getStartLocation();
        if (std::abs(way.x) > kLeast && std::abs(way.y) < std::abs(way.x)) m_swiped(way.x > 0 ? -1 : 1);
    }

private:
    std::function<void(int)> m_swiped;
};

// Side by side, as wide as there is room.
void showRow(Node* area, const std::vector<Chest>& chests, const char* closedHint) {
    area->removeAllChildren();
    const float width = area->getContentSize().width / std::max<size_t>(1, chests.size());
    for (int place = 0; place < int(chests.size()); ++place) {
        auto* cell = ChestCell::create();
        cell->setData(chests[place], place, closedHint);
        cell->setScale(std::min(1.f, width / cell->getContentSize().width));
        cell->setPosition(width * (place + 0.5f) - cell->getContentSize().width * cell->getScaleX() / 2, 0);
        area->addChild(cell);
    }
}

constexpr const char* kNoticeDay = "AllianceSignSendMassage";  // when the leader sent his last notice, in device seconds

class AllianceSignView : public PopupBaseView {
public:
    enum Tab { kActivity, kSignIns, kContribution };
    static AllianceSignView* create(int tab) { return make<AllianceSignView>(tab); }
    using PopupBaseView::init;
    bool init(int tab) {
        if (!load("AlliancePayView", {common(16), common(20)})) return false;
        m_tabs.use({m_activeBtn, m_attendanceBtn, m_contributionBtn}, [this](int) { showChests(); });
        m_activityNode->addChild(makeDailyActivity());
        m_activityRing = addRing(m_activeRing, "AlliancePay_progress_yellow.png");
        m_signRing = addRing(m_attendanceRing, "AlliancePay_progress_red.png");
        m_giftRing = addRing(m_contributionRing, "AlliancePay_progress_blue.png");
        Badge::on(
            m_activeBtn, [] { return ownAlliance().allianceActiveRewardNum; }, {notice::allianceBadges, notice::allianceDutiesChanged});
        Badge::on(m_attendanceBtn, [] { return ownAlliance().allianceWageNum; }, {notice::allianceBadges, notice::allianceDutiesChanged});
        Badge::on(m_contributionBtn,
                  [] { return ownAlliance().allianceContributionRewardNum; },
                  {notice::allianceBadges, notice::allianceDutiesChanged});
        TapArea::over(m_ProgressBarNode, [] { openAllianceSignDetails(); });
        SwipeArea::over(m_clickaArea2, [this](int step) {
            if (const int next = m_tabs.selected() + step; next >= 0 && next < m_tabs.count()) m_tabs.select(next);
        });
        m_observers.on({notice::allianceBadges, notice::allianceDutiesChanged, notice::dailyTasksCame, notice::dailyBoxesCame}, [this] {
            showRings();
            showChests();
        });
        m_tabs.mark(std::clamp<int>(tab, kActivity, kContribution));
        return true;
    }
    void onShown() override {
        setTitleName(lang("5000105"));
        showRings();
        showChests();
        (new AllianceDonateRewardCommand)->sendAndRelease();
    }

private:
    static ProgressTimer* addRing(Node* holder, const char* picture) {
        ProgressTimer* ring = ProgressTimer::create(CCLoadSprite::createSprite(picture));
        ring->setPosition(Vec2(holder->getContentSize()) / 2);
        holder->addChild(ring);
        return ring;
    }
    static DailyActiveController& activity() { return dailyTasks(); }
    bool showsContribution() const { return m_tabs.selected() == kContribution; }

    void showRings() {
        const AllianceInfo& own = ownAlliance();
        const int mostGiven = toInt(own.allianceContributionList.substr(own.allianceContributionList.rfind('|') + 1));
        const auto percent = [](int reached, int most) { return most > 0 ? 100.f * reached / most : 0; };
        m_signRing->setPercentage(percent(own.signCount, mostSigns()));
        m_giftRing->setPercentage(percent(own.allianceCurrentContribution, mostGiven));
        m_activityRing->setPercentage(percent(activity().activePoints, activity().getTotalPoint()));
        m_pointActive->setString(written::count(activity().activePoints));
        m_pointAttendance->setString(written::count(own.signCount));
        m_pointContribution->setString(written::count(own.allianceCurrentContribution));
    }

    void showChests() {
        const bool isActivity = m_tabs.selected() == kActivity;
        m_chestPanel->setVisible(!isActivity);
        m_activityNode->setVisible(isActivity);
        if (isActivity) return m_noticeBtn->setVisible(false);
        const std::vector<Chest> chests = showsContribution() ? contributionChests() : signChests();
        const int reached = showsContribution() ? ownAlliance().allianceCurrentContribution : ownAlliance().signCount;
        m_Description->setString(lang(showsContribution() ? "77000071" : hasOpenedElsewhere() ? "77000031" : "77000029"));
        showRow(m_chestNode, chests, showsContribution() ? "77000070" : hasOpenedElsewhere() ? "77000031" : "77000030");
        m_progress->setScaleX(chests.empty() ? 0 : shareOf(reached, chests.back().needs));
        showNotice(chests);
    }

    // --- the leader's notice to all, once a day

    void showNotice(const std::vector<Chest>& chests) {
        const bool isWaiting = !showsContribution() && std::ranges::none_of(chests, &Chest::isReady) &&
                               std::ranges::any_of(chests, [](const Chest& chest) { return !chest.isOpen; });
        m_noticeBtn->setVisible(isWaiting && ownAlliance().leaderUid == player().uid);
        const int sent = settings().getIntegerForKey(kNoticeDay);
        m_noticeBtn->setEnabled(sent <= 0 || CCCommonUtils::timeStampToYMD(sent) != CCCommonUtils::timeStampToYMD(data().getTimeStamp()));
    }
    void onNoticeClick() {
        (new MailUnSignSendCommand(lang("77000015"), "盟主通知", lang("77000016"), ownAlliance().uid, mailType::leaderNotice, true))
            ->busy(m_noticeBtn)
            ->then([](const Dictionary&) { settings().setIntegerForKey(kNoticeDay, data().getTimeStamp()); })
            ->then(this, [this] { m_noticeBtn->setEnabled(false); })
            ->sendAndRelease();
    }

    BIND_ALL(m_activeBtn, m_activeRing, m_pointActive, m_activityNode, m_attendanceBtn, m_contributionBtn, m_noticeBtn, m_ProgressBarNode,
             m_attendanceRing, m_contributionRing, m_chestNode, m_progress, m_pointAttendance, m_pointContribution, m_Description,
             m_clickaArea2, m_chestPanel, onNoticeClick);
    CCSafeObject<ControlButton> m_activeBtn, m_attendanceBtn, m_contributionBtn, m_noticeBtn;
    CCSafeObject<Node> m_ProgressBarNode, m_attendanceRing, m_contributionRing, m_chestNode, m_progress, m_clickaArea2, m_chestPanel,
        m_activeRing, m_activityNode;
    CCSafeObject<CCLabelVQ> m_pointActive, m_pointAttendance, m_pointContribution, m_Description;
    CCSafeObject<ProgressTimer> m_activityRing, m_signRing, m_giftRing;
    Tabs m_tabs;
    Observers m_observers{this};
};

class AllianceSignDetailed : public PopupBaseView {
public:
    static AllianceSignDetailed* create() { return make<AllianceSignDetailed>(); }
    bool init() override {
        if (!load("AllianceSignDetailed")) return false;
        closeOutside(m_touchBg);
        m_signDetailCount01->setString(fmt::format("{}/{}", ownAlliance().signCount, mostSigns()));
        return true;
    }

private:
    BIND_ALL(m_touchBg, m_signDetailCount01);
    CCSafeObject<Node> m_touchBg;
    CCSafeObject<CCLabelVQ> m_signDetailCount01;
};
}

PopupBaseView* openAllianceSign(int tab) { return asPanel(AllianceSignView::create(tab)); }
PopupBaseView* openAllianceSignDetails() { return asDialog(AllianceSignDetailed::create()); }
