// The pages of the four contests: one base, and what differs in a record.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/written.h"
#include "ScoreCrates.h"
#include "contestRules.h"
#include "controller/core/SceneController.h"
#include "engine/base/find.h"
#include "engine/host/settings.h"
#include "engine/scene/director.h"
#include "records/contests/notices.h"
#include "records/data.h"
#include "records/research/ScienceInfo.h"
#include "view/alliance/alliance.h"
#include "view/events/events.h"

namespace {

struct ContestLook {
    int eventType;
    ScoreKind own, alliance;                   // the second: also shown, or 0
    const char *title, *messageKey, *rankKey;  // title null: the event's name
    CrateLook crates, allianceCrates = {};
};
constexpr CrateLook kingdomCrates{.scoreKey = "150292", .titles = {"150461", "150462", "150463"}, .isBrief = true, .slides = true},
    kingdomAllianceCrates{.scoreKey = "150364", .titles = {"150464", "150465", "150466"}, .isBrief = true, .slides = true},
    mergedCrates{.scoreKey = "150292", .titles = {"150461", "150462", "150463"}, .isGreyed = true},
    mergedAllianceCrates{.scoreKey = "150364", .titles = {"150464", "150465", "150466"}, .isGreyed = true};
constexpr ContestLook contestLooks[] = {
    {12, kPersonalScore, ScoreKind(0), nullptr, "150416", "150289", {.scoreKey = "150292", .titles = {"150435", "150436", "150437"}}},
    {13, kAllianceScore, ScoreKind(0), "150350", "150365", "150363", {.scoreKey = "150364", .titles = {"150438", "150439", "150440"}}},
    {14, kKingdomScore, kKingdomAllianceScore, "150427", "150431", "150289", kingdomCrates, kingdomAllianceCrates},
    {17, kMergedScore, kMergedAllianceScore, "150427", "150431", "150289", mergedCrates, mergedAllianceCrates},
};
const ContestLook* lookOf(int eventType) { return firstWith(contestLooks, eventType, &ContestLook::eventType); }

// Its open page hears the answer.
void askAgainFor(const ActivityEventObj& contest) { scores().getSingleScoreData(contest.activityid)->silently()->sendAndRelease(); }

class ContestPage : public Node, public LayoutView {
public:
    // As high as the room that it gets.
    template <class Page> static Page* in(Node* holder, ActivityEventObj* event, const ContestLook& look) {
        auto* page = make<Page>();
        page->m_event = event;
        page->m_look = &look;
        page->stretch(holder->getContentSize().height - page->getContentSize().height);
        page->fillOnce();
        putInMiddle(holder, page, "m_contest");
        page->setPosition({0, 0});
        return page;
    }
    void onEnter() override {
        Node::onEnter();
        showNews();
        constexpr int kSpan = 59;
        if (scores().isSingleUpdate(kSpan, m_look->own)) askForStage();
        m_tick.every(kSpan, [this] { askAgainFor(*m_event); });  // others score meanwhile
    }

protected:
    ScoreTable& table() const { return scores().of(m_look->own); }
    virtual void addParts() {
        for (Node* part : {m_msgNode, m_crateNode, m_rankNode, m_earnNode, m_wayNode}) m_page.add(part);
    }
    virtual void showParts(ActivityInfo& stage) { m_crates->show(stage); }
    void refresh() {
        ActivityInfo* stage = table().stage;
        showTime();
        // What was reached in a contest that is over stays in sight until the next one begins.
        if (!stage || (m_infoList->isVisible() && data().getWorldTime() < stage->startTime)) return;
        m_infoList->setVisible(true);
        m_cup2Label->setString(table().rank < 0 ? lang("150290") : lang("150594", rankText(table().rank)));
        putAfter(m_cup2Label, m_cup1Label);
        if (m_ways != stage->score) {
            m_ways = stage->score;
            fillWaysToScore(m_wayNode, m_ways);
        }
        showParts(*stage);
        m_page.arrange();
    }
    bool isRunning() const {
        const ActivityInfo* stage = table().stage;
        const double now = data().getWorldTime();
        return stage && stage->startTime <= now && now < stage->endTime;
    }
    void openRanking(ScoreKind kind) const { isRunning() ? openScoreRanking(kind) : openPastScores(kind); }
    const ContestLook& look() const { return *m_look; }

    CCSafeObject<Node> m_infoList, m_stripNode, m_msgNode, m_crateNode, m_rankNode, m_earnNode, m_wayNode;
    CCSafeObject<CCLabelVQ> m_ttLabel, m_timeLabel, m_msgLabel, m_cup1Label, m_cup2Label;
    virtual void OnTipBtnClick() { openDialog(TipsView::create(lang("170188"), TextHAlignment::left)); }
    PartsPage m_page;
    CrateSection* m_crates = nullptr;

private:
    void stretch(float by) {
        setContentSize({getContentSize().width, getContentSize().height + by});
        m_stripNode->setPositionY(m_stripNode->getPositionY() + by);
        m_infoList->setContentSize({m_infoList->getContentSize().width, m_infoList->getContentSize().height + by});
    }
    void fillOnce() {
        m_infoList->setVisible(false);
        m_page.make(m_infoList);
        m_crates = CrateSection::in(m_crateNode, m_look->crates);
        addParts();
        m_msgLabel->setString(lang(m_look->messageKey));
        m_cup1Label->setString(written::titled(lang(m_look->rankKey)));
        TapArea::over(m_rankNode, [this] {
            if (isRunning() && table().rank < 0) toast("150294");
            else openRanking(m_look->own);
        });
        m_observers.on(notice::stagesChanged, [this] { showNews(); });
    }
    static bool lacksRank(ScoreKind kind) {
        const ScoreTable& table = scores().of(kind);
        return table.rank < 0 && table.stage && table.stage->userScore > 0;
    }
    void showNews() {  // the first points bring a rank, also the alliance's
        refresh();
        if (lacksRank(m_look->own) || (m_look->alliance && lacksRank(m_look->alliance))) askForRank();
    }
    void askForRank() {
        if (auto request = scores().getRank(m_look->own)) request->silently()->then(this, [this] { refresh(); })->sendAndRelease();
    }
    void askForStage() { scores().getSingleScoreData(m_event->activityid)->busy(m_stripNode)->sendAndRelease(); }

    void showTime() {
        const ActivityInfo* stage = table().stage;
        const double now = data().getWorldTime();
        m_timeLeft.stop();
        m_ttLabel->setString(now >= m_event->endTime ? lang("105801") : "");
        m_timeLabel->setString("");
        if (!stage || now >= stage->endTime) return;
        m_ttLabel->setString(lang(now < stage->startTime ? "150283" : "150284"));
        putAfter(m_timeLabel, m_ttLabel);
        // Then its next stage is known.
        m_timeLeft.start(m_timeLabel, now < stage->startTime ? stage->startTime : stage->endTime, [this] {
            refresh();
            askForStage();
        });
    }

    CCSafeObject<ActivityEventObj> m_event;
    const ContestLook* m_look = nullptr;
    std::string m_ways;
    Countdown m_timeLeft{this};
    Timer m_tick{this};
    Observers m_observers{this};
};

class PlainContestPage : public ContestPage {
public:
    bool init() override { return load("SingleScoreActiveView", {common(19)}); }

private:
    BIND_ALL(m_infoList, m_stripNode, m_msgNode, m_crateNode, m_rankNode, m_earnNode, m_wayNode, m_ttLabel, m_timeLabel, m_msgLabel,
             m_cup1Label, m_cup2Label, OnTipBtnClick);
};
// Of States, also when they are merged: what the alliance has, and what each does for it. Without an alliance, the way into one.
class StateContestPage : public ContestPage {
public:
    bool init() override { return load("SingleScoreActiveView3", {common(19), common(108)}); }

protected:
    void addParts() override {
        m_allianceCrates = CrateSection::in(m_alBoxNode, look().allianceCrates);
        m_allianceCrates->addWay([this] { openRanking(look().alliance); });
        for (Node* part : {m_vsNode, m_msgNode, m_alBoxNode, m_noAlNode, m_crateNode, m_rankNode, m_tanhao, m_cell4, m_earnNode, m_wayNode})
            m_page.add(part);
        TapArea::over(m_tanhao, [] { openShrinkingPoints(); });
    }

    void showParts(ActivityInfo& stage) override {
        const bool isBetweenStates = look().own == kKingdomScore;
        m_vsNode->setVisible(isBetweenStates && showStates(m_vsNode));
        ActivityInfo* ofAlliance = scores().of(look().alliance).stage;
        const bool takesPart = ofAlliance && player().isInAlliance();
        m_alBoxNode->setVisible(takesPart);
        m_noAlNode->setVisible(!takesPart);
        if (takesPart) m_allianceCrates->show(*ofAlliance);
        m_tanhao->setVisible(isBetweenStates && scores().isFix);
        m_cell4->setVisible(isBetweenStates && takesPart && scores().hasLeaderFlag);
        m_allotBtn->setVisible(scores().isLeader);
        m_scoreLabelC->setString(written::brief((long long)scores().remainScore));
        putAfter(m_scoreLabelC, m_scoreTLabelC);
        if (isBetweenStates) showOwnTier(stage);
        else m_crates->show(stage);
    }

    void OnTipBtnClick() override { openContestSupport(); }

private:
    // The entry into a tier plays once on a device; it is forgotten between the contests.
    void showOwnTier(ActivityInfo& stage) {
        constexpr const char* kTierShown = "CountryScoreActive";
        const auto opens = [](auto& science) { return science.second.para1 == "220" && science.second.para2 == "1"; };
        const int tier = crateTier(stage, int(std::ranges::count_if(scienceInfo().scienceMap, opens)));
        m_crates->show(stage, tier);
        const bool isFull = crateShare(stage, tier) >= 1;
        if (tier == 0 || isFull || UserDefault::getInstance().getIntegerForKey(kTierShown) == tier) return;
        UserDefault::getInstance().setIntegerForKey(kTierShown, tier);
        UserDefault::getInstance().flush();
        m_crates->enterTier(tier);
    }

    void onJoinBtnClick() {
        closeAllWindows();
        openAllianceLobby();
    }
    void onAllotBtnClick() { openPlayerPicker({.mode = PlayerPick::kScore}); }
    void onCheckBtnClick() { openScoreGifts(); }

    BIND_ALL(m_infoList, m_stripNode, m_msgNode, m_crateNode, m_rankNode, m_earnNode, m_wayNode, m_ttLabel, m_timeLabel, m_msgLabel,
             m_cup1Label, m_cup2Label, m_vsNode, m_alBoxNode, m_noAlNode, m_tanhao, m_cell4, m_scoreTLabelC, m_scoreLabelC, m_allotBtn,
             OnTipBtnClick, onJoinBtnClick, onAllotBtnClick, onCheckBtnClick);
    CCSafeObject<Node> m_vsNode, m_alBoxNode, m_noAlNode, m_tanhao, m_cell4, m_allotBtn;
    CCSafeObject<CCLabelVQ> m_scoreTLabelC, m_scoreLabelC;
    CrateSection* m_allianceCrates = nullptr;
};

// --- their window

class ScoreTableView : public PopupBaseView {
public:
    static ScoreTableView* create(ActivityEventObj* event, bool hasTabs) { return make<ScoreTableView>(event, hasTabs); }
    using PopupBaseView::init;
    bool init(ActivityEventObj* event, bool hasTabs) {
        if (!load("SingleScoreTableView")) return false;
        m_tabNode->setVisible(hasTabs);
        m_event = event;
        if (!hasTabs) {
            showEvent();
            return true;
        }
        const float room = m_tabNode->getContentSize().height + 8;
        m_bodyNode->setContentSize({m_bodyNode->getContentSize().width, m_bodyNode->getContentSize().height - room});
        m_tabs.make(m_tabNode, {"event_57012", "event_57013", "event_57014"}, [this](int tab) {
            m_event = eventOf(tab);
            showEvent();
            showTitle();
        });
        m_tabs.setGuard([](int tab) { return eventOf(tab) || (toast("105800"), false); });
        const auto* own = std::ranges::find(kTabTypes, event->type);
        if (own != std::end(kTabTypes) && eventOf(int(own - kTabTypes))) m_tabs.select(int(own - kTabTypes));
        else showEvent();
        return true;
    }
    void onShown() override { showTitle(); }
    void onNewLogin() override { askAgainFor(*m_event); }  // points may have come meanwhile

private:
    static constexpr int kTabTypes[] = {12, 13, 14};
    static ActivityEventObj* eventOf(int tab) {
        ActivityEventObj* last = nullptr;
        for (auto& event : events().list)
            if (event->type == kTabTypes[tab] && data().getWorldTime() < event->endTime) last = event;
        return last;
    }
    void showEvent() {
        const ContestLook* look = lookOf(m_event->type);
        // A script opened it for an event that is no contest.
        if (!look) return;
        if (look->alliance) ContestPage::in<StateContestPage>(m_bodyNode, m_event, *look);
        else ContestPage::in<PlainContestPage>(m_bodyNode, m_event, *look);
    }
    void showTitle() {
        const ContestLook* look = lookOf(m_event->type);
        setTitleName(look && look->title ? lang(look->title) : nameOf(*m_event));
    }
    BIND_ALL(m_tabNode, m_bodyNode);
    CCSafeObject<Node> m_tabNode, m_bodyNode;
    CCSafeObject<ActivityEventObj> m_event;
    Tabs m_tabs;
};
}

bool isContest(const ActivityEventObj& event) { return lookOf(event.type); }

PopupBaseView* openContest(ActivityEventObj& event) {
    if (lacksAlliance(event)) return openAllianceLobby();
    return data().getWorldTime() < event.startTime ? openContestWait(event) : openContestPage(event);
}
PopupBaseView* openContestPage(ActivityEventObj& event) {
    return lacksAlliance(event) ? openAllianceLobby() : asPanel(ScoreTableView::create(&event, false));
}
PopupBaseView* openContestTabs(ActivityEventObj& event) { return asPanel(ScoreTableView::create(&event, true)); }
