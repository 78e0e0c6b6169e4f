// The staged contest and the sieges: past rounds and winners, and what each place wins.
#include "Ext/utils/timeUtils.h"
#include "Ext/utils/written.h"
#include "contestKit.h"
#include "engine/base/convert.h"
#include "records/fillRecord.h"
#include "view/alliance/AllianceFlagPar.h"

namespace {

struct PastLook {
    const char *request, *title, *heading, *entries, *emptyKey;
};
constexpr PastLook pastLooks[] = {
    // by PastKind
    {"score.history", "105825", "105826", "rankList", "105834"},
    {"score.top.history", "105836", "105827", "rankList", "105834"},
    {"ms.get.top.info", "133085", "133009", "roundList", "133089"},
    {"ms.get.user.top.info", "133086", "133063", "roundList", "133089"},
};

// In a small window.
class PastRankRow : public RankRow {
public:
    static PastRankRow* create() { return make<PastRankRow>("PastRankCell"); }
};

class ActivityHistoryView : public PopupBaseView {
public:
    static ActivityHistoryView* create(PastKind kind) { return make<ActivityHistoryView>(kind); }
    using PopupBaseView::init;
    bool init(PastKind kind) {
        if (!load("ActivityHistoryView", {common(19), common(111)})) return false;
        m_kind = kind;
        const PastLook& look = pastLooks[kind];
        m_titleTxt->setString(lang(look.title));
        m_btnHistory->setVisible(kind == kPastRounds);
        if (kind != kPastRounds) {
            const float room = m_btnHistory->getContentSize().height + 8;
            m_infoList->setPositionY(m_infoList->getPositionY() - room);
            m_infoList->setContentSize({m_infoList->getContentSize().width, m_infoList->getContentSize().height + room});
        }
        m_list.make(m_infoList, {m_infoList->getContentSize().width, RankRow::kHeight}, nullptr, {.empty = look.emptyKey});
        closeOutside(m_viewBg);
        Request::make(look.request)->fills(m_list)->then(this, [this](const Dictionary& params) { showPast(params); })->sendAndRelease();
        return true;
    }

private:
    void showPast(const Dictionary& params) {
        const PastLook& look = pastLooks[m_kind];
        std::vector<const Dictionary*> blocks;
        eachDictionary(params.getArray("list"), [&](const Dictionary& block) { blocks.push_back(&block); });
        // The first one may be the round that runs.
        if (m_kind == kPastRounds) {
            if (!blocks.empty() && blocks[0]->has("round") && blocks[0]->getInt("round") == 0) blocks.erase(blocks.begin());
            std::ranges::reverse(blocks);
        }
        for (const Dictionary* block : blocks) {
            const std::string date = CCCommonUtils::timeStampToYMD(long(block->getDouble("time") / 1000));
            m_list.add<HeadingRow>(44,
                                   m_kind == kPastRounds ? lang(look.heading, block->getInt("round")) : lang(look.heading) + " " + date);
            int place = 0;
            eachDictionary(block->getArray(look.entries), [&](const Dictionary& ranked) {
                RankEntry entry{.rank = m_kind == kPastSiegeAlliances ? ++place : ranked.getInt("rank"), .lord = LordFace::from(ranked)};
                if (entry.lord.tag.empty()) entry.lord.tag = ranked.getString("allianceAbbr");
                if (m_kind == kPastSiegeAlliances) entry.picture = AllianceFlagPar::pictureOf(ranked.getString("icon"));
                if (ranked.has("score")) entry.value = written::count(ranked.getLong("score"));
                m_list.add<PastRankRow>(RankRow::kHeight, entry);
            });
        }
        m_list.show();
    }
    void onClickHistory() { openPastRankings(kPastContests); }
    void onCloseClick() { closeSelf(); }
    BIND_ALL(m_viewBg, m_infoList, m_titleTxt, m_btnHistory, onClickHistory, onCloseClick);
    CCSafeObject<Node> m_viewBg, m_infoList, m_btnHistory;
    CCSafeObject<CCLabelVQ> m_titleTxt;
    MixedList m_list;
    PastKind m_kind = kPastRounds;
};

class ActivityRewardView : public PopupBaseView {
public:
    static ActivityRewardView* create(const Array* tiers, TierKind kind, const std::string& rank) {
        return make<ActivityRewardView>(tiers, kind, rank);
    }
    using PopupBaseView::init;
    bool init(const Array* tiers, TierKind kind, const std::string& rank) {
        constexpr const char* titles[] = {"105821", "105822", "133026", "133062"};
        constexpr int kRewarded = 100;
        if (!load("ActivityRewardView", {itemIcons()})) return false;
        m_titleTxt->setString(lang(titles[kind]));
        const int place = toInt(CCCommonUtils::replaceString(rank, ",", ""));
        m_rankBG->setVisible(!rank.empty());
        m_rankTxt->setString(lang("170417", rank));
        m_tipTxt->setVisible(place > kRewarded || rank == rankText(0));
        std::vector<ScoreBracket> brackets;
        eachDictionary(tiers, [&](const Dictionary& tier) {
            const int number = int(brackets.size()) + 1;
            brackets.push_back({number, number, CC_ITOA(number), rewardsOf(tier.getArray("reward"))});
        });
        m_brackets.make(m_infoList, "150702", "115240");
        m_brackets.show(brackets, rank == rankText(0) ? 0 : place);
        TapArea::over(m_rankBG, [this] { m_brackets.scrollToOwn(); });
        closeOutside(m_viewBg);
        return true;
    }

private:
    void onCloseClick() { closeSelf(); }
    BIND_ALL(m_viewBg, m_infoList, m_rankBG, m_titleTxt, m_rankTxt, m_tipTxt, onCloseClick);
    CCSafeObject<Node> m_viewBg, m_infoList, m_rankBG;
    CCSafeObject<CCLabelVQ> m_titleTxt, m_rankTxt, m_tipTxt;
    BracketList m_brackets;
};
}

PopupBaseView* openPastRankings(PastKind kind) { return asDialog(ActivityHistoryView::create(kind)); }
PopupBaseView* openRankTiers(const Array* tiers, TierKind kind, const std::string& rank) {
    return asDialog(ActivityRewardView::create(tiers, kind, rank));
}
