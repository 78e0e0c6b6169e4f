// The contests of points: what their places win, and who held them, now and in the past.
#include "Ext/GUI/TipsView.h"
#include "Ext/utils/timeUtils.h"
#include "Ext/utils/written.h"
#include "contestKit.h"
#include "controller/city/FunBuildController.h"
#include "controller/quests/QuestController.h"
#include "engine/base/convert.h"
#include "records/contests/notices.h"
#include "records/fillRecord.h"
#include "view/items/itemWindows.h"

namespace {

// --- the running contest

struct RankingLook {
    ScoreKind kind;
    const char *title, *info, *historyTitle;
    HistoryKind history;
    std::optional<HistoryKind> members = {};
};
constexpr RankingLook rankingLooks[] = {
    {kPersonalScore, "150308", "150309", "150314", kPastPlayers},
    {kAllianceScore, "150363", "150366", "150367", kPastAlliances, kAllianceMembers},
    {kKingdomScore, "150467", "150309", "150314", kPastStatePlayers},
    {kKingdomAllianceScore, "150455", "150309", "150314", kPastStateAlliances, kStateMembers},
    {kMergedScore, "150467", "150309", "150314", kPastMergedPlayers},
    {kMergedAllianceScore, "150455", "150309", "150314", kPastMergedAlliances, kMergedMembers},
};

class SingleScoreRankView : public PopupBaseView {
public:
    static SingleScoreRankView* create(ScoreKind kind) { return make<SingleScoreRankView>(kind); }
    using PopupBaseView::init;
    bool init(ScoreKind kind) {
        if (!load("SinglelListView", {itemIcons()})) return false;
        m_look = std::ranges::find(rankingLooks, kind, &RankingLook::kind);
        const bool ofAlliance = isOfAlliances(kind);
        m_info1Label->setString(lang(m_look->info));
        m_info2Label->setString(lang(ofAlliance ? "150368" : "150310"));
        CCCommonUtils::setButtonTitle(m_historyBtn, lang(m_look->historyTitle).c_str());
        m_conRankBtn->setVisible(m_look->members.has_value());
        if (!m_look->members) m_historyBtn->setPositionX(m_bottomNode->getContentSize().width / 2);
        m_brackets.make(m_infoList, ofAlliance ? "150369" : "150702", "105800");
        return true;
    }
    void onShown() override {
        setTitleName(lang(m_look->title));
        showBrackets();
        if (!scores().of(m_look->kind).brackets.empty()) return;
        if (auto request = scores().getCurRankRwd(m_look->kind))
            request->fills(m_brackets.list())->then(this, [this] { showBrackets(); })->sendAndRelease();
    }

private:
    void showBrackets() {
        const ScoreTable& table = scores().of(m_look->kind);
        m_info3Label->setString(table.rank < 0 ? lang("150290") : rankText(table.rank));
        putAfter(m_info3Label, m_info2Label);
        const bool isNew = m_brackets.list().count() == 0;
        m_brackets.show(table.brackets, table.rank);
        if (isNew) m_brackets.scrollToOwn();
    }
    void onTipBtnClick() { openDialog(TipsView::create(lang("170189"), TextHAlignment::left)); }
    void onHistoryBtnClick() { openScoreHistory(m_look->history); }
    void onConRankBtnClick() { openScoreHistory(*m_look->members); }
    BIND_ALL(m_bottomNode, m_infoList, m_info1Label, m_info2Label, m_info3Label, m_historyBtn, m_conRankBtn, onTipBtnClick,
             onHistoryBtnClick, onConRankBtnClick);
    CCSafeObject<Node> m_bottomNode, m_infoList;
    CCSafeObject<CCLabelVQ> m_info1Label, m_info2Label, m_info3Label;
    CCSafeObject<ControlButton> m_historyBtn, m_conRankBtn;
    const RankingLook* m_look = nullptr;
    BracketList m_brackets;
};

// --- past contests, and the members of the player's alliance in this one

struct HistoryLook {
    ScoreKind kind;
    bool ofMembers;
    const char *title, *info1, *info2;
    const char* heading = nullptr;  // of lords or alliances, where States stand above them
};
constexpr HistoryLook historyLooks[] = {
    // by HistoryKind
    {kPersonalScore, false, "150314", "150589", "150315"},
    {kAllianceScore, false, "150367", "150366", "150315"},
    {kAllianceScore, true, "150370", "150380", "150364"},
    {kKingdomScore, false, "150471", nullptr, "150315", "150469"},
    {kKingdomAllianceScore, false, "150472", "150366", "150315", "150470"},
    {kKingdomAllianceScore, true, "150370", "150380", "150364"},
    {kMergedScore, false, "150471", "150589", "150315", "150469"},
    {kMergedAllianceScore, false, "150472", "150366", "150315", "150470"},
    {kMergedAllianceScore, true, "150370", "150380", "150364"},
};

class SingleScoreHistoryRankView : public PopupBaseView {
public:
    static SingleScoreHistoryRankView* create(HistoryKind kind) { return make<SingleScoreHistoryRankView>(kind); }
    using PopupBaseView::init;
    bool init(HistoryKind kind) {
        if (!load("SinglelHistoryListView", {common(111), common(108)})) return false;
        m_look = &historyLooks[kind];
        const ActivityInfo* stage = scores().of(m_look->kind).stage;
        m_info1Label->setString(m_look->info1 ? lang(m_look->info1, buildings().getMainCityLv()) : "");
        m_info2Label->setString(lang(m_look->info2, written::count(stage ? (long long)stage->userScore : 0)));
        centreBlock({m_info1Label, m_info2Label});
        m_list.make(m_infoList,
                    {m_infoList->getContentSize().width, RankRow::kHeight},
                    [this](int row) { askForRewards(row); },
                    {.empty = "150343"});
        m_observers.on(notice::eventRewardsCame, [this] { showRewards(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang(m_look->title));
        refreshData();
        auto request = m_look->ofMembers ? scores().getAllianceConRank(m_look->kind) : scores().getHistroyRank(m_look->kind);
        if (request) request->fills(m_list)->then(this, [this] { refreshData(); })->sendAndRelease();
    }

private:
    void refreshData() {
        m_rewardIds.clear();
        const ScoreTable& table = scores().of(m_look->kind);
        if (m_look->ofMembers && table.members) {
            addHeading(lang("150371") + "  " + lang("150372"));
            eachDictionary(table.members, [this](const Dictionary& member) {
                RankEntry entry = entryOf(member);
                entry.value = written::change(member.getLong("score"));
                addRow(entry);
            });
        }
        if (!m_look->ofMembers)
            for (const PastContest& contest : table.past) {
                addHeading(lang("150318", CCCommonUtils::timeStampToDate(long(contest.end))));
                if (contest.kingdoms) addHeading(lang("150468"));
                eachDictionary(contest.kingdoms, [this](const Dictionary& state) {
                    RankEntry entry = entryOf(state);
                    entry.detail = lang("108755") + state.getString("id");
                    entry.picture = CCCommonUtils::getCountryIconByName(state.getString("banner"));
                    addRow(entry);
                });
                if (m_look->heading && contest.ranking && contest.ranking->count()) addHeading(lang(m_look->heading));
                eachDictionary(contest.ranking, [this](const Dictionary& ranked) {
                    RankEntry entry = entryOf(ranked);
                    entry.detail = lang("108755") + ranked.getString("server");
                    const std::string flag = ranked.getString("icon");
                    if (isOfAlliances(m_look->kind)) entry.picture = (flag.empty() ? "Allance_flay" : flag) + ".png";
                    addRow(entry, ranked.getInt("rewardId"));
                });
            }
        m_list.show();
    }

    static RankEntry entryOf(const Dictionary& ranked) { return {.rank = ranked.getInt("rank"), .lord = LordFace::from(ranked)}; }
    void addHeading(const std::string& text) {
        m_list.add<HeadingRow>(44, text);
        m_rewardIds.push_back(0);
    }
    void addRow(const RankEntry& entry, int rewardId = 0) {
        m_list.add<RankRow>(RankRow::kHeight, entry);
        m_rewardIds.push_back(rewardId);
    }

    void askForRewards(int row) {
        m_chosenReward = m_rewardIds.at(row);
        if (m_chosenReward < 1) return;
        if (quests().rewardInfoCache.contains(m_chosenReward)) showRewards();
        else quests().startGetRewardById(m_chosenReward);
    }
    void showRewards() {
        const auto known = quests().rewardInfoCache.find(std::exchange(m_chosenReward, 0));
        if (known != quests().rewardInfoCache.end()) openRewardPreview(known->second);
    }

    void onTipBtnClick() { openDialog(TipsView::create(lang("170190"), TextHAlignment::left)); }
    BIND_ALL(m_infoList, m_info1Label, m_info2Label, onTipBtnClick);
    CCSafeObject<Node> m_infoList;
    CCSafeObject<CCLabelVQ> m_info1Label, m_info2Label;
    const HistoryLook* m_look = nullptr;
    MixedList m_list;
    std::vector<int> m_rewardIds;  // of each row; 0: it has none
    int m_chosenReward = 0;
    Observers m_observers{this};
};
}

PopupBaseView* openScoreRanking(ScoreKind kind) { return asPanel(SingleScoreRankView::create(kind)); }
PopupBaseView* openPastScores(ScoreKind kind) {
    return openScoreHistory(std::ranges::find(rankingLooks, kind, &RankingLook::kind)->history);
}
PopupBaseView* openScoreHistory(HistoryKind kind) { return asPanel(SingleScoreHistoryRankView::create(kind)); }
