// The horde's siege: who may call it, how it goes, and what it pays.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "allianceevents.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceInfo.h"
#include "records/allianceevents/SiegeState.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/world/worldGrid.h"
#include "view/alliance/alliance.h"
#include "view/alliancewar/alliancewar.h"
#include "view/contests/contests.h"
#include "view/kit/kit.h"

namespace {
const AllianceActivityInfo& siege() { return siegeState().info; }

enum SiegePhase { kSiegeUnknown, kSiegeAhead, kSiegeOpen, kSiegeRuns, kSiegeAwaitsRewards, kSiegeOver };
SiegePhase siegePhase() {
    const AllianceActivityInfo& s = siege();
    const double now = data().getWorldTime();
    if (s.activityST <= 0) return kSiegeUnknown;
    if (s.siegeST > 0) return s.siegeET > now ? kSiegeRuns : s.rewardTime >= now ? kSiegeAwaitsRewards : kSiegeOver;
    return now <= s.activityST ? kSiegeAhead : now < s.activityET ? kSiegeOpen : kSiegeOver;
}
// The server then tells only of the next one, and nobody asks: what was reached stays in sight.
bool hasEnded() { return siege().activityET > 0 && data().getWorldTime() >= siege().activityET; }
std::string until(const char* key, double time) { return lang(key, written::countdown(std::max(0, int(time - data().getWorldTime())))); }

CommandBase* askForSiege() {
    CommandBase* request = Request::make("monster.siege.activity.info");
    request->onReply([](const Dictionary& params) { siegeState().info.parse(params); });
    return request;
}

class AllianceActivityView : public PopupBaseView {
public:
    static AllianceActivityView* create() { return make<AllianceActivityView>(); }
    bool init() override {
        if (!load("AllianceActivityTipView", {common(19)})) return false;
        closeOutside(m_clickArea);
        TapArea::over(m_coordinateNode, [] { showOnWorldMap(placeOfAlliance(worldGrid::indexOf({siege().x, siege().y})), true); });
        m_tick.every(1, [this] { follow(); });
        showPhase();
        if (m_phase == kSiegeUnknown) m_readyNode->setVisible(false);  // until the answer
        ask()->withSpinner()->sendAndRelease();
        return true;
    }
    void onNewLogin() override { ask()->silently()->sendAndRelease(); }

private:
    BIND_ALL(m_clickArea, m_titleTxt, m_readyNode, m_readyTime, m_readyTip, m_startNode, m_startTxt, m_startTip, m_btnBattle, m_detailNode,
             m_bTxt1, m_bTxt2, m_bTxt3, m_bTxt4, m_sNode, m_coordinateNode, onRewardClick, onBattleClick, onBattleDetail, onInfoClick,
             onCloseClick);

    CommandBase* ask() {
        m_askedAt = data().getTimeStamp();
        return askForSiege()->then(this, [this, wave = siege().round] {
            if (siege().round != wave) m_asksLeft = kAsks;
            showPhase();
        });
    }

    void showPhase() {
        m_phase = siegePhase();
        m_startNode->setVisible(m_phase == kSiegeOpen);
        m_detailNode->setVisible(m_phase == kSiegeRuns);
        m_readyNode->setVisible(m_phase != kSiegeOpen && m_phase != kSiegeRuns);
        CCCommonUtils::setButtonTitle(m_btnBattle, lang(player().isInAlliance() ? "133030" : "133006"));
        if (m_phase == kSiegeRuns) showHordes();
        showTimes();
    }

    void showTimes() {
        const AllianceActivityInfo& s = siege();
        constexpr const char *kOut = "133090", *kAbsent = "133091", *kOver = "133081";
        m_titleTxt->setString(m_phase == kSiegeRuns ? until("133033", s.siegeET) : lang("133003"));
        m_startTxt->setString(until("105805", s.activityET));
        m_readyTime->setString(m_phase == kSiegeUnknown         ? lang("105800")
                               : m_phase == kSiegeAhead         ? until("105804", s.activityST)
                               : m_phase == kSiegeAwaitsRewards ? until("133082", s.rewardTime)
                                                                : lang(kOver));
        m_readyTip->setString(m_phase == kSiegeAwaitsRewards ? lang(s.userState == 2   ? kOut
                                                                    : s.userState == 0 ? kAbsent
                                                                                       : kOver)
                              : m_phase == kSiegeOver        ? ""
                                                             : lang("133004"));
        m_bTxt4->setString(s.nextRoundTime > data().getWorldTime() ? lang("133037") + until("133038", s.nextRoundTime) : "");
    }

    // What marches now, by kind.
    void showHordes() {
        const AllianceActivityInfo& s = siege();
        m_bTxt1->setString(lang("133035", s.round));
        m_bTxt2->setString(lang("133036"));
        m_bTxt3->setString(written::place(s.x, s.y));
        std::map<std::string, int> counts;
        eachDictionary(s.monsterInfo, [&](const Dictionary& horde) {
            counts[CCCommonUtils::getNameById(horde.getString("monsterId"))] += horde.getInt("count");
        });
        constexpr float kStep = 30;
        m_sNode->removeAllChildren();
        float y = m_sNode->getContentSize().height - kStep / 2;
        for (auto& [name, count] : counts) {
            addText(m_sNode, "name", {0, y}, {.font = 20, .color = palette::dim, .max = 300})->setString(name);
            addText(m_sNode, "count", {m_sNode->getContentSize().width, y}, {.font = 20, .color = palette::red, .anchor = 1})
                ->setString(written::times(count));
            y -= kStep;
        }
    }

    // The server tells nobody of a new wave: the page asks, but a few times only for each.
    void follow() {
        constexpr int kPause = 2;
        const AllianceActivityInfo& s = siege();
        const int now = data().getTimeStamp();
        const bool isWaveDue = m_phase == kSiegeRuns && s.nextRoundTime > 0 && s.nextRoundTime <= data().getWorldTime();
        const bool hasChanged = siegePhase() != m_phase;
        if (hasChanged) showPhase();
        else showTimes();
        if ((isWaveDue || (hasChanged && !hasEnded())) && now - m_askedAt >= kPause && m_asksLeft > 0) {
            --m_asksLeft;
            ask()->silently()->sendAndRelease();
        }
    }

    void onBattleClick() {
        constexpr int kOfficer = 4;
        if (!player().isInAlliance()) {
            closeSelf();
            return void(openAllianceLobby());
        }
        if (ownAlliance().rank < kOfficer) return void(openDialog(TipsView::create(lang("133031"))));
        Request::make("monster.siege.start")
            ->busy(m_btnBattle)
            ->then([](const Dictionary& params) {
                if (params.has("pointId")) showOnWorldMap(placeOfAlliance(params.getInt("pointId")), true);
            })
            ->orElse(this, [this] { ask()->silently()->sendAndRelease(); })  // another officer may have called it
            ->sendAndRelease();
    }
    void onRewardClick() { openSiegeRewards(); }
    void onBattleDetail() {
        closeSelf();
        openAllianceWar(1);
    }
    void onInfoClick() { openDialog(TipsView::create(lang("133092"))); }
    void onCloseClick() { closeSelf(); }

    CCSafeObject<Node> m_clickArea, m_readyNode, m_startNode, m_detailNode, m_sNode, m_coordinateNode;
    CCSafeObject<CCLabelVQ> m_titleTxt, m_readyTime, m_readyTip, m_startTxt, m_startTip, m_bTxt1, m_bTxt2, m_bTxt3, m_bTxt4;
    CCSafeObject<ControlButton> m_btnBattle;
    SiegePhase m_phase = kSiegeUnknown;
    static constexpr int kAsks = 5;
    int m_askedAt = 0, m_asksLeft = kAsks;
    Timer m_tick{this};
};

// --- rewards

std::string romanNumber(int number) {
    constexpr const char *tens[] = {"", "X", "XX", "XXX"}, *ones[] = {"", "I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX"};
    return number < 1 || number > 30 ? std::to_string(number) : std::string(tens[number / 10]) + ones[number % 10];
}

// A goal has two halves, and pays when both are reached.
class SiegeGoalRow : public LayoutCell<SiegeGoalRow> {
public:
    static constexpr float kHeight = 112;
    bool init() override { return load("SiegeGoalCell"); }
    void setData(const CCSafeObject<Dictionary>& goal) {
        const AllianceActivityInfo& s = siege();
        const bool own = showHalf(m_ownLabel, m_ownMark, "133018", goal->getInt("memberKill"), s.userKill),
                   all = showHalf(m_allLabel, m_allMark, "133027", goal->getInt("allianceKill"), s.allKill);
        m_titleLabel->setString(lang("133019", romanNumber(goal->getInt("rank") + 1)));
        m_stateLabel->setString(lang(own && all ? "133087" : "133088"));
        m_stateLabel->setColor(own && all ? palette::green : palette::dim);
    }

private:
    BIND_ALL(m_titleLabel, m_stateLabel, m_ownLabel, m_allLabel, m_ownMark, m_allMark);
    static bool showHalf(CCLabelVQ* label, Node* mark, const char* key, int needed, int killed) {
        const bool isReached = killed >= needed;
        label->setString(lang(key) + written::count(needed));
        label->setColor(isReached ? palette::bone : palette::red);
        icon(mark, isReached ? "green_yes.png" : "red_no.png", 26);
        return isReached;
    }
    CCSafeObject<CCLabelVQ> m_titleLabel, m_stateLabel, m_ownLabel, m_allLabel;
    CCSafeObject<Node> m_ownMark, m_allMark;
};

class AllianceActivityRewardView : public PopupBaseView {
public:
    static AllianceActivityRewardView* create() { return make<AllianceActivityRewardView>(); }
    bool init() override {
        if (!load("AllianceActivityRewardView", {common(19), itemIcons()})) return false;
        closeOutside(m_clickArea);
        m_list.make(m_scNode, {m_scNode->getContentSize().width, 72});
        m_tabs.make(m_tabNode, {"133017", "133009", "133063"}, [this](int tab) { showRewardByTab(tab); });
        m_tabs.select(0);
        m_tick.every(1, [this] { showTime(); });
        showTime();
        m_follow.every(60, [this] { onShown(); });  // all fight meanwhile
        fetch();
        return true;
    }
    void onShown() override {
        if (hasEnded()) return;
        const auto show = [this] {
            showKills();
            m_list.refresh();
        };
        askForSiege()->silently()->then(this, show)->sendAndRelease();
    }

private:
    enum { kGoalsTab, kAllianceTab, kLordTab };
    BIND_ALL(m_clickArea, m_timeTxt, m_tabNode, m_scNode, m_tipTxt2, m_tipTxt3, m_btnNode, onRewardClick, onPlayerClick, onAllianceClick,
             onInfoClick, onCloseClick);

    void fetch() {
        CommandBase* request = Request::make("monster.siege.reward.info");
        request->onReply([](const Dictionary& params) {
            const Dictionary* rewards = params.getDictionary("msReward");
            if (!rewards) return;
            SiegeState& state = siegeState();
            for (auto [key, list] :
                 {std::pair("allianceKill", &state.allianceTiers), {"memberKill", &state.lordTiers}, {"gole", &state.goals}})
                if (Array* entries = rewards->getArray(key)) *list = entries;
        });
        request->fills(m_list)->then(this, [this] { m_tabs.select(m_tabs.selected()); })->sendAndRelease();
    }

    void showTime() {
        const SiegePhase phase = siegePhase();
        const AllianceActivityInfo& s = siege();
        m_timeTxt->setString(phase == kSiegeUnknown         ? lang("105800")
                             : phase == kSiegeAhead         ? until("105804", s.activityST)
                             : phase == kSiegeAwaitsRewards ? until("133082", s.rewardTime)
                             : phase == kSiegeOver          ? lang("133083")
                                                            : until("105805", phase == kSiegeRuns ? s.siegeET : s.activityET));
    }

    static std::string rankText(const char* key, int rank, const char* beyond) {
        return written::joined(lang(key), rank > 0 ? written::count(rank) : siegePhase() <= kSiegeAhead ? lang("133089") : beyond);
    }

    void showKills() {
        const AllianceActivityInfo& s = siege();
        const int tab = m_tabs.selected();
        const std::string own = written::joined(lang("133007"), written::count(s.userKill));
        const std::string all = written::joined(lang("133008"), written::count(s.allKill));
        m_tipTxt2->setString(tab == kAllianceTab ? all : own);
        m_tipTxt3->setString(tab == kGoalsTab      ? all
                             : tab == kAllianceTab ? rankText("133028", s.allRank, "100+")
                                                   : rankText("133010", s.userRank, "5000+"));
    }

    void showRewardByTab(int tab) {
        showKills();
        m_btnNode->setVisible(tab != kGoalsTab);
        if (tab == kGoalsTab) {
            eachDictionary(siegeState().goals, [this](Dictionary& goal) {
                m_list.add<SiegeGoalRow>(SiegeGoalRow::kHeight, CCSafeObject<Dictionary>(&goal));
                for (const Reward& reward : rewardsOf(goal.getArray("reward"))) m_list.add<RewardRow>(72, reward);
            });
        } else if (const Dictionary* best = tiers(tab)->getDictionary(0)) {
            m_list.add<HeadingRow>(44, lang(tab == kAllianceTab ? "133009" : "133011") + " 1");
            for (const Reward& reward : rewardsOf(best->getArray("reward"))) m_list.add<RewardRow>(72, reward);
        }
        m_list.show(false);
    }
    static const Array* tiers(int tab) { return tab == kAllianceTab ? siegeState().allianceTiers : siegeState().lordTiers; }

    void onRewardClick() {
        openRankTiers(tiers(m_tabs.selected()), m_tabs.selected() == kAllianceTab ? kSiegeAllianceTiers : kSiegePlayerTiers);
    }
    void onPlayerClick() { openPastRankings(kPastSiegeAlliances); }  // the buttons' names and their lists are crossed
    void onAllianceClick() { openPastRankings(kPastSiegePlayers); }
    void onInfoClick() { openDialog(TipsView::create(lang("133015"))); }
    void onCloseClick() { closeSelf(); }

    CCSafeObject<Node> m_clickArea, m_tabNode, m_scNode, m_btnNode;
    CCSafeObject<CCLabelVQ> m_timeTxt, m_tipTxt2, m_tipTxt3;
    Tabs m_tabs;
    MixedList m_list;
    Timer m_tick{this}, m_follow{this};
};
}

PopupBaseView* openSiege() { return asDialog(AllianceActivityView::create()); }
PopupBaseView* openSiegeRewards() { return asDialog(AllianceActivityRewardView::create()); }
