// Achievements: the step of each series that the player is at.
#include "Ext/GUI/ParticleController.h"
#include "Ext/utils/written.h"
#include "achievements.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/quests/AchievementController.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "questStars.h"
#include "records/data.h"
#include "records/lord/notices.h"
#include "records/quests/notices.h"
#include "view/lord/lordParts.h"

class AchieveNodeViewCell : public LayoutCell<AchieveNodeViewCell> {
public:
    static constexpr float kHeight = 180;
    bool init() override { return load("AchieveNodeViewCell", {itemIcons()}); }
    void setData(const std::string& series) {
        m_step = achievements().bySeries[series];
        constexpr int kFirstNumeral = 137053;
        m_titleLabel->setString(m_step.getTypeName() + " " + lang(std::to_string(kFirstNumeral + m_step.level)));
        m_rdMsgLabel->setString(m_step.getDesc());
        icon(m_iconNode, m_step.iconMain, 96);
        m_progress->setScaleX(m_step.progress());
        m_progressTxt->setString(written::count((long long)std::min(m_step.num, m_step.para1)) + "/" +
                                 written::count((long long)m_step.para1));
        m_rewardbBtn->setVisible(m_step.state == AchievementInfo::kComplete);
        m_rewardbBtn->setEnabled(true);
        for (Node* reward : {m_reward0.get(), m_reward1.get()}) reward->setPositionY(m_rewardbBtn->isVisible() ? 0 : -36);
        showRewards();
        resetStarNode();
    }

private:
    BIND_ALL(m_iconNode, m_titleLabel, m_rdMsgLabel, m_progress, m_progressTxt, m_rewardbBtn, m_reward0, m_reward1, m_starNode,
             m_speStarNode, m_speStarTTF, onRewardClick);

    void showRewards() {
        for (size_t place = 0; Node * holder : {m_reward0.get(), m_reward1.get()}) {
            const bool isThere = m_step.state != AchievementInfo::kTaken && place < m_step.reward.size();
            holder->setVisible(isThere);
            if (isThere) ItemCell::in(holder, m_step.reward[place], 62);
            ++place;
        }
    }

    void resetStarNode() {
        const bool isTaken = m_step.state == AchievementInfo::kTaken, isLong = m_step.seriesNum == 1 || m_step.seriesNum == 2;
        const int done = m_step.level - !isTaken;  // steps that are behind him
        const bool counts = isLong && done > kStars;
        m_starNode->setVisible(!counts);
        m_speStarNode->setVisible(counts);
        m_speStarTTF->setString(written::times(done));
        const bool isComplete = m_step.state == AchievementInfo::kComplete;
        showStars(m_starNode, done + isComplete);
        Node* glow = m_starNode->getChildByTag(kStars);
        glow->removeAllChildren();
        Node* star = isComplete && m_step.level <= kStars ? m_starNode->getChildByTag(m_step.level - 1) : nullptr;
        if (!star) return;
        glow->setPosition(star->getPosition());
        ParticleController::burst(glow, "UIGlowLoop_", 2, {}, 0, false);
        star->runAction(RepeatForever::create(Sequence::create(FadeOut::create(1), FadeIn::create(1))));
    }

    void onRewardClick() {
        m_rewardbBtn->setEnabled(false);
        achievements().getReward(m_step.id)->busy(m_rewardbBtn)->orElse(this, [this] { m_rewardbBtn->setEnabled(true); })->sendAndRelease();
        // Medals that others may hear of.
        const int id = toInt(m_step.id);
        if (id < 9213 || id > 9228) return;
        const char* medal = id <= 9218 ? "medal2" : id <= 9223 ? "medal3" : "medal4";
        sharing::tellStory("achievement", {medal, std::to_string(m_step.level), CC_ITOA(m_step.para1)});
    }

    AchievementInfo m_step;
    CCSafeObject<Node> m_iconNode, m_progress, m_reward0, m_reward1, m_starNode, m_speStarNode;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_rdMsgLabel, m_progressTxt, m_speStarTTF;
    CCSafeObject<ControlButton> m_rewardbBtn;
};

class AchievementNewView : public PopupBaseView {
public:
    static AchievementNewView* create() { return make<AchievementNewView>(); }
    bool init() override {
        if (!load("AchievementNewView")) return false;
        m_list.make(m_Listnode, {640, AchieveNodeViewCell::kHeight});
        m_observers.on(notice::achievementsChanged, [this] { m_list.show(achievements().getVisbleAchievement()); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("137400"));
        const std::vector<std::string> series = achievements().getVisbleAchievement();
        m_list.show(series);
        const auto first = std::ranges::find_if(
            series, [](const std::string& each) { return achievements().bySeries[each].state == AchievementInfo::kComplete; });
        if (first != series.end()) m_list.scrollTo(int(first - series.begin()), false);
        if (!achievements().listReceived) achievements().getDataFromServer();
    }

private:
    BIND_ALL(m_Listnode);
    CCSafeObject<Node> m_Listnode;
    ListOf<AchieveNodeViewCell> m_list;
    Observers m_observers{this};
};

// --- what a lord has done

class StatisticsView : public PopupBaseView {
public:
    static StatisticsView* create(PlayerInfo* lord) { return make<StatisticsView>(lord); }
    using PopupBaseView::init;
    bool init(PlayerInfo* lord) {
        if (!load("StatisticsNode")) return false;
        m_player = lord;
        m_isOwn = lord->uid == player().uid;
        m_list.make(m_listNode, {608, kLine});
        m_medalBtn->setVisible(m_isOwn && !achievements().getMyMedalInfo().empty());
        m_observers.on(notice::lordExpChanged, [this] { initPlayerStats(); });
        if (m_isOwn) (new GetPowerInfoCommand)->then(this, [this] { initPlayerStats(); })->sendAndRelease();
        return true;
    }
    void onShown() override {
        setTitleName(lang("105010"));
        initPlayerStats();
    }

private:
    static constexpr float kLine = 40;
    BIND_ALL(m_listNode, m_medalBtn, onMedalClick);

    void initPlayerStats() {
        m_list.add<HeadingRow>(48, lang("105010"));
        for (const RecordRow& row : battleRecord()) m_list.add<RoleCell>(kLine, lang(row.key), row.value(*m_player));
        if (m_isOwn) {
            m_list.add<HeadingRow>(48, lang("107510"));
            for (const RecordRow& row : powerRecord()) m_list.add<RoleCell>(kLine, lang(row.key), row.value(*m_player));
        }
        m_list.show();
    }
    void onMedalClick() { openMedals(); }

    CCSafeObject<PlayerInfo> m_player;
    bool m_isOwn = false;
    CCSafeObject<Node> m_listNode;
    CCSafeObject<ControlButton> m_medalBtn;
    MixedList m_list;
    Observers m_observers{this};
};

PopupBaseView* openStatistics(PlayerInfo* player) { return asPanel(StatisticsView::create(player)); }

PopupBaseView* openAchievements() {
    achievements().firstOpenPopup();
    return asPanel(AchievementNewView::create());
}
