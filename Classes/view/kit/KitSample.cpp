// A window made of the kit alone, to copy from: a contest with its ranking and its prizes.
#include "Ext/JsonConverters.h"
#include "controller/Features.h"
#include "kit.h"
#include "records/fillRecord.h"

class KitSample : public PopupBaseView {
public:
    static KitSample* create(Dictionary* contest) { return make<KitSample>(contest); }
    using PopupBaseView::init;
    bool init(Dictionary* contest) {
        if (!load("KitSample", {itemIcons()})) return false;
        m_contest = contest;
        m_ranks.make(m_rankNode, {.tapped = [](const RankEntry& entry) { confirm(entry.lord.nameWithTag(), [] {}); }});
        m_prizes.make(m_prizeNode, {608, 72}, nullptr, {.empty = "115240"});
        m_tabs.make(m_tabNode, {"108100", "105607"});
        m_tabs.setPages({m_rankNode, m_prizeNode});
        m_tabs.select(0);
        Badge::on(m_tabs.button(1), [this] { return int(m_contest->getArray("prizes")->count()); });
        return true;
    }

    void onShown() override {
        setTitleName(lang("105722"));
        PlayerHead::in(m_headNode, LordFace::own(), 84, {.named = true});
        ItemCell::in(m_itemNode, Reward::item(m_contest->getInt("trophy")), 104);
        RewardGrid::in(m_rewardNode, rewardsOf(m_contest->getArray("reward")), {.size = 80, .gap = 8, .oneLine = true});
        m_ranks.show(rankEntriesOf(m_contest->getArray("list"), "score"), RankEntry::mine(57, 1200));
        int rank = 0;
        eachDictionary(m_contest->getArray("prizes"), [&](const Dictionary& prize) {
            m_prizes.add<HeadingRow>(44, lang("105828", ++rank));
            for (const Reward& reward : rewardsOf(prize.getArray("reward"))) m_prizes.add<RewardRow>(72, reward);
        });
        m_prizes.show();
    }

private:
    BIND_ALL(m_headNode, m_itemNode, m_rewardNode, m_tabNode, m_rankNode, m_prizeNode);
    CCSafeObject<Node> m_headNode, m_itemNode, m_rewardNode, m_tabNode, m_rankNode, m_prizeNode;
    CCSafeObject<Dictionary> m_contest;
    Tabs m_tabs;
    RankList m_ranks;
    MixedList m_prizes;
};

constexpr const char* kSampleContest = R"({"trophy": 200503,
    "reward": [{"type": 5, "value": 200}, {"type": 7, "value": {"id": 200302, "num": 3}}, {"type": 7, "value": {"id": 200202, "num": 12}},
               {"type": 3, "value": 250000}, {"type": 6, "value": 5000}],
    "list": [{"name": "Rex", "abbr": "ASH", "score": 1284000}, {"name": "Marguerite of the North", "abbr": "OWL", "pic": "g026", "score": 903500},
             {"name": "Tank", "score": 88100}, {"name": "Ivy", "abbr": "ASH", "pic": "g026", "score": 64000}, {"name": "Bolt", "score": 9100},
             {"name": "Moth", "abbr": "OWL", "score": 8800}, {"name": "Juno", "pic": "g026", "score": 7050}],
    "prizes": [{"reward": [{"type": 5, "value": 2000}, {"type": 7, "value": {"id": 200205, "num": 2}}, {"type": 0, "value": 1000000}]},
               {"reward": [{"type": 5, "value": 500}, {"type": 7, "value": {"id": 200402, "num": 1}}]}]})";

static PopupBaseView* openKitSample() {
    return asPanel(KitSample::create(CCJSONConverter::sharedConverter()->dictionaryFrom(kSampleContest)));
}
constexpr WindowRow kitSamples[] = {{"KitSample", openKitSample}};
void registerKitSample() { features::add(kitSamples); }
