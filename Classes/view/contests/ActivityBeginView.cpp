// The contest in stages: the player's targets, how to earn points, and what places win in the stage and in all of them.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "contestKit.h"
#include "contestRules.h"
#include "engine/base/convert.h"
#include "records/contests/notices.h"
#include "records/fillRecord.h"

namespace {

class ActivityBeginView : public PopupBaseView, private ScrollViewDelegate {
public:
    static ActivityBeginView* create() { return make<ActivityBeginView>(); }
    ~ActivityBeginView() override {
        if (m_page.view()) m_page.view()->setDelegate(nullptr);
    }
    bool init() override;
    void onShown() override;

private:
    struct Section {  // a figure in the head, and the part that explains it
        CCLabelVQ *caption, *figure;
        Node *tab, *shade, *part;
    };
    struct Target {
        CCLabelVQ *score, *state;
        Node* reward;
    };
    std::array<Section, 3> sections() const {
        return {Section{m_sorceTxt, m_sorceNum, m_tab1, m_tab1_grey, m_targetNode},
                Section{m_rankTxt, m_rankNum, m_tab2, m_tab2_grey, m_rankNode},
                Section{m_totalRankTxt, m_totalRankNum, m_tab3, m_tab3_grey, m_titleNode3}};
    }
    std::array<Target, 3> targets() const {
        return {Target{m_targetTxt1, m_trTxt1, m_targetIcon1},
                Target{m_targetTxt2, m_trTxt2, m_targetIcon2},
                Target{m_targetTxt3, m_trTxt3, m_targetIcon3}};
    }
    static ActivityEventInfo& phase() { return events().current; }
    static bool isRunning() {
        const double now = data().getWorldTime();
        return phase().beginTime <= now && now < phase().endTime;
    }

    void askForAll();
    void askForData();
    void showData(const Dictionary& reply);
    void showTargets(const Array* entries, long long score);
    void showTiers();
    static void showFirstTier(Node* holder, const Array* tiers);
    void showTime();
    void light(size_t section);
    void scrollViewDidScroll(ScrollView*) override;

    void onInfoBtnClick();
    void onInfoBtn2Click() { openDialog(TipsView::create(lang("105837"))); }
    void onInfoBtn3Click() { openDialog(TipsView::create(lang("105838"))); }
    void onTargetTipClick() { openDialog(TipsView::create(lang("105844"))); }
    void onClickRankReward() { openRankTiers(phase().rankReward, kStageTiers, m_rankNum->getString()); }
    void onClickReward() { openRankTiers(phase().totalRankReward, kTotalTiers, m_totalRankNum->getString()); }
    void onClickRecord() { openPastRankings(kPastRounds); }
    void onClickHistory() { openPastRankings(kPastContests); }

    BIND_ALL(m_timeTxt, m_sorceTxt, m_sorceNum, m_rankTxt, m_rankNum, m_totalRankTxt, m_totalRankNum, m_tab1, m_tab2, m_tab3, m_tab1_grey,
             m_tab2_grey, m_tab3_grey, m_funList, m_targetNode, m_progressBar, m_targetTxt1, m_targetTxt2, m_targetTxt3, m_trTxt1, m_trTxt2,
             m_trTxt3, m_targetIcon1, m_targetIcon2, m_targetIcon3, m_earnNode, m_eNode, m_rankNode, m_rewardListNode, m_btnRankReward,
             m_titleNode3, m_totalRankTip, m_totalListNode, m_btnReward, m_recordNode, m_targetHead, m_earnHead, m_rankHead, m_totalHead,
             m_targetInfo, m_earnInfo, m_rankInfo, m_totalInfo, m_nextLabel, onInfoBtnClick, onInfoBtn2Click, onInfoBtn3Click,
             onTargetTipClick, onClickRankReward, onClickReward, onClickRecord, onClickHistory);
    CCSafeObject<CCLabelVQ> m_timeTxt, m_sorceTxt, m_sorceNum, m_rankTxt, m_rankNum, m_totalRankTxt, m_totalRankNum, m_targetTxt1,
        m_targetTxt2, m_targetTxt3, m_trTxt1, m_trTxt2, m_trTxt3, m_targetHead, m_earnHead, m_rankHead, m_totalHead, m_nextLabel;
    CCSafeObject<Node> m_targetInfo, m_earnInfo, m_rankInfo, m_totalInfo;
    CCSafeObject<Node> m_tab1, m_tab2, m_tab3, m_tab1_grey, m_tab2_grey, m_tab3_grey, m_funList, m_targetNode, m_progressBar, m_targetIcon1,
        m_targetIcon2, m_targetIcon3, m_earnNode, m_eNode, m_rankNode, m_rewardListNode, m_btnRankReward, m_titleNode3, m_totalRankTip,
        m_totalListNode, m_btnReward, m_recordNode;
    PartsPage m_page;
    std::string m_ways;
    int m_phase = 0;  // of what is shown
    Countdown m_timeLeft{this};
    Timer m_tick{this};
    Observers m_observers{this};
};

bool ActivityBeginView::init() {
    if (!load("ActivityBeginView", {common(19), itemIcons()})) return false;
    m_page.make(m_funList);
    for (Node* part :
         {m_targetNode, m_earnNode, m_eNode, m_rankNode, m_rewardListNode, m_titleNode3, m_totalRankTip, m_totalListNode, m_recordNode})
        m_page.add(part);
    for (auto [sign, heading] : {std::pair(m_targetInfo.get(), m_targetHead.get()),
                                 {m_earnInfo, m_earnHead},
                                 {m_rankInfo, m_rankHead},
                                 {m_totalInfo, m_totalHead}})
        putAfter(sign, heading, 28);
    m_page.view()->setDelegate(this);
    for (size_t i = 0; i < sections().size(); ++i)
        TapArea::over(sections()[i].tab, [this, i] {
            m_page.showFrom(sections()[i].part);
            light(i);
        });
    light(0);
    m_funList->setVisible(false);
    // Points, or another stage.
    m_observers.on({notice::contestPointsChanged, "msg_activity_event_change"}, [this] { askForData(); });
    m_tick.every(59, [this] { askForData(); });  // others score meanwhile
    return true;
}

void ActivityBeginView::onShown() {
    setTitleName(phase().name);
    showTime();
    askForAll();
}

void ActivityBeginView::askForAll() {
    if (phase().rankReward->count()) askForData();
    else scores().login()->busy(this)->then(this, [this] { askForData(); })->sendAndRelease();
}

void ActivityBeginView::askForData() {
    // What was reached in a contest that is over stays in sight until the next one begins.
    if (m_funList->isVisible() && !isRunning()) return showTime();
    CommandBase* request = Request::make("score.info")->silently()->then(this, [this](const Dictionary& params) { showData(params); });
    if (!m_funList->isVisible()) request->busy(this);
    request->sendAndRelease();
}

// The rank as it is shown. Without one: behind those that are counted, or not in the race at all.
static std::string placeText(int rank, bool isCounted) {
    constexpr int kLast = 5000;
    return rank > kLast || (rank == 0 && isCounted) ? rankText(0) : rank ? rankText(rank) : "~";
}

void ActivityBeginView::showData(const Dictionary& reply) {
    const long long score = reply.getLong("score");
    phase().name = lang(reply.getString("name"));
    setTitleName(lang("105835", std::min(phase().curPhase, phase().maxPhase), phase().maxPhase) + " " + phase().name);
    m_sorceNum->setString(score ? written::count(score) : "~");
    m_rankNum->setString(placeText(reply.getInt("rank"), isRunning()));
    m_totalRankNum->setString(phase().totalRankReward->count() ? placeText(reply.getInt("totalRank"), isRunning() || phase().curPhase > 1)
                                                               : "~");
    showTargets(reply.getArray("reward"), score);
    m_ways = reply.getString("event");
    fillWaysToScore(m_eNode, m_ways, true);
    showTiers();
    showTime();
    m_funList->setVisible(true);
    m_page.arrange();
    if (m_phase != phase().curPhase) {
        m_phase = phase().curPhase;
        m_page.showFrom(m_targetNode);
        light(0);
    }
}

void ActivityBeginView::showTargets(const Array* entries, long long score) {
    std::array<long long, 3> points{};
    const std::array shown = targets();
    for (size_t i = 0; i < shown.size(); ++i) {
        const Dictionary* entry = entries ? entries->getDictionary(i) : nullptr;
        points[i] = entry ? entry->getLong("score") : 0;
        const bool isReached = entry && score >= points[i];
        const Rewards rewards = entry ? rewardsOf(entry->getArray("reward")) : Rewards();
        shown[i].score->setString(written::count(points[i]));
        shown[i].state->setString(lang(isReached ? "115216" : fmt::format("{}", 105817 + i)));
        shown[i].state->setColor(isReached ? palette::green : palette::dim);
        shown[i].reward->removeAllChildren();
        if (!rewards.empty()) ItemCell::in(shown[i].reward, rewards[0], 84);
    }
    const auto next = std::ranges::find_if(points, [&](long long target) { return score < target; });
    m_nextLabel->setString(written::count(score) + (next == points.end() ? "" : " / " + written::count(*next)));
    m_progressBar->setScaleX(float(stageShare(score, points)) / 100);
}

void ActivityBeginView::showFirstTier(Node* holder, const Array* tiers) {
    holder->removeAllChildren();
    const Dictionary* first = tiers->getDictionary(0);
    const Rewards rewards = first ? rewardsOf(first->getArray("reward")) : Rewards();
    constexpr float kRow = 72;
    const Size size{holder->getContentSize().width, kRow * float(rewards.size())};
    holder->setContentSize(size);
    float top = size.height;
    for (const Reward& reward : rewards) {
        auto* row = RewardRow::create(reward, {size.width, kRow});
        row->setPosition({0, top -= kRow});
        holder->addChild(row);
    }
}

void ActivityBeginView::showTiers() {
    const bool hasTotal = phase().totalRankReward->count() > 0;
    showFirstTier(m_rewardListNode, phase().rankReward);
    showFirstTier(m_totalListNode, phase().totalRankReward);
    m_btnRankReward->setVisible(phase().rankReward->count() > 0);
    m_totalListNode->setVisible(hasTotal);
    m_btnReward->setVisible(hasTotal);
    m_totalRankTip->setVisible(!hasTotal);
}

void ActivityBeginView::showTime() {
    const double now = data().getWorldTime();
    const bool waits = now < phase().beginTime;
    m_timeLeft.stop();
    const bool isOver = !waits && now >= phase().endTime;
    m_timeTxt->setString(isOver && m_funList->isVisible() ? lang("105801") : "");
    if (isOver) return;
    m_timeLeft.start([this, waits](int left) { m_timeTxt->setString(lang(waits ? "105804" : "105805", written::countdown(left))); },
                     waits ? phase().beginTime : phase().endTime,
                     [this] {
                         showTime();
                         scores().login()->then(this, [this] { askForData(); })->sendAndRelease();
                     });
}

void ActivityBeginView::light(size_t section) {
    const std::array all = sections();
    for (size_t i = 0; i < all.size(); ++i) {
        all[i].shade->setVisible(i != section);
        const Color3B color = i == section ? Color3B{255, 255, 255} : palette::dim;
        all[i].caption->setColor(color);
        all[i].figure->setColor(color);
    }
}

void ActivityBeginView::scrollViewDidScroll(ScrollView*) {
    constexpr float kBelowTop = 24;
    const Node* first = m_page.partAt(kBelowTop);
    if (!first) return;
    const float place = first->getPositionY();
    light(place <= m_titleNode3->getPositionY() ? 2 : place <= m_rankNode->getPositionY() ? 1 : 0);
}

void ActivityBeginView::onInfoBtnClick() {
    std::string tips;
    for (const std::string& way : CCCommonUtils::splitString(m_ways, "|"))
        tips += lang(CCCommonUtils::getPropById(way, "tips"), CCCommonUtils::getPropById(way, "points")) + "\n";
    openDialog(TipsView::create(tips, TextHAlignment::left));
}
}

PopupBaseView* openStagedContest() { return asPanel(ActivityBeginView::create()); }
